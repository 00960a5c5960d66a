/*
 * Renders an oscillator's voices from state that the test sets directly. Play() and Release() act
 * on a voice by its number, and Render() appends the result to the sound. Before each block,
 * parameters and modulation values are copied into lanes, one value per frame, which the voices
 * read. No LFO or envelope of an engine runs here, so a lane stays constant within its block.
 */
#include "support/TestOscillator.h"

#include <algorithm>

#include "dsp/voice/VoiceGroup.h"

using namespace zarvine;

namespace {

struct Default {
  int slot;
  double value;
};
// Slots that aren't listed keep the value the base state gives them.
constexpr Default kDefaults[] = {
    {kSlotVolume, 0.5},        {kSlotPulseWidth, 0.5},    {kSlotUnison, 1},
    {kSlotAttack, 10},         {kSlotDecay, 100},         {kSlotSustain, 0.7},
    {kSlotRelease, 300},       {kSlotOscOn, 1},           {kSlotKeyTrackPitch, 1},
    {kSlotVocBands, 8},        {kSlotCutoff, 20000},      {kSlotFilterAttack, 10},
    {kSlotFilterDecay, 100},   {kSlotFilterSustain, 0.7}, {kSlotFilterRelease, 300},
    {kSlotMidiMap, 4095},      {kSlotFxTone, 1},          {kSlotBitDepth, 32},
    {kSlotRateReduction, 1},   {kSlotAntiAlias, 20000},   {kSlotSplitHigh, 127},
    {kSlotSnapTune, 1},        {kSlotSnapOctave, 1},      {kSlotLoopEnd, 1},
    {kSlotSampleBaseNote, 60}, {kSlotBlendGain, 100},     {kSlotDfmGain, 100},
    {kSlotAfmGain, 100},       {kSlotAmGain, 100}};

}  // namespace

TestOscillator::TestOscillator(int number, double rate) {
  index = number;
  sampleRate = rate;
  blockCapacity = kBlock;
  activeVoices = 16;
  for (const Default& entry : kDefaults) params[entry.slot] = entry.value;
  set.Prepare();
  sound.rate = rate;
  sound.channels.resize(2);
  // The lanes get their full size once, so FillLanes() must not be asked for more than kBlock
  // frames, and the pointers it hands out stay valid.
  for (auto& lane : mLanes) lane.resize(kBlock);
  for (auto& lane : mMacros) lane.resize(kBlock);
  for (auto& lane : mLfos) lane.resize(kBlock);
  FillLanes(kBlock);
}

void TestOscillator::FillLanes(int frames) {
  const auto fill = [&](std::vector<double>& lane, double value) {
    std::fill_n(lane.begin(), frames, value);
    return lane.data();
  };
  lanes.cutoff = fill(mLanes[0], params[kSlotCutoff]);
  lanes.resonance = fill(mLanes[1], params[kSlotResonance]);
  lanes.pulseWidth = fill(mLanes[2], params[kSlotPulseWidth]);
  lanes.phase = fill(mLanes[3], params[kSlotPhase]);
  lanes.modWheel = fill(mLanes[4], modulation.modWheel);
  lanes.breath = fill(mLanes[5], modulation.breath);
  // Volume and sustain have no pointer in lanes; Render() passes these two to RenderVoices() as
  // inputs.
  fill(mLanes[6], params[kSlotVolume]);
  fill(mLanes[7], params[kSlotSustain]);
  lanes.pitchBend = fill(mLanes[8], modulation.pitchBend);
  for (int m = 0; m < kMacros; ++m) lanes.macro[m] = fill(mMacros[m], modulation.macro[m]);
  for (int l = 0; l < kLfos; ++l) lanes.lfo[l] = fill(mLfos[l], lfoOutput[l]);
}

void TestOscillator::Render(int frames) {
  while (frames > 0) {
    const int count = std::min(frames, kBlock);
    const size_t first = sound.channels[0].size();
    FillLanes(count);
    sample.TakeNewest();
    // Links only mark the routes as dirty; they are rebuilt here, before a voice can use them.
    if (modulation.routesDirty) modulation.RebuildRoutes();
    // Runs after the lanes are filled, so a parameter changed in this callback reaches them only
    // with the next block.
    if (beforeBlock) beforeBlock(int(first), count);
    for (auto& channel : sound.channels) channel.resize(first + size_t(count));
    // Taken after the resize, which may move the samples in memory.
    double* outputs[] = {&sound.channels[0][first], &sound.channels[1][first]};
    double* inputs[] = {mLanes[6].data(), mLanes[7].data()};
    RenderVoices(ActiveVoices(), inputs, outputs, 0, count);
    blockStart += uint64_t(count);
    beatPosition += count / sampleRate * tempo / 60;
    frames -= count;
  }
}

Voice& TestOscillator::Play(int key, double velocity, int number) {
  Voice& voice = set[number];
  // Pitch counts in octaves from key 69: key 81 gives 1 and key 60 gives -0.75.
  const double octaves = (key - 69) / 12.0;
  voice.inputs[iplug::kVoiceGate] = {velocity, velocity, 0};
  voice.inputs[iplug::kVoicePitch] = {octaves, octaves, 0};
  // The note starts with the next block to be rendered.
  voice.startTime = int64_t(blockStart);
  voice.key = voice.lastKey = key;
  voice.Trigger(velocity, false);
  return voice;
}

void TestOscillator::Release(int number) {
  // Only key is cleared; lastKey still holds the note that was played.
  set[number].key = -1;
  set[number].Release();
}

void TestOscillator::Link(SharedModSource source, int slot, double depth) {
  modulation.depths.shared[source][slot] = depth;
  modulation.routesDirty = true;
}

void TestOscillator::Link(OwnModSource source, int slot, double depth) {
  modulation.depths.own[source][slot] = depth;
  if (source < kOwnLfo + kLfos) lfoUsedInside[source] = true;
  modulation.routesDirty = true;
}
