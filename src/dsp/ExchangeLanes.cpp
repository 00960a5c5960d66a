#include "dsp/ExchangeLanes.h"

#include <algorithm>

namespace zarvine {

namespace {
constexpr int kBlendBuses = kOscillators * kOscillators;
constexpr int kStereoBuses = kOscillators * 3 + kBlendBuses;
constexpr int kMonoBuses = kOscillators * 2;
constexpr size_t kSlots = 1 + size_t(2 * kStereoBuses + kMonoBuses) * kLanes;
}  // namespace

template <class F>
void ExchangeLanes::ForEachBus(F use) {
  for (Target& target : targets) {
    use(target.dfm);
    use(target.afm);
    use(target.am);
    for (LaneBus& bus : target.blend) use(bus);
  }
  for (Source& source : sources) {
    use(source.monoMix);
    use(source.keyLevel);
  }
}

ExchangeLanes::ExchangeLanes() {
  ForEachBus([this](LaneBus& bus) { bus.mOwner = this; });
  for (Source& source : sources) source.monoMix.mChannels = source.keyLevel.mChannels = 1;
}

void ExchangeLanes::SetCapacity(int frames) {
  if (frames == mCapacity || frames < 1) return;
  mMemory = ZeroPages(kSlots * size_t(frames) * sizeof(double));
  mCapacity = frames;
  mMostSlots = 1;
  BeginBlock(frames);
}

void ExchangeLanes::BeginBlock(int frames) {
  mFrames = std::min(frames, mCapacity);
  mNextSlot = 1;
  ForEachBus([](LaneBus& bus) { bus.mLanes.Clear(); });
}

double* LaneBus::Write(int lane, int channel) {
  ExchangeLanes& owner = *mOwner;
  if (!mLanes.IsUsed(lane)) {
    const int slot = owner.mNextSlot;
    owner.mNextSlot += mChannels;
    owner.mMostSlots = std::max(owner.mMostSlots, size_t(owner.mNextSlot));
    for (int c = 0; c < mChannels; ++c) std::fill_n(owner.Slot(slot + c), owner.mFrames, 0.0);
    mLanes.Mark(lane, slot);
  }
  return owner.Slot(mLanes.Slot(lane) + channel);
}

}  // namespace zarvine
