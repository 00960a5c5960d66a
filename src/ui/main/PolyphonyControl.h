#pragma once

#include "ui/main/ValueField.h"

namespace zarvine {

// How many voices an oscillator can play at once.
class PolyphonyControl : public ValueField {
 public:
  PolyphonyControl(const IRECT& r, int param) : ValueField(r, param, 1) {}

 protected:
  std::string Text() const override { return EditedText() + " VOICES"; }
  std::string EditedText() const override { return std::to_string(int(Plain())); }
};

}  // namespace zarvine
