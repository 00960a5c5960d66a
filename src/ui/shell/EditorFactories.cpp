// Makes the editor's window and lays out what is in it.
#include "framework/graphics/IGraphics.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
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
      [this](IGraphics& graphics) { LayoutEditor(graphics); });
}

}  // namespace zarvine
