// Who sounds, and how all of them come together.
#include "engine/Ensemble.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

// Where a wave crosses zero, the frame before tells that it sounds.
double EndLevel(const StereoBuffer& sound, int frames) {
  const int count = std::min(frames, 2);
  const double left = PeakOf(&sound.left[size_t(frames - count)], count, 0);
  return PeakOf(&sound.right[size_t(frames - count)], count, left);
}

}  // namespace

Ensemble::Ensemble(std::array<ZarvineDSP, kOscillators>& engines, PedalBoard& pedals, Show show,
                   MovePedals movePedals)
    : mEngines(engines),
      mPedals(pedals),
      mShow(std::move(show)),
      mMovePedals(std::move(movePedals)) {}

int Ensemble::FitBuffers(int frames) {
  int capacity = frames;
  for (const ZarvineDSP& engine : mEngines) capacity = std::max(capacity, engine.blockCapacity);
  for (ZarvineDSP& engine : mEngines) {
    if (engine.blockCapacity != capacity) engine.SetBlockCapacity(capacity);
  }
  if (mLanes.Capacity() < capacity) mLanes.SetCapacity(capacity);
  for (PlayedOscillator& played : oscillators) played.Grow(capacity);
  for (StereoBuffer& tap : mTaps) tap.Grow(capacity);
  mToPedals.Grow(capacity);
  GrowTo(capacity, mLoudestKey);
  return capacity;
}

void Ensemble::Silence() {
  mSourceFrames = 0;
  for (PlayedOscillator& played : oscillators) played.Silence();
  for (ZarvineDSP& engine : mEngines) {
    std::fill(std::begin(engine.modulation.osc), std::end(engine.modulation.osc), 0.0);
  }
}

bool Ensemble::FindActivity() {
  bool sounds = false;
  mHasRested = true;
  const uint64_t step = mBlock.clock / kStepFrames;
  const bool isStep = std::exchange(mLeadStep, step) != step;
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = oscillators[size_t(o)];
    const ZarvineDSP& engine = mEngines[size_t(o)];
    const bool feedsOthers =
        played.routing.on && mPedals.IsOscillatorRoutedToFx(o) &&
        (BlendsIntoOthers(o) || (played.routing.sendMask && played.routing.UsesFmOrAm()));
    if (!feedsOthers) mPedals.ClearTail(o);
    const bool playsOn = engine.AreVoicesActive() || engine.arp.heldCount > 0 ||
                         !played.tail.IsOver() || mPedals.TailFrames(o) > 0;
    played.active = played.routing.on &&
                    (playsOn || !engine.IsMidiQueueEmpty() || !engine.arpeggiator.IsIdle());
    sounds |= !played.IsSilent();
    // A message that isn't a note, such as a wheel's, makes nothing sound.
    const bool isHeard = playsOn || (played.active && engine.HasNewNote());
    played.leads = isHeard || (played.leads && !isStep);
    played.begins = played.active && !playsOn;
    constexpr double kSilence = 1e-7;  // a plucked string that has died may still be held
    played.goesOn = played.routing.on && engine.AreVoicesActive() && played.endLevel > kSilence;
    mHasRested &= !(played.routing.on && playsOn);
  }
  return sounds;
}

bool Ensemble::GoesOn() const {
  return std::any_of(oscillators.begin(), oscillators.end(), [](const PlayedOscillator& played) {
    return played.goesOn && !played.routedSource;
  });
}

int Ensemble::FirstAudible() const {
  for (int o = 0; o < kOscillators; ++o) {
    const PlayedOscillator& played = oscillators[size_t(o)];
    const bool heard = !mAnySolo || played.routing.solo;
    if (heard && played.leads) return o;
  }
  return 0;
}

bool Ensemble::MayPassOnLead() const {
  return std::count_if(oscillators.begin(), oscillators.end(),
                       [](const PlayedOscillator& played) { return played.leads; }) > 1;
}

// ---- Silence

void Ensemble::Rest() {
  int newVoices = 1 + mBlock.frames / 32;  // more would take too much of the block's time
  for (int o = 0; o < kOscillators; ++o) {
    RestOne(o);
    oscillators[size_t(o)].heard.Reset();  // Solo pressed in a pause holds for the next note
    ZarvineDSP& engine = mEngines[size_t(o)];
    engine.modulation.appliedPitchBend = engine.modulation.pitchBend;
    if (!oscillators[size_t(o)].routing.on) continue;
    while (newVoices > 0 && engine.allocator.MakeVoiceAhead()) --newVoices;
  }
}

// An oscillator that renders nothing: what the editor shows of it and what it modulates fades.
void Ensemble::RestOne(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  played.meterLeft *= 0.95f;
  played.meterRight *= 0.95f;
  played.ClearMono(mBlock.frames);
  mShow(o, nullptr, nullptr);
}

// ---- The mix

