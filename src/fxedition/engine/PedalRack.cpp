/*
 * Sends a stereo signal through a row of pedals whose order can change while it sounds. SetOrder
 * only stores the wanted order; Process fades down to silence, takes the order over there and
 * fades up again. Masks with one bit for each pedal tell which are in use, which have sounded
 * since they were emptied, and which have to forget their sound. Init has to come before Process,
 * as it sets the sample rate and the speed of the fade.
 */
#include "fxedition/engine/PedalRack.h"

#include <algorithm>
#include <utility>

#include "dsp/FrameMath.h"
#include "engine/ParamIndex.h"
#include "engine/fx/PedalBreaks.h"

namespace fxedition {

namespace {

static_assert(kPedals == zarvine::kPedalTypes);

constexpr double kFadeSeconds = 0.003;

// An order holds four bits for each place, the first place lowest, with the pedal's number plus 1;
// 0 ends it. So 0x31 is pedal 0, then pedal 2.
template <typename F>
void ForEachPedal(uint64_t order, F&& use) {
  for (; order; order >>= 4) use(int(order & 15) - 1);
}

// `param` counts from the first pedal parameter. The search needs the table to ascend and to have
// an entry after the last pedal.
int PedalOf(int param) {
  int pedal = 0;
  while (param + kParamFirstPedal >= zarvine::kPedalTypeParams[pedal + 1]) ++pedal;
  return pedal;
}

}  // namespace

PedalRack::PedalRack() {
  for (int p = 0; p < kPedals; ++p) mPedals[size_t(p)].pedal = zarvine::CreateFxPedal(p);
}

void PedalRack::SetOrder(const zarvine::FxChainStages& stages) {
  uint64_t order = 0;
  uint32_t taken = 0;
  int place = 0;
  for (const auto& stage : stages) {
    for (int pedal : stage) {
      // A pedal has one state, so it can stand in the row only once; later mentions are dropped.
      if (pedal < 0 || pedal >= kPedals || taken >> pedal & 1) continue;
      taken |= 1u << pedal;
      order |= uint64_t(pedal + 1) << 4 * place++;
    }
  }
  mWanted = order;
}

void PedalRack::ForgetSound(const ReadParam& now, const ReadParam& then) {
  uint32_t pedals = 0;
  for (int p = 0; p < kPedals; ++p) {
    const int mix = zarvine::kPedalTypeParams[p] + zarvine::kPedalMix[p];
    // Only a pedal that is heard both before and after keeps its sound.
    if (!zarvine::IsMixHeard(now(mix)) || !zarvine::IsMixHeard(then(mix))) pedals |= 1u << p;
  }
  mForget = pedals;
}

void PedalRack::Init(double sampleRate) {
  for (zarvine::FxPedalSlot& slot : mPedals) slot.pedal->Init(sampleRate);
  mSampleRate = sampleRate;
  mCut.Clear();
  // At 48000 Hz the fade takes 144 frames.
  mFadeStep = 1 / (kFadeSeconds * sampleRate);
  mFade = 1;
  mSounded = 0;
  mForget = 0;
  mResting = true;
  TakeOrder(mWanted);
  ForEachPedal(mOrder, [this](int pedal) { mPedals[size_t(pedal)].pedal->Prepare(); });
}

void PedalRack::SetParam(int param, double value, bool swings) {
  const int pedal = PedalOf(param);
  const int own = param + kParamFirstPedal - zarvine::kPedalTypeParams[pedal];
  zarvine::FxPedalSlot& slot = mPedals[size_t(pedal)];
  const bool isMix = own == zarvine::kPedalMix[pedal];
  if (isMix) slot.pedal->LetMixSwing(swings);
  // Compares the mix given before with the new one, so it must come before Give. The same holds
  // for BreaksOff below.
  if (mForget >> pedal & 1 && isMix && IsTurnedDown(pedal) && zarvine::IsMixHeard(value)) {
    Clear(pedal);  // it comes back before its turn to be emptied
    slot.pedal->JoinSoftly();
    mForget &= ~(1u << pedal);
  }
  if (IsInUse(pedal) && zarvine::BreaksOff(pedal, own, slot.given[size_t(own)], value)) {
    mCut.BeginAt(mSampleRate);
    mBreaksOff = true;
  }
  slot.Give(own, value);
}

void PedalRack::TakePreset() {
  mFadesOut = false;
  for (zarvine::FxPedalSlot& slot : mPedals) slot.pedal->TakePreset();
}

bool PedalRack::FadeOut() {
  mFadesOut = true;
  // Process uses up the request, so this has to be called again for each piece until it returns
  // true.
  return mFade == 0;
}

bool PedalRack::IsTurnedDown(int pedal) const {
  return !zarvine::IsMixHeard(mPedals[size_t(pedal)].given[size_t(zarvine::kPedalMix[pedal])]);
}

void PedalRack::Clear(int pedal) {
  mPedals[size_t(pedal)].Clear();
  mSounded &= ~(1u << pedal);
}

// Emptying the longest lines takes a good part of a piece's time, so each piece empties one.
bool PedalRack::ClearOne(uint32_t pedals) {
  pedals &= mSounded;
  // The lowest pedal goes first. The check is needed, since counting the trailing zeros of 0 is
  // undefined.
  if (pedals) Clear(__builtin_ctz(pedals));
  return pedals;
}

void PedalRack::TakeOrder(uint64_t order) {
  uint32_t inUse = 0;
  ForEachPedal(order, [&](int pedal) { inUse |= 1u << pedal; });
  for (int p = 0; p < kPedals; ++p) {
    // Pedals that stay in use keep their sound and only change places.
    if (!((inUse & ~mInUse) >> p & 1)) continue;
    Clear(p);  // also ends what moves in it
    if (!mResting) mPedals[size_t(p)].BeginSoftly();
  }
  mInUse = inUse;
  mOrder = order;
}

// Fades what enters and what leaves the pedals, from `mFade` on; returns where the fade arrives. It
// begins and ends level, or the fades of a long row would add up to an edge.
double PedalRack::Fade(double* left, double* right, int frames, double step) const {
  // mFade is left alone, because Process runs the same stretch of the fade before each pedal and
  // once more at the end.
  double fade = mFade;
  for (int i = 0; i < frames; ++i) {
    fade = std::clamp(fade + step, 0.0, 1.0);
    const double gain = zarvine::Smoothstep(fade);
    left[i] *= gain;
    right[i] *= gain;
  }
  return fade;
}

void PedalRack::Process(double* left, double* right, int frames, const SongTime& time) {
  // After a rest there is nothing to fade, so the order is taken at once. mResting is still set
  // then, which keeps TakeOrder from starting the pedals softly.
  if (mResting) {
    mCut.Clear();
    mFade = 1;
    TakeOrder(mWanted);
    ForEachPedal(mOrder, [this](int pedal) { Clear(pedal); });
    mResting = false;
  }
  // Another order takes over where nothing is heard, nor goes into what echoes later.
  const uint64_t wanted = mWanted;
  // Taken anew for each piece. Once TakeOrder has made the orders equal, mFade is still below 1
  // and the next piece fades up.
  const bool fadesOut = std::exchange(mFadesOut, false) || mOrder != wanted;
  const bool fades = mFade < 1 || fadesOut;
  const double step = fadesOut ? -mFadeStep : mFadeStep;
  const bool joins = std::exchange(mBreaksOff, false);  // echoes would repeat the step
  ForEachPedal(mOrder, [&](int p) {
    if (fades) Fade(left, right, frames, step);  // an echo may sound on before it
    zarvine::FxPedalSlot& slot = mPedals[size_t(p)];
    slot.pedal->SetTempo(time.tempo, time.playing);
    slot.Process(left, right, frames, joins);
  });
  mCut.Process(left, right, frames);
  mSounded |= mInUse;
  if (fades) mFade = Fade(left, right, frames, step);
  if (mFade == 0) TakeOrder(wanted);

  // May be emptied unheard: pedals out of the row, and those told to forget whose mix is down.
  uint32_t silent = kAll & ~mInUse;
  for (int p = 0; mForget && p < kPedals; ++p) {
    if (mForget >> p & 1 && IsTurnedDown(p)) silent |= 1u << p;
  }
  // Old sound inside a pedal is dropped only in pieces that had no pedal to empty, which spreads
  // the work.
  if (!ClearOne(silent)) {
    const auto old = std::find_if(mPedals.begin(), mPedals.end(),
                                  [](const auto& slot) { return slot.pedal->HoldsOldSound(); });
    if (old != mPedals.end()) old->pedal->ForgetOldSound();
  }
  // Emptying takes a pedal out of mSounded, and this ends its turn in mForget.
  if (mForget) mForget &= mSounded;
}

void PedalRack::Rest() {
  mResting = true;
  // One pedal for each call; what is left in the row is emptied when Process starts again.
  ClearOne(kAll);
}

}  // namespace fxedition
