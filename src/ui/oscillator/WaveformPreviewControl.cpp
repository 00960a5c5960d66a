#include "ui/oscillator/WaveformPreviewControl.h"

#include "ui/shell/Editor.h"

namespace zarvine {

WaveformPreviewControl::WaveformPreviewControl(const IRECT& r, int oscillator, int lfo)
    : BlockWidget(r), mOscillator(oscillator), mLfo(lfo) {
  mDblAsSingleClick = true;
}

IControl* WaveformPreviewControl::ShownDisplay() const {
  const EnvelopePreviews& previews = EditorOf(*this).envelopePreviews;
  if (!previews.IsShown(mOscillator, mLfo)) return nullptr;
  IControl* display = previews.DisplayOf(mOscillator, mLfo);
  return display && !display->IsHidden() ? display : nullptr;
}

void WaveformPreviewControl::OnMouseDown(float, float, const IMouseMod&) {
  EditorOf(*this).envelopePreviews.End(mOscillator, mLfo);
  SetDirty(false);
}

// It hides the display: that alone wouldn't be drawn anew, and so it would never change.
bool WaveformPreviewControl::IsDirty() {
  IControl* display = EditorOf(*this).envelopePreviews.DisplayOf(mOscillator, mLfo);
  return BlockWidget::IsDirty() || (display && !display->IsHidden() && display->IsDirty());
}

void WaveformPreviewControl::Draw(IGraphics& g) {
  if (IControl* display = ShownDisplay()) display->Draw(g);
}

bool WaveformPreviewControl::IsHit(float x, float y) const {
  return ShownDisplay() && BlockWidget::IsHit(x, y);
}

std::string WaveformPreviewControl::HintTextAt(float, float) const {
  return "Envelope Preview: Shows the envelope while it is being adjusted. Click to return to the "
         "waveform display.";
}

}  // namespace zarvine