void Ensemble::Mix() {
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = oscillators[size_t(o)];
    FxOscillator& toPedals = pedalInputs[size_t(o)];
    toPedals = {};
    const bool quiet = played.IsSilent();
    played.endLevel = quiet ? 0 : EndLevel(played.output, mBlock.frames);
    const double* const heard = FollowSolo(played, quiet);
    if (played.routedSource) {
      toPedals.modulator = true;
      if (!quiet && heard && heard[0] >= SmoothedControl::kSettled) FadeFromMaster(o, heard);
      continue;
    }
    if (played.routing.on) {
      mShow(o, played.output.left.data(), played.output.right.data());
      Meter(o);
    } else {
      RestOne(o);
      if (!quiet) played.output.Clear(mBlock.frames);  // only its pedals still ring
    }

    if (mPedals.IsOscillatorRoutedToFx(o)) {
      toPedals = SendToPedals(o, quiet, heard);
    } else {
      played.tail.Clear();
      if (played.routing.on) AddToOutputs(o, heard);
    }
  }
}

// The own sound of one that modulates others: from now on it is only heard in them.
void Ensemble::FadeFromMaster(int o, const double* heard) {
  PlayedOscillator& played = oscillators[size_t(o)];
  if (mPedals.IsOscillatorRoutedToFx(o)) {  // ... together with its pedals'
    mPedals.Cut();
    played.heard.value = 0;
    return;
  }
  AddToMaster(played, heard);
}

FxOscillator Ensemble::SendToPedals(int o, bool quiet, const double* heard) {
  PlayedOscillator& played = oscillators[size_t(o)];
  if (quiet)
    played.tail.Clear();
  else
    FollowTail(o);
  double* const left = played.output.left.data();
  double* const right = played.output.right.data();
  const bool plays = played.routing.on && !quiet && (!heard || PeakOf(heard, mBlock.frames, 0) > 0);
  if (plays && heard) {
    Scale(left, heard, mBlock.frames);
    Scale(right, heard, mBlock.frames);
  }
  return {.left = plays ? left : nullptr,
          .right = plays ? right : nullptr,
          .active = played.active,
          .heard = heard,
          .level = played.tail.GainAt(0),
          .tail = quiet ? nullptr : &played.tail};
}

// Its own pair of outputs has all of it, whatever Solo does.
void Ensemble::AddToOutputs(int o, const double* heard) {
  PlayedOscillator& played = oscillators[size_t(o)];
  const double* const sound[] = {played.output.left.data(), played.output.right.data()};
  for (int c = 0; c < 2; ++c) {
    const int channel = 4 + 2 * o + c;
    double* const own = channel < mBlock.outputCount ? mBlock.outputs[channel] : nullptr;
    if (own) std::copy_n(sound[c], mBlock.frames, own);
  }
  AddToMaster(played, heard);
}

void Ensemble::AddToMaster(PlayedOscillator& played, const double* heard) {
  double* const sound[] = {played.output.left.data(), played.output.right.data()};
  for (int c = 0; c < 2; ++c) {
    if (heard) Scale(sound[c], heard, mBlock.frames);
    if (mBlock.master[c]) Add(mBlock.master[c], sound[c], mBlock.frames);
  }
}

// How much of an oscillator reaches the master, by frame; null: all of it. Solo fades the others,
// and so does what is only heard through others: switching must not click.
const double* Ensemble::FollowSolo(PlayedOscillator& played, bool quiet) {
  const double target = !played.routedSource && (!mAnySolo || played.routing.solo);
  if (quiet) played.heard.Reset();
  if (target == 1 && (played.heard.value == 1 || quiet)) {  // as it is nearly always
    played.heard.value = 1;
    return nullptr;
  }
  double* const lane = played.heardLane.data();
  played.heard.Follow(target, kGainPart, lane, mBlock.frames);
  // It sets off slowly, too: a corner in the level is a soft click.
  if (lane[0] != target) {
    for (int i = 0; i < mBlock.frames; ++i) lane[i] = Smoothstep(lane[i]);
  }
  return lane[0] == 1 && target == 1 ? nullptr : lane;
}

// Keeps an oscillator alive while its pedals ring.
void Ensemble::FollowTail(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  const ZarvineDSP& engine = mEngines[size_t(o)];
  int playsUntil = engine.arpeggiator.IsIdle() ? engine.soundsUntil : mBlock.frames;
  if (!played.routing.on) playsUntil = 0;
  played.tail.Follow(played.output.left.data(), played.output.right.data(), mBlock.frames,
                     playsUntil, engine.sampleRate, mPedals.EstimateFxTail(o, mBlock.tempo));
}

void Ensemble::Meter(int o) {
  PlayedOscillator& played = oscillators[size_t(o)];
  const float left = float(PeakOf(played.output.left.data(), mBlock.frames, 0));
  const float right = float(PeakOf(played.output.right.data(), mBlock.frames, 0));
  played.meterLeft = std::max(left, played.meterLeft * 0.95f);
  played.meterRight = std::max(right, played.meterRight * 0.95f);

  played.sourceSum =
      std::accumulate(played.mono.begin(), played.mono.begin() + mBlock.frames, played.sourceSum);
}

// What oscillators modulate moves in steps, whatever the buffer's size, so no earlier than the next
// block.
void Ensemble::EndBlock() {
  mSourceFrames += mBlock.frames;
  if (mSourceFrames < kStepFrames) return;
  const double follow = std::min(1.0, 128.0 / mSourceFrames * 0.2);
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = oscillators[size_t(o)];
    const double mean = std::exchange(played.sourceSum, 0) / mSourceFrames;
    played.sourceValue += (mean - played.sourceValue) * follow;
    for (ZarvineDSP& engine : mEngines) engine.modulation.osc[o] = played.sourceValue;
  }
  mSourceFrames = 0;
}

}  // namespace zarvine
