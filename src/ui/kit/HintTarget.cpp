/*
 * Finds the control under a point and the text that explains it. Controls are asked from the
 * uppermost down, and the first that has a text or takes the mouse ends the search.
 */
#include "ui/kit/HintTarget.h"

#include <algorithm>
#include <utility>

#include "ui/kit/HintSource.h"

namespace zarvine {

std::string HintOf(const IGraphics& graphics, const IControl& control, float x, float y,
                   HintLookup lookup) {
  const auto* source = dynamic_cast<const HintSource*>(&control);
  // The control's own text comes first, then the lookup by id and tag, and last its tooltip.
  // Without an id for the part, the parameter's index is used.
  std::string text = source ? source->HintTextAt(x, y) : "";
  if (!text.empty()) return text;

  const std::optional<int> id = source ? source->HintIdAt(x, y) : std::nullopt;
  text = lookup(id.value_or(control.GetParamIdx()), graphics.TagOf(&control));
  return text.empty() ? control.mTooltip : text;
}

HintTarget FindHintTarget(const IGraphics& graphics, float x, float y, HintLookup lookup,
                          std::initializer_list<const IControl*> except) {
  for (int i = graphics.ControlCount(); i-- > 0;) {
    IControl* control = graphics.GetControl(i);
    if (control->IsHidden() || !control->IsHit(x, y)) continue;
    control = control->TakerAt(x, y);
    // The exception is checked against the control that takes the point, not the one that holds
    // it.
    if (std::find(except.begin(), except.end(), control) != except.end()) continue;
    // What lets the pointer through lets the question through too, unless it has an answer.
    std::string text = HintOf(graphics, *control, x, y, lookup);
    if (!text.empty() || !control->IgnoresMouseAt(x, y)) return {control, std::move(text)};
  }
  return {};
}

}  // namespace zarvine
