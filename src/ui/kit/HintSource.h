#pragma once

#include <optional>
#include <string>

namespace zarvine {

// A control that consists of several parts, or whose help text depends on its state, derives from
// this beside IControl. All others are explained by their parameter or their tag. The point lies on
// the control.
class HintSource {
 public:
  virtual ~HintSource() = default;
  // The whole text; "" leaves it to the id.
  virtual std::string HintTextAt(float /*x*/, float /*y*/) const { return ""; }
  // The id of the part there, see GetHint. None: the control's parameter.
  virtual std::optional<int> HintIdAt(float /*x*/, float /*y*/) const { return std::nullopt; }
};

}  // namespace zarvine
