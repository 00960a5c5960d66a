#include "dsp/voice/VoiceGroup.h"

#include <algorithm>

#include "dsp/BandEdges.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

namespace {

using FilteredVoices = std::span<VoiceFrames* const>;

void GatherControls(FilteredVoices voices, int frames, FilterGroupFrame* cutoff,
                    FilterGroupFrame* resonance) {
  for (size_t v = 0; v < voices.size(); ++v) {
    const VoiceFrames& voice = *voices[v];
    for (int i = 0; i < frames; ++i) {
      // A voice that ended leaves silence behind.
      const int from = voice.steadyFilter ? 0 : std::min(i, voice.count - 1);
      cutoff[i][v] = voice.cutoff[from];
      resonance[i][v] = voice.resonance[from];
    }
  }
}

bool AllGoOn(FilteredVoices voices, int frames) {
  return std::all_of(voices.begin(), voices.end(),
                     [&](const VoiceFrames* voice) { return voice->count == frames; });
}

void GatherSound(FilteredVoices voices, int channel, int frames, FilterGroupFrame* sound) {
  const double* rows[kFilterGroupVoices];
  for (size_t v = 0; v < voices.size(); ++v)
    rows[v] = voices[v]->sound[channel && voices[v]->stereo];
  if (AllGoOn(voices, frames)) return SideBySide(rows, int(voices.size()), frames, sound);
  for (size_t v = 0; v < voices.size(); ++v)
    for (int i = 0; i < frames; ++i) sound[i][v] = i < voices[v]->count ? rows[v][i] : 0;
}

void ReturnSound(const FilterGroupFrame* sound, FilteredVoices voices, int channel, int frames) {
  double* rows[kFilterGroupVoices];  // null: a mono voice has no right side
  for (size_t v = 0; v < voices.size(); ++v)
    rows[v] = channel && !voices[v]->stereo ? nullptr : voices[v]->sound[channel];
  if (AllGoOn(voices, frames)) return Apart(sound, int(voices.size()), frames, rows);
  for (size_t v = 0; v < voices.size(); ++v)
    for (int i = 0; rows[v] && i < voices[v]->count; ++i) rows[v][i] = sound[i][v];
}

}  // namespace

void RenderVoices(std::span<Voice> voices, double** inputs, double** outputs, int first,
                  int frames) {
  VoiceGroup group(inputs, outputs, first, frames);
  for (Voice& voice : voices)
    if (voice.GetBusy()) group.Add(voice);
  group.Finish();
}

void VoiceGroup::Add(Voice& voice) {
  Member& member = mMembers[mCount];
  if (!voice.BeginSpan(member.span.emplace(), mInputs, mOutputs, mFirst, mFrames)) return;
  member.voice = &voice;
  ++mCount;
  if (member.span->filterType == kFilterOff || mCount == kFilterGroupVoices) Finish();
}

void VoiceGroup::Finish() {
  if (mCount == 0) return;
  // Stretches end on a grid of the clock, so that what moves in steps can move between two of them.
  const uint64_t blockStart = mMembers[0].voice->state.blockStart;
  const int end = mFirst + mFrames;
  for (int start = mFirst, frames; start < end; start += frames) {
    frames = kFramesAtOnce - int((blockStart + uint64_t(start)) % kFramesAtOnce);
    frames = std::min(frames, end - start);
    for (int m = 0; m < mCount; ++m) {
      Member& member = mMembers[m];
      member.frames.first = start;
      member.frames.count = 0;
      if (member.voice) member.voice->RenderSound(*member.span, member.frames, frames);
    }
    if (mMembers[0].span->filterType != kFilterOff) Filter(frames);
    for (int m = 0; m < mCount; ++m) {
      Member& member = mMembers[m];
      if (!member.voice) continue;
      member.voice->RenderOutput(*member.span, member.frames, mOutputs);
      if (member.frames.ends) member.voice = nullptr;
    }
  }
  mCount = 0;
}

void VoiceGroup::Filter(int frames) {
  const VoiceSpan& span = *mMembers[0].span;
  if (span.filterStyle != kFilterNinetyDegrees || span.filterType != kFilterBandPass)
    return FilterPass(0, span.filterType, span.filterStyle, frames);

  // The steep band is a high-pass and a low-pass at its edges.
  Frames highEdges[kFilterGroupVoices];
  for (int m = 0; m < mCount; ++m) {
    VoiceFrames& voice = mMembers[m].frames;
    for (int i = 0; i < voice.count; ++i) {
      double low;
      GetBandEdges(voice.cutoff[i], voice.resonance[i], mMembers[m].voice->state.sampleRate, low,
                   highEdges[m][i]);
      voice.cutoff[i] = low;
      voice.resonance[i] = 0;
    }
  }
  FilterPass(2, kFilterHighPass, span.filterStyle, frames);
  for (int m = 0; m < mCount; ++m)
    std::copy_n(highEdges[m], mMembers[m].frames.count, mMembers[m].frames.cutoff);
  FilterPass(0, kFilterLowPass, span.filterStyle, frames);
}

// Runs one pair of filter forms of all voices.
void VoiceGroup::FilterPass(int pair, int type, int style, int frames) {
  FilterGroup filter;
  filter.type = type;
  filter.style = style;
  filter.steady = true;
  VoiceFrames* members[kFilterGroupVoices];
  bool stereo = false;
  for (int m = 0; m < mCount; ++m) {
    Member& member = mMembers[m];
    if (member.frames.count == 0 || member.frames.steepSine) continue;
    filter.left[filter.voices] = &member.voice->mFilter.forms[pair];
    filter.right[filter.voices] = &member.voice->mFilter.forms[pair + 1];
    filter.oversampling = member.voice->state.filterOversampling;
    filter.sampleRate = member.voice->state.sampleRate;
    filter.steady &= member.frames.steadyFilter;
    stereo |= member.frames.stereo;
    members[filter.voices++] = &member.frames;
  }
  if (filter.voices == 0) return;

  const FilteredVoices voices(members, size_t(filter.voices));
  FilterGroupFrame cutoff[kFramesAtOnce], resonance[kFramesAtOnce], sound[2][kFramesAtOnce];
  GatherControls(voices, filter.steady ? 1 : frames, cutoff, resonance);
  for (int c = 0; c <= int(stereo); ++c) GatherSound(voices, c, frames, sound[c]);
  filter.Process(sound[0], stereo ? sound[1] : nullptr, cutoff, resonance, frames);
  for (int c = 0; c <= int(stereo); ++c) ReturnSound(sound[c], voices, c, frames);
}

}  // namespace zarvine
