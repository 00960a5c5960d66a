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

extern const std::span<const HintText> kGlobalHints;      // by parameter, with the first pedals
extern const std::span<const HintText> kOscillatorHints;  // by slot of an oscillator's parameters

}  // namespace zarvine
