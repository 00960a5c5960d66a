/*
 * Holds a dropped file while a popup menu asks for its oscillator, then hands both to the editor.
 * The menu answers later through a callback, so the file has to stay in the control until then.
 */
#include "ui/main/SharedImportOscChooserControl.h"

#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

SharedImportOscChooserControl::SharedImportOscChooserControl(const IRECT& r) : IControl(r) {
  mIgnoreMouse = true;
}

void SharedImportOscChooserControl::ShowForFile(const DroppedFile& file, float x, float y) {
  mFile = file;
  mMenu.Clear();
  mMenu.AddItem("Import Shared File To...", -1, IPopupMenu::kTitle);
  // The tag is the index handed on with the file, counted from 0, while the label counts from 1:
  // tag 0 reads "OSC 1".
  for (int o = 0; o < kOscillators; ++o) mMenu.AddItem("OSC " + std::to_string(o + 1), o);
  EditorOf(*this).ConfigurePopupMenus();
  GetUI()->CreatePopupMenu(this, mMenu, {x, y, x + 1, y + 1});
}

void SharedImportOscChooserControl::OnPopupMenuSelection(IPopupMenu* chosen) {
  const IPopupMenu::Item* item = chosen ? chosen->ChosenItem() : nullptr;
  if (item) EditorOf(*this).ImportIntoOscillator(item->tag, mFile);
}

}  // namespace zarvine
