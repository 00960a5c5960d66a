#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The parts of the window that an overlay can take.
struct OverlayAreas {
  IRECT window;
  IRECT panels;         // between the panels at the top and at the bottom
  IRECT aboveKeyboard;  // from the top panel to the keyboard, over what is docked there
  IRECT belowTop;       // from the top panel to the window's edge
};

// What opens over the oscillators' blocks says here how it gets along with the rest of the window.
// Editor::Build attaches it with AttachOverlay; others find it with Editor::Find and open and close
// it with Editor::ShowOverlay.
class Overlay : public IControl {
 public:
  using IControl::IControl;

  // Where it stands; asked with every layout, so ask for one (Editor::Layout) when it changes.
  virtual IRECT Area(const OverlayAreas& areas) const { return areas.window; }
  virtual void CloseOthers() {}  // that can't stay beside it, just before it is shown

  // ---- While it is shown
  virtual bool CoversBlocks() const { return true; }  // these needn't follow the sound then
  virtual bool AllowsLinks() const { return false; }  // to what it leaves free
  // Before any control, from the front to the back, unless a text is typed. True: handled. Else
  // Escape closes it.
  virtual bool TakeKey(const IKeyPress& /*key*/) { return false; }

  // Another sound was loaded: it shows that, or closes. Also while it is hidden.
  virtual void OnSoundLoaded() {}
};

}  // namespace zarvine
