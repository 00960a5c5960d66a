#pragma once

#include <functional>
#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MidiSeqOverlay;
class ArrangementEditor;

// The menus and text entries of the arrangement's window, with what their choices do.
class SeqMenus {
 public:
  explicit SeqMenus(MidiSeqOverlay& view);

  void ShowClearMenu();
  void ShowSnapMenu();  // with metronome and count-in
  void ShowRegionMenu(int region, float x);
  void ShowLaneTargetMenu(int track, int lane, const IRECT& button);
  void ShowRenderMenu();
  void ShowImportRowMenu(int row, const IRECT& button);  // of the open import dialog
  void ShowImportSlotMenu(int slot, const IRECT& button);
  void ShowAudioLaneMenu(int track, float beat, float x, float y);

  void EditLength();
  void EditRegionText(int region);
  void TakeText(const std::string& text);  // of the entry that was opened last

 private:
  using Choose = std::function<void(int tag)>;
  static void SetChoice(IPopupMenu& menu, Choose choose);
  void Open(const IRECT& anchor, int columns = 1);
  void EditText(const IRECT& r, const std::string& text, int length);
  std::unique_ptr<IPopupMenu> SnapLengths(int kind, const std::string& name) const;
  void SetSnap(int step, int kind);
  void ChooseSnap(int tag);

  MidiSeqOverlay& mView;
  ArrangementEditor& mEdit;
  IPopupMenu mMenu;  // the one that was opened last
  std::function<void(const std::string&)> mTakeText;
};

}  // namespace zarvine
