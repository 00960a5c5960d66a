#pragma once

namespace zarvine {

// A control that takes links of modulation sources: knobs, gain faders, blend buttons, markers,
// companions and step grids. It derives from this beside IControl.
class LinkTarget {
 public:
  virtual ~LinkTarget() = default;
  virtual int LinkedParam() const = 0;
};

}  // namespace zarvine
