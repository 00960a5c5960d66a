#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SectionZoomTitleHitbox : public IControl {
 public:
  SectionZoomTitleHitbox(const IRECT& r, int section, const IRECT& area);

  void Draw(IGraphics& g) override;

 private:
  const int mSection;
  const IRECT mArea;  // of the section, on the strip
};

}  // namespace zarvine
