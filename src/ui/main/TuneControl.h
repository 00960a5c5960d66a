/*
 * A value field in hertz: the box shows the unit, the text entry opens without it.
 */
#pragma once

#include "ui/main/ValueField.h"

namespace zarvine {

// The pitch of A4.
class TuneControl : public ValueField {
 public:
  TuneControl(const IRECT& r, int param) : ValueField(r, param, 0.1) {}

 protected:
  std::string Text() const override { return EditedText() + " Hz"; }
  std::string EditedText() const override;
};

}  // namespace zarvine
