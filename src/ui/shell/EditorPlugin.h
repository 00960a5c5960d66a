#pragma once

#include <atomic>

namespace zarvine {

class Zarvine;

// The instance whose editor is open, for code that has no delegate at hand; null if there is none.
extern std::atomic<Zarvine*> gEditorPlugin;

// Whether something covers the whole editor, so that keys and hints stay away from what is below.
void SetModalOverlayFlag(bool open);
bool IsModalOverlayOpen();

}  // namespace zarvine
