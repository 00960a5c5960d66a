// Makes the editor's window, and lays out what is in it when it opens, after every change of its
// size and of a panel.
#include "framework/graphics/IGraphics.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"
#include "ui/shell/WindowSize.h"

namespace zarvine {

void Zarvine::InstallEditor() {
  using iplug::igraphics::IGraphics;
  SetEditorFactories(
      [this] {
        const EditorSize size =
            settings.fullScreen ? WindowedEditorSize(settings) : StoredEditorSize(settings);
        return std::make_unique<IGraphics>(this, size.width, size.height, 0, size.scale);
      },
      [this](IGraphics& graphics) {
        if (!editor) editor = std::make_unique<Editor>(*this, graphics);
        editor->Layout();
      });
}

}  // namespace zarvine
