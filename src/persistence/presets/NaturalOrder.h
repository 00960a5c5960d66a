#pragma once

#include <string_view>

namespace zarvine {

// The order in which people expect names: by the value of the numbers in them, whatever the case.
// Negative, 0 or positive; 0 only for equal texts.
int CompareNatural(std::string_view a, std::string_view b);

}  // namespace zarvine
