#pragma once

#include <functional>
#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The instrument's name, with its version above and a few words below where there is room.
class SynthLogoControl : public IControl {
 public:
  SynthLogoControl(const IRECT& r, const std::string& version, const std::string& tagline,
                   std::function<void()> press);

  void Draw(IGraphics& g) override;
  void OnMouseDown(float, float, const IMouseMod&) override { mPress(); }

 private:
  const std::string mVersion, mTagline;
  const std::function<void()> mPress;
};

}  // namespace zarvine
