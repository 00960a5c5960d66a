#include "ui/shell/EnvelopePreviews.h"

#include "framework/core/Clock.h"
#include "framework/graphics/IControl.h"

namespace zarvine {

namespace {

constexpr int64_t kAfterChange = 1'200'000'000, kAfterGesture = 1'000'000'000;  // ns

int KindOf(int slot) {
  if (slot >= kSlotAttack && slot <= kSlotRelease) return EnvelopePreview::kAmplitude;
  if (slot >= kSlotFilterAttack && slot <= kSlotFilterRelease) {
    return EnvelopePreview::kFilterEnvelope;
  }
  const bool isFilter = slot == kSlotFilterType || slot == kSlotCutoff || slot == kSlotResonance ||
                        slot == kSlotFilterStyle;
  return isFilter ? EnvelopePreview::kFilter : EnvelopePreview::kNone;
}

void Redraw(iplug::igraphics::IControl* display) {
  if (display) display->SetDirty(false);
}

}  // namespace

EnvelopePreviews::Place EnvelopePreviews::Find(int param) {
  if (param < 0 || param >= kOscillators * kBlockSlots) return {};
  const size_t o = size_t(param / kBlockSlots);
  const int slot = param % kBlockSlots;
  if (slot < kSlotMidiMap) return {&oscillators[o], oscillatorDisplays[o], KindOf(slot)};
  if (slot < kSlotLfo || slot >= kSlotArpOn) return {};
  const size_t lfo = size_t(slot - kSlotLfo) / kLfoFields;
  const bool isEnvelope = (slot - kSlotLfo) % kLfoFields >= kLfoAttack;
  return {&lfos[o][lfo], lfoDisplays[o][lfo],
          isEnvelope ? EnvelopePreview::kAmplitude : EnvelopePreview::kNone};
}

void EnvelopePreviews::Start(const Place& place, int param) {
  place.preview->kind = place.kind;
  place.preview->param = param;
  place.preview->deadline = iplug::Now() + kAfterChange;
  Redraw(place.display);
}

void EnvelopePreviews::End(EnvelopePreview& preview, iplug::igraphics::IControl* display) {
  if (preview.kind == EnvelopePreview::kNone) return;
  preview = {};
  Redraw(display);
}

void EnvelopePreviews::BeginGesture(int param) {
  const Place place = Find(param);
  if (!place.preview) return;
  if (place.kind == EnvelopePreview::kNone) return End(*place.preview, place.display);
  Start(place, param);
  place.preview->held = true;
}

void EnvelopePreviews::Show(int param) {
  const Place place = Find(param);
  if (place.preview && place.kind != EnvelopePreview::kNone) Start(place, param);
}

void EnvelopePreviews::EndGesture(int param) {
  const Place place = Find(param);
  if (!place.preview || place.preview->param != param) return;
  place.preview->held = false;
  place.preview->deadline = iplug::Now() + kAfterGesture;
  Redraw(place.display);
}

bool EnvelopePreviews::IsShown(int oscillator, int lfo) const {
  const size_t o = size_t(oscillator);
  return (lfo < 0 ? oscillators[o] : lfos[o][size_t(lfo)]).kind != EnvelopePreview::kNone;
}

iplug::igraphics::IControl* EnvelopePreviews::DisplayOf(int oscillator, int lfo) const {
  const size_t o = size_t(oscillator);
  return lfo < 0 ? oscillatorDisplays[o] : lfoDisplays[o][size_t(lfo)];
}

void EnvelopePreviews::End(int oscillator, int lfo) {
  const size_t o = size_t(oscillator);
  End(lfo < 0 ? oscillators[o] : lfos[o][size_t(lfo)], DisplayOf(oscillator, lfo));
}

void EnvelopePreviews::EndOld(bool gestureOpen) {
  const int64_t now = iplug::Now();
  const auto visit = [&](EnvelopePreview& preview, iplug::igraphics::IControl* display) {
    preview.held &= gestureOpen;
    if (!preview.held && now >= preview.deadline) End(preview, display);
  };
  for (size_t o = 0; o < kOscillators; ++o) {
    visit(oscillators[o], oscillatorDisplays[o]);
    for (size_t l = 0; l < kLfos; ++l) visit(lfos[o][l], lfoDisplays[o][l]);
  }
}

}  // namespace zarvine
