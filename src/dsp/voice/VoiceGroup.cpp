#include "dsp/voice/VoiceGroup.h"

#include <algorithm>

#include "dsp/BandEdges.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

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
  const int end = mFirst + mFrames;
  for (int start = mFirst; start < end && mCount > 0; start += kFramesAtOnce) {
    const int frames = std::min(kFramesAtOnce, end - start);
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
  FilterGroupFrame cutoff[kFramesAtOnce], resonance[kFramesAtOnce], sound[2][kFramesAtOnce];
  FilterGroup filter;
  filter.type = type;
  filter.style = style;
  VoiceFrames* voices[kFilterGroupVoices];
  bool stereo = false;
  for (int m = 0; m < mCount; ++m) {
    Member& member = mMembers[m];
    if (member.frames.count == 0 || member.frames.steepSine) continue;
    filter.left[filter.voices] = &member.voice->mFilter.forms[pair];
    filter.right[filter.voices] = &member.voice->mFilter.forms[pair + 1];
    filter.oversampling = member.voice->state.filterOversampling;
    filter.sampleRate = member.voice->state.sampleRate;
    voices[filter.voices++] = &member.frames;
    stereo |= member.frames.stereo;
  }
  if (filter.voices == 0) return;
  filter.steady = true;
  bool whole = true;
  for (int v = 0; v < filter.voices; ++v) {
    filter.steady &= voices[v]->steadyFilter;
    whole &= voices[v]->count == frames;
  }
  for (int v = 0; v < filter.voices; ++v) {
    const VoiceFrames& voice = *voices[v];
    for (int i = 0; i < (filter.steady ? 1 : frames); ++i) {
      // A voice that ended leaves silence behind.
      const int from = voice.steadyFilter ? 0 : std::min(i, voice.count - 1);
      cutoff[i][v] = voice.cutoff[from];
      resonance[i][v] = voice.resonance[from];
    }
  }
  for (int c = 0; c <= int(stereo); ++c) {
    const double* rows[kFilterGroupVoices];
    for (int v = 0; v < filter.voices; ++v) rows[v] = voices[v]->sound[c && voices[v]->stereo];
    if (whole) {
      SideBySide(rows, filter.voices, frames, sound[c]);
      continue;
    }
    for (int v = 0; v < filter.voices; ++v)
      for (int i = 0; i < frames; ++i) sound[c][i][v] = i < voices[v]->count ? rows[v][i] : 0;
  }
  filter.Process(sound[0], stereo ? sound[1] : nullptr, cutoff, resonance, frames);
  for (int c = 0; c <= int(stereo); ++c) {
    double* rows[kFilterGroupVoices];
    for (int v = 0; v < filter.voices; ++v)
      rows[v] = c && !voices[v]->stereo ? nullptr : voices[v]->sound[c];
    if (whole) {
      Apart(sound[c], filter.voices, frames, rows);
      continue;
    }
    for (int v = 0; v < filter.voices; ++v)
      for (int i = 0; rows[v] && i < voices[v]->count; ++i) rows[v][i] = sound[c][i][v];
  }
}

}  // namespace zarvine
