#pragma once

#include <span>

namespace zarvine {

// What the editor says of a control, or of a run of equal ones. Each begins with a name and a
// colon.
struct HintText {
  int first, last;
  const char* text;

  constexpr HintText(int number, const char* hint) : HintText(number, number, hint) {}
  constexpr HintText(int from, int to, const char* hint) : first(from), last(to), text(hint) {}
};

// Null when no row has the number.
constexpr const char* FindHint(std::span<const HintText> hints, int number) {
  for (const HintText& hint : hints) {
    if (number >= hint.first && number <= hint.last) return hint.text;
  }
  return nullptr;
}

extern const std::span<const HintText> kGlobalHints;  // by parameter, with the first pedals
// Of an oscillator's parameter: a product's own text, by the slot of the first LFO for all, or else
// the common one.
const char* FindSlotHint(int slot, std::span<const HintText> own = {});

}  // namespace zarvine
