// At its first start the window is half as large as it is laid out: whatever is written there must
// stand out from its ground.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

using iplug::igraphics::PixelRect;

namespace zarvine {
namespace {

// As the eye sees it, 0..1.
double Luminance(uint32_t pixel) {
  const auto channel = [pixel](int shift) {
    const double level = double(pixel >> shift & 255) / 255;
    return level <= 0.04045 ? level / 12.92 : std::pow((level + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * channel(16) + 0.7152 * channel(8) + 0.0722 * channel(0);
}

double Contrast(double a, double b) { return (std::max(a, b) + 0.05) / (std::min(a, b) + 0.05); }

// Between the colour that fills most of the place and the one that differs most from it.
double ContrastIn(const TestImage& image, const PixelRect& r) {
  std::map<uint32_t, int> colours;
  for (int y = std::max(r.top, 0); y < std::min(r.bottom, image.height); ++y) {
    for (int x = std::max(r.left, 0); x < std::min(r.right, image.width); ++x) {
      ++colours[image.At(x, y) & 0xf8f8f8];
    }
  }
  const auto ground = std::max_element(colours.begin(), colours.end(),
                                       [](auto& a, auto& b) { return a.second < b.second; });
  double most = 1;
  for (const auto& [colour, count] : colours) {
    if (count * 100 < r.Area()) continue;  // edges
    most = std::max(most, Contrast(Luminance(colour), Luminance(ground->first)));
  }
  return most;
}

TEST(LegibleTexts, StandOutAtTheFirstStart) {
  const UserFolder user;
  TestHost host;
  auto& synth = host.Make<Zarvine>();
  TestEditor window(synth, 4);                 // pixels as fine as strokes
  window.Graphics().Resize(1640, 1154, 0.5f);  // three blocks as a whole
  for (int o = 1; o < kOscillators; ++o) {     // one that is off is dark all over
    synth.SendParameterValueFromUI(ParamIndex::Block(o, kSlotOscOn), 1);
  }
  const auto set = [&synth](int slot, double value) {
    synth.SendParameterValueFromUI(slot, synth.GetParam(slot)->Normalize(value));
  };
  set(kSlotDfm, 1);
  set(kSlotSendTo, 0b110);  // "MULT"
  window.Advance(300);
  std::map<std::string, PixelRect> texts;
  window.Graphics().onText = [&](std::string_view text, const PixelRect& box) {
    if (!text.empty() && box.Height() > 0) texts.emplace(text, box);
  };
  window.Graphics().Invalidate();
  window.Graphics().Frame();
  window.Graphics().onText = nullptr;
  EXPECT_GT(texts.size(), 100u);
  const TestImage image = window.Pixels();
  for (const auto& [text, box] : texts) {
    EXPECT_GE(ContrastIn(image, box), 4.5) << text << " at " << box.left << ", " << box.top;
  }
}

}  // namespace
}  // namespace zarvine
