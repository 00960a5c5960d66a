#pragma once

#include <string>

#include "ui/kit/CompactButton.h"

namespace zarvine {

// One of the buttons that save, load and manage presets.
class PresetInfoButton : public CompactButton {
 public:
  enum Kind { kLoad, kSave, kSaveAs, kRename, kDelete, kReset };

  PresetInfoButton(const IRECT& r, Kind kind, const std::string& label);

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuSelection(IPopupMenu* chosen) override;
  void OnTextEntryCompletion(const std::string& text) override;

 private:
  void Save();
  void Delete();
  void Reset();
  void ShowImportMenu();

  const Kind mKind;
  const std::string mLabel;
  IPopupMenu mMenu;
};

}  // namespace zarvine
