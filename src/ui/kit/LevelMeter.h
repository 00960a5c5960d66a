#pragma once

#include <functional>

#include "ui/kit/Toolkit.h"

namespace zarvine {

struct StereoLevel {
  float left = 0, right = 0;  // 1 = full level

  bool LooksLike(const StereoLevel& other) const;
};

// How loud something is: two bars, left above right, from -60 to +3 dB.
class LevelMeterControl : public IControl {
 public:
  using Level = std::function<StereoLevel()>;  // now
  LevelMeterControl(const IRECT& r, Level level);

  void Draw(IGraphics& g) override;
  bool IsDirty() override;  // the level has moved

 private:
  const Level mLevel;
  StereoLevel mShown;
};

}  // namespace zarvine
