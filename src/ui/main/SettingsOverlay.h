#pragma once

#include <string>

#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/kit/ScrollColumn.h"

namespace zarvine {

class Zarvine;

// The settings, on a card below the top bar. Every change holds at once and is kept. What the rows
// show and do is here, how they lie and look in SettingsLayout.cpp.
class SettingsOverlay : public Overlay, public HintSource {
 public:
  explicit SettingsOverlay(const IRECT& r);

  void LoadFromPlugin() { mScroll.ScrollTo(0); }  // before it opens

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnPopupMenuSelection(IPopupMenu* chosen) override;
  void OnTextEntryCompletion(const std::string& text) override;
  std::string HintTextAt(float x, float y) const override;

 private:
  enum Row {
    kScale,
    kSize,
    kFullScreen,
    kLegacyHints,
    kHintDelay,
    kSendLines,
    kLowQuality,
    kOversampling,
    kFilterOversampling,
    kTuning,
    kDcBlocker,
    kMicrophone,  // the standalone application's
  };
  enum Part { kNothing, kCheck, kBox, kSecondBox, kRowItself, kClose, kBar, kOutside };
  struct Place {
    Row row = kScale;
    Part part = kNothing;
    bool operator==(const Place&) const = default;
  };

  // ---- What the rows show and do: SettingsOverlay.cpp
  int RowCount() const;
  static bool HasCheck(Row row);
  static bool HasBox(Row row);
  bool IsOn(Row row) const;
  bool IsDimmed(Row row) const;  // the box has no effect now
  std::string BoxText(Row row, Part box) const;
  std::string EntryText(Row row, Part box) const;
  void PressCheck(Row row);
  void PressBox(const Place& box);
  void OpenEntry(const Place& box);
  void OpenMenu(const Place& box);

  // ---- Where everything is: SettingsLayout.cpp
  void LayOut();
  bool IsWide() const;
  float RowPitch() const;
  IRECT RowRect(int row) const;
  IRECT PartRect(const Place& place) const;
  IRECT View() const;  // of the rows
  Place PlaceAt(float x, float y) const;
  void DrawRow(IGraphics& g, Row row) const;
  void DrawCheck(IGraphics& g, const IRECT& r, bool on, bool hovered) const;

  IRECT mCard;
  ScrollColumn mScroll{ScrollColumn::Track::kPages, 18};
  Place mHovered;
  Place mEdited;  // by the open entry or menu
  IPopupMenu mMenu;
};

}  // namespace zarvine
