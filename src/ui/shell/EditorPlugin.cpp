#include "ui/shell/EditorPlugin.h"

namespace zarvine {

namespace {
std::atomic<bool> modalOverlay{false};
}

std::atomic<Zarvine*> gEditorPlugin{nullptr};

void SetModalOverlayFlag(bool open) { modalOverlay = open; }
bool IsModalOverlayOpen() { return modalOverlay; }

}  // namespace zarvine
