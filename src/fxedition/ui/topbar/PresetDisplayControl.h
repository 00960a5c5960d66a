#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/core/PresetTree.h"
#include "framework/core/UiTimer.h"
#include "fxedition/ui/Toolkit.h"

namespace fxedition {

// The name of the preset: a click opens the menu of all presets, a double click renames, the arrows
// go on to the next. A lamp beside it tells whether pedals are in the chain.
class PresetDisplayControl : public IControl {
 public:
  explicit PresetDisplayControl(const IRECT& r);

  void Draw(IGraphics& g) override;
  bool IsDirty() override;  // also when name or pedals have changed
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float, float, const IMouseMod&) override { mIsPressed = false; }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnPopupMenuSelection(IPopupMenu* chosen) override;
  void OnTextEntryCompletion(const std::string& text) override;

 private:
  enum Part { kNothing, kName, kLamp, kPrevious, kNext };
  Part PartAt(float x, float y) const;
  IRECT Lamp() const;
  bool HasPedals() const;
  void ShowPresetMenu();
  void BuildFolderMenu(IPopupMenu& menu, const std::vector<iplug::PresetEntry>& entries);

  Part mHovered = kNothing;
  bool mShowsPedals = false;
  std::string mShownName;
  unsigned mSeenChanges = 0;  // of the plug-in, when the name was compared with the present one
  int64_t mLookAt = 0;        // not again before then: that takes a while
  bool mIsPressed = false;    // on the name
  iplug::UiTimer mClick;      // opens the menu, unless a second click comes
  IPopupMenu mMenu;
  std::vector<std::string> mPaths;  // of the presets in the menu
};

}  // namespace fxedition
