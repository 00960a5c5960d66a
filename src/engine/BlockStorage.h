#pragma once

namespace zarvine {

// How engines keep the value of a block's parameter: fractions for "%", whole numbers for menus.
// `value` has the parameter's own unit; BlockValues tells the exceptions.
double StoredBlockValue(int slot, double value);

}  // namespace zarvine
