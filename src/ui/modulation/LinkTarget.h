#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// A control that takes links of modulation sources: knobs, gain faders, blend buttons, markers,
// companions and step grids. It derives from this beside IControl.
class LinkTarget {
 public:
  virtual ~LinkTarget() = default;
  virtual int LinkedParam() const = 0;
  // The part where lines end and from whose middle drops are measured, such as a knob's dial.
  // Empty: the whole control.
  virtual IRECT LinkArea() const { return {}; }
};
IRECT LinkAreaOf(const IControl& control);

// What a target asks first when it is pressed. True: a source has been picked, and the press made
// its link to `param` or removed it, asked which oscillator to link, or was refused; nothing else
// may come of it.
bool TakeLinkPress(const IControl& target, int param, float x, float y);

// The pointer is over the target, or has left it.
void HoverLinkTarget(IControl& target, int param, bool over);

}  // namespace zarvine
