#pragma once

#include <span>
#include <string>

#include "ui/kit/HintTable.h"

namespace zarvine {

// Hints share one space of ids: parameters, from kAmountHints on the amounts of modulation links,
// and the parts of larger controls.
constexpr int kAmountHints = 5000;
constexpr int AmountHint(int param, int source) { return kAmountHints + 100 * param + source; }
constexpr int kSequencerHint = 52076;  // the arrangement beside its parts

// What the editor says of a control: by the id of what is under the pointer, else by the control's
// tag. -1 stands for none of them, "" for no text.
std::string GetHint(int id, int tag);

extern const std::span<const HintText> kElementHints;  // by id
extern const std::span<const HintText> kTagHints;

}  // namespace zarvine
