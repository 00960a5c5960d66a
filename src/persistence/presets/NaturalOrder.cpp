/*
 * Compares two names from the left, a run of digits against a run of digits by value and other
 * characters one by one without case. The first difference decides. Names that are equal in this
 * way are told apart by their leading zeros and at last by their plain bytes.
 */
#include "persistence/presets/NaturalOrder.h"

#include <algorithm>
#include <cstdint>

namespace zarvine {

namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
// The unsigned cast puts bytes above 127 behind ASCII; as negative values they would come first.
int Folded(char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : int(static_cast<uint8_t>(c)); }

// Takes the digits off the start of a text and returns them without the leading zeros.
std::string_view TakeNumber(std::string_view& text, size_t& zeros) {
  const size_t length = size_t(std::find_if_not(text.begin(), text.end(), IsDigit) - text.begin());
  // "007" leaves "7" with 2 zeros. In "000" at the end of a text nothing but zeros is found, so
  // the limit makes it 3 zeros and no digits.
  zeros = std::min(text.find_first_not_of('0'), length);
  const std::string_view digits = text.substr(zeros, length - zeros);
  text.remove_prefix(length);
  return digits;
}

int Sign(bool less) { return less ? -1 : 1; }

}  // namespace

int CompareNatural(std::string_view a, std::string_view b) {
  const std::string_view wholeA = a, wholeB = b;
  int byZeros = 0;  // "a1" before "a01", when all else is equal
  while (!a.empty() && !b.empty()) {
    if (IsDigit(a[0]) && IsDigit(b[0])) {
      size_t zerosA = 0, zerosB = 0;
      const std::string_view numberA = TakeNumber(a, zerosA), numberB = TakeNumber(b, zerosB);
      // Without leading zeros the longer number is the larger, so "9" comes before "10". Nothing
      // is converted, and so no number is too long.
      if (numberA.size() != numberB.size()) return Sign(numberA.size() < numberB.size());
      if (const int order = numberA.compare(numberB)) return order;
      if (byZeros == 0 && zerosA != zerosB) byZeros = Sign(zerosA < zerosB);
    } else {
      const int first = Folded(a[0]), second = Folded(b[0]);
      if (first != second) return Sign(first < second);
      a.remove_prefix(1);
      b.remove_prefix(1);
    }
  }
  if (a.empty() != b.empty()) return Sign(a.empty());
  return byZeros != 0 ? byZeros : wholeA.compare(wholeB);
}

}  // namespace zarvine
