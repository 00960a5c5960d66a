/*
 * Declares a button whose kind, fixed at construction, decides both what a press does and what
 * becomes of a typed name, so that one class serves six buttons.
 */
#pragma once

#include <string>

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/CompactButton.h"

namespace fxedition {

// A button for the current preset.
class PresetInfoButton : public CompactButton {
 public:
  enum Kind { kLoad, kSave, kSaveAs, kRename, kDelete, kDefault };
  PresetInfoButton(const IRECT& r, Kind kind, const std::string& label);

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnTextEntryCompletion(const std::string& text) override;

 private:
  const Kind mKind;
  const std::string mLabel;
};

}  // namespace fxedition
