#pragma once

namespace zarvine {

// How engines keep the value of a slot: fractions for "%", whole numbers for menus. `value` has the
// parameter's own unit; SlotValues tells the exceptions.
double StoredSlotValue(int slot, double value);

}  // namespace zarvine
