#pragma once

#include "fxedition/ui/Section.h"

namespace fxedition {

// The strip at the top, which has one size: a narrower window cuts its right end.
class TopBar : public Section {
 public:
  using Section::Section;

  void Build() override;
  void Layout() override;

 private:
  IControl *mGround = nullptr, *mEdge = nullptr;
};

}  // namespace fxedition
