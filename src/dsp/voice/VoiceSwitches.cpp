#include "dsp/voice/VoiceSwitches.h"

#include <cmath>
#include <utility>

#include "dsp/MultiModeFilter.h"
#include "dsp/OscillatorState.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

VoiceSwitches::Parts VoiceSwitches::Find(const OscillatorState& state, const VoiceSpan& span) {
  const SlotValues& params = state.params;
  Parts now{.waveform = span.waveform,
            .sample = span.waveform == kWaveSample ? state.sample.Generation() : 0,
            .unison = span.unison,
            .mirrored = state.mirrorWave,
            .resampled = span.waveform == kWaveSample && state.resampleSample,
            .filterType = span.filterType,
            .filterStyle = span.filterStyle,
            .effect = params.IsOn(kSlotFxOn) ? params.Whole(kSlotFxType) : -1,
            .sidechainFm = params.IsOn(kSlotSidechainFm),
            .sidechainAm = params.IsOn(kSlotSidechainAm),
            .vocoder = span.vocoder};
  if (state.modulation.routes.followedOscs) now.sourceLane = span.sourceLane;
  for (int i = 0; state.others && i < kOscillators; ++i) {
    const SlotValues& source = state.others[i]->params;
    if (i == state.index || !(source.Whole(kSlotSendTo) >> state.index & 1)) continue;
    unsigned ways = 1;
    for (int slot : {kSlotDfm, kSlotAfm, kSlotAm}) ways = ways << 1 | unsigned(source.IsOn(slot));
    now.modulators |= ways << 4 * i;
    now.sourceLane = span.sourceLane;
  }
  return now;
}

// Whether one of those that don't glide has gone far at once, and is heard.
bool VoiceSwitches::KnobsLeap(const OscillatorState& state, const VoiceSpan& span) {
  const auto leaps = [&](double& before, int slot, double most) {
    const double now = state.params[slot];
    return std::abs(std::exchange(before, now) - now) > most;
  };
  const bool octave = leaps(mOctave, kSlotOctave, 1.5);
  const bool filterEnvelope = leaps(mFilterEnvelopeAmount, kSlotFilterEnvAmount, 0.2);
  const bool sibilance = leaps(mSibilance, kSlotVocSibilance, 0.2);
  return octave || (filterEnvelope && span.filterType != kFilterOff) || (sibilance && span.vocoder);
}

// Whether links have come or gone that move this voice: those of a macro at rest change nothing.
bool VoiceSwitches::LinksLeap(const OscillatorState& state, const VoiceSpan& span) {
  constexpr double kLeast = 0.01;
  const ModulationRoutes& routes = state.modulation.routes;
  double moved = 0;
  for (int slot : routes.followed) moved += std::abs(span.modulation[slot]);
  const double leap = std::abs(std::exchange(mMoved, moved) - moved);
  return std::exchange(mLinks, routes.followedLinks) != routes.followedLinks && leap > kLeast;
}

VoiceSwitches::Changes VoiceSwitches::Follow(const OscillatorState& state, const VoiceSpan& span) {
  const Parts now = Find(state, span), before = std::exchange(mKnown, now);
  const bool knobsLeap = KnobsLeap(state, span), linksLeap = LinksLeap(state, span);
  const bool lfoLeaps = state.hearsSwitchedLfo && span.first == 0;
  return {now != before || knobsLeap || linksLeap || lfoLeaps,
          now.filterType != before.filterType || now.filterStyle != before.filterStyle};
}

}  // namespace zarvine
