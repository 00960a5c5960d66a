#include "ui/kit/SynthLogoControl.h"

#include <utility>

#include "ui/kit/EditorStyles.h"
#include "ui/kit/Wordmark.h"

namespace zarvine {

SynthLogoControl::SynthLogoControl(const IRECT& r, const std::string& version,
                                   const std::string& tagline, std::function<void()> press)
    : IControl(r), mVersion(version), mTagline(tagline), mPress(std::move(press)) {
  mDblAsSingleClick = true;
}

void SynthLogoControl::Draw(IGraphics& g) {
  const IRECT& r = mRECT;
  if (r.Height() < 15 || r.Width() < 20) return;
  const IColor grey = IColor::Opaque(150, 150, 150);
  const bool hasVersion = r.Height() >= 30, hasTagline = r.Height() >= 45;
  IRECT place = r.Grow(-4);
  if (hasVersion) place.T = r.T + 20;
  if (hasTagline) place.B = r.B - 24;
  const IColor name = mMouseIsOver ? kWhite : IColor::Opaque(225, 228, 235);
  DrawWordmark(g, place, "ZARVINE", name);
  if (hasVersion) {
    g.DrawText({.size = 16, .colour = grey, .align = Align::Right}, mVersion,
               {r.L, r.T + 2, r.R - 4, r.T + 18});
  }
  if (hasTagline) {
    g.DrawText(Bold(18, grey), mTagline, {r.L, r.B - 22, r.R, r.B - 2});
  }
}

}  // namespace zarvine
