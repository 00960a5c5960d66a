#include "ui/oscillator/MediaTab.h"

#include "media/OscillatorMedia.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/shell/Editor.h"

namespace zarvine {

MediaTab::MediaTab(const IRECT& r, int oscillator, const std::string& word, const IColor& colour)
    : BlockWidget(r), mOscillator(oscillator), mWord(word), mColour(colour) {
  mDblAsSingleClick = true;
}

bool MediaTab::IsShown() const {
  const Zarvine& plugin = PluginOf(*this);
  return SampleMarks(plugin, mOscillator).PlaysSample() &&
         Belongs(*plugin.media[size_t(mOscillator)].Get());
}

void MediaTab::Draw(IGraphics& g) {
  if (!IsShown()) return;
  const float s = mRECT.Width() / 18;
  g.FillRoundRect(mMouseIsOver ? mColour.WithAlpha(245) : IColor{220, 32, 37, 52}, mRECT, 3 * s);
  g.DrawRoundRect(mColour, mRECT, 3 * s, 1.2f * s);
  const int letters = mMouseIsOver ? 0 : 255;
  const float height = mRECT.Height() / float(mWord.size());
  float y = mRECT.T;
  for (const char letter : mWord) {
    g.DrawText(Bold(8.5f * s, IColor::Opaque(letters, letters, letters)), std::string(1, letter),
               {mRECT.L, y, mRECT.R, y + height});
    y += height;
  }
}

}  // namespace zarvine
