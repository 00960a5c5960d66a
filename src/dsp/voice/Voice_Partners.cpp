// Which voices of other oscillators play the same note as this one.
#include <cmath>

#include "dsp/voice/Voice.h"

namespace zarvine {

namespace {

// The loudest voice, held notes first.
Voice* Foremost(const OscillatorState& oscillator) {
  Voice* best = nullptr;
  double bestScore = -1;
  for (Voice& voice : oscillator.ActiveVoices()) {
    if (!voice.IsSounding()) continue;
    const double score = voice.amplitudeLevel + (voice.IsReleased() ? 0 : 10);
    if (score > bestScore) best = &voice, bestScore = score;
  }
  return best;
}

Voice* OnlyVoice(const OscillatorState& oscillator) {
  Voice* only = nullptr;
  for (Voice& voice : oscillator.ActiveVoices()) {
    if (!voice.IsSounding()) continue;
    if (only) return nullptr;
    only = &voice;
  }
  return only;
}

// An arpeggiator's steps have lanes of their own, which mean nothing among the player's notes.
bool ShareLanes(const OscillatorState& a, const OscillatorState& b) { return a.arp.on == b.arp.on; }

}  // namespace

Voice* Voice::FindKey(const OscillatorState& source, int wanted) const {
  if (!IsKey(wanted)) return nullptr;
  Voice* last = source.notes.voice[wanted];
  if (last && last->PlaysKey(wanted) && last->IsSounding()) return last;
  for (Voice& voice : source.ActiveVoices())
    if (voice.PlaysKey(wanted) && voice.IsSounding()) return &voice;
  return nullptr;
}

Voice* Voice::FindPartner(const OscillatorState& source) const {
  const bool hasLane = IsKey(laneKey) && ShareLanes(state, source);
  if (hasLane)
    for (Voice& voice : source.ActiveVoices())
      if (voice.laneKey == laneKey && voice.IsSounding()) return &voice;
  if (!hasLane || state.arp.on || source.arp.on)
    for (int wanted : {currentKey, rampKey, int(lastKey), int(key)})
      if (Voice* voice = FindKey(source, wanted)) return voice;
  return source.arp.on ? Foremost(source) : nullptr;
}

bool OscillatorState::PlaysOtherNotesThan(const OscillatorState& source) const {
  return params.IsOn(kSlotLegato) || source.params.IsOn(kSlotLegato) || source.arp.on != arp.on ||
         (arp.on && source.arp.linkGroup != arp.linkGroup);
}

unsigned OscillatorState::FindLfoSources() const {
  unsigned sources = 0;
  for (int m = 0; others && m < kMacros; ++m) {
    if (modulation.routes.shared[kSharedMacro + m].count == 0) continue;
    for (int l = 0; l < kLfos; ++l) {
      const int source = modulation.macroLinks[m][l].source;
      if (source >= 0 && source != index && others[source]->DiffersByNote(l))
        sources |= 1u << source;
    }
  }
  return sources;
}

// A note is heard in this way up to its last frame, so that nobody else takes its place before the
// next notes begin or end.
void Voice::FollowLfoPartners(bool anew) {
  for (int i = 0; i < kOscillators; ++i) {
    if (!(state.lfoSources >> i & 1)) continue;
    const Voice*& partner = mLfoPartners[i];
    if (anew) partner = FindPartner(*state.others[i]);
    if (partner && partner->closingFadeCount == -1) partner = nullptr;
  }
}

unsigned OscillatorState::FindMatchedSources() const {
  unsigned sources = 0;
  bool differ = false;
  for (int i = 0; others && i < kOscillators; ++i) {
    const OscillatorState& source = *others[i];
    if (i == index || !routedSource[i] || !source.params.IsOn(kSlotOscOn) ||
        source.IsArpIndependentOf(*this))
      continue;
    sources |= 1u << i;
    differ |= PlaysOtherNotesThan(source);
  }
  return differ ? sources : 0;
}

// The lane in which the oscillators that modulate this one play this note. It is the voice's own,
// unless their notes differ.
int Voice::SelectSourceLane() const {
  if (laneKey < 0 && currentKey < 0) return laneKey;
  const unsigned sources = state.matchedSources;

  if (laneKey >= 0) {
    for (int i = 0; i < kOscillators; ++i) {
      if (!(sources >> i & 1)) continue;
      const OscillatorState& source = *state.others[i];
      if (!ShareLanes(state, source)) continue;
      bool playsLane = false, anyHeld = false, laneHeld = false;
      for (const Voice& voice : source.ActiveVoices()) {
        if (!voice.IsSounding()) continue;
        const bool held = !voice.IsReleased(), inLane = voice.laneKey == laneKey;
        anyHeld |= held;
        playsLane |= inLane;
        laneHeld |= inLane && held;
      }
      if (playsLane && (laneHeld || IsReleased() || !anyHeld)) return laneKey;
    }
  }

  const auto laneOf = [&](const Voice& voice) {
    return IsKey(voice.laneKey) ? voice.laneKey : laneKey;
  };
  for (int wanted : {currentKey, rampKey, int(lastKey), int(key)})
    for (int i = 0; i < kOscillators; ++i)
      if (sources >> i & 1)
        if (const Voice* voice = FindKey(*state.others[i], wanted)) return laneOf(*voice);
  for (int i = 0; i < kOscillators; ++i) {
    if (!(sources >> i & 1)) continue;
    const OscillatorState& source = *state.others[i];
    if (const Voice* voice = source.arp.on ? Foremost(source) : OnlyVoice(source))
      return laneOf(*voice);
  }
  return laneKey;
}

}  // namespace zarvine
