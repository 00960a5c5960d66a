#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "framework/core/UiTimer.h"
#include "ui/kit/HintSource.h"
#include "ui/main/PresetMenu.h"

namespace zarvine {

// The name of the preset: a click opens the menu of all presets, a double click renames, a swipe or
// the arrows go on to the next. In the full top bar there are some buttons beside it.
class PresetDisplayControl : public IControl, public HintSource {
 public:
  explicit PresetDisplayControl(const IRECT& r);

  void SetNewPresetCount(int count);  // tells it for some seconds
  // Imports presets, unless the user wants to keep the present sound. Says how many came, and the
  // problem that `importPresets` met.
  void Import(std::function<void(std::string* problem)> importPresets);

  int HitTestPart(float x, float y) const;  // hint id of what is there; -1: the name

  void Draw(IGraphics& g) override;
  bool IsDirty() override;  // moves while there is news to tell
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float, float, const IMouseMod&) override { mPress = {}; }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnPopupMenuSelection(IPopupMenu* chosen) override;
  void OnTextEntryCompletion(const std::string& text) override;
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  bool IsFull() const;  // with buttons
  float Scale() const;  // of the small form
  IRECT Arrows() const;
  IRECT Button(int place) const;  // from the left
  float NameRight() const;
  void Step(bool next);
  void Rescan();
  void DrawButtons(IGraphics& g) const;

  PresetMenu mMenu{*this};
  int mHovered = -1;  // part, see HitTestPart
  struct {
    bool held = false, moved = false;
    float x = 0, y = 0;
  } mPress;        // on the name
  UiTimer mClick;  // opens the menu, unless a second click comes

  struct {
    std::string text;
    bool isNew = false;
    int framesLeft = 0;
  } mBadge;
};

}  // namespace zarvine
