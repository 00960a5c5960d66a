#pragma once

#include "media/DroppedFile.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// Asks which oscillator takes a file that was dropped beside all of them. Nobody sees it but for
// its menu.
class SharedImportOscChooserControl : public IControl {
 public:
  explicit SharedImportOscChooserControl(const IRECT& r);

  void ShowForFile(const DroppedFile& file, float x, float y);

  void Draw(IGraphics&) override {}
  void OnPopupMenuSelection(IPopupMenu* chosen) override;

 private:
  IPopupMenu mMenu;
  DroppedFile mFile;
};

}  // namespace zarvine
