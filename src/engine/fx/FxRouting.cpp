#include "engine/fx/FxRouting.h"

#include <optional>

#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

// Blocks of any length go through in pieces that stay in the nearest cache.
constexpr int kPiece = 64;  // frames

constexpr double kLeastShare = 1e-6;  // of a shared pedal: somebody must take the sound

struct Stereo {
  double left[kPiece], right[kPiece];
};
using Signals = std::array<Stereo, kOscillators>;
using Levels = std::array<double, kOscillators>;

template <typename F>
void ForEachOscillator(uint32_t mask, F&& use) {
  for (; mask; mask &= mask - 1) use(__builtin_ctz(mask));
}

void Set(Stereo& to, const Stereo& from, double gain, int frames) {
  for (int i = 0; i < frames; ++i) to.left[i] = gain * from.left[i];
  for (int i = 0; i < frames; ++i) to.right[i] = gain * from.right[i];
}

void Add(Stereo& to, const Stereo& from, double gain, int frames) {
  for (int i = 0; i < frames; ++i) to.left[i] += gain * from.left[i];
  for (int i = 0; i < frames; ++i) to.right[i] += gain * from.right[i];
}

void Process(FxPedalSlot& slot, const FxRoutingState& state, Stereo& signal, int frames) {
  if (slot.HoldsOldSound(state.block)) slot.Clear();
  // Its clocks start with the sound, not with the buffer that it comes in.
  int first = 0;
  const bool isNew = slot.lastBlock < 0;
  if (isNew) {
    while (first < frames && signal.left[first] == 0 && signal.right[first] == 0) ++first;
    if (first == frames) return;
  }
  slot.pedal->SetTempo(state.transport.tempo, state.transport.playing);
  slot.pedal->SetSwing(state.transport.swing);
  if (isNew) {
    slot.Clear();  // knobs turned in the pause are there; nothing glides
    if (state.breaksOff) slot.BeginSoftly();
  }
  slot.lastBlock = state.block;
  slot.Process(signal.left + first, signal.right + first, frames - first, state.cut && !isNew);
}

// How much of a shared pedal's output each oscillator in `mask` takes; together they take all of
// it. One that fades hands its share to the louder ones before it is heard to fade: each share is
// turned down to its oscillator's level in the end, and what others play must stay as loud as it
// is. One that begins, or that another's Solo keeps out, takes or leaves its share little by
// little: on their further ways the others' sound would jump.
Levels Shares(const FxOscillators& oscillators, int frame, uint32_t mask) {
  constexpr double kHandOver = 0.05;  // of the loudest one's level
  Levels levels{}, shares{};
  double loudest = 0, all = 0;
  ForEachOscillator(mask, [&](int o) {
    const FxOscillator& oscillator = oscillators[o];
    const double joined = oscillator.tail ? oscillator.tail->JoinedAt(frame) : 1;
    const double heard = oscillator.heard ? oscillator.heard[frame] : 1;
    levels[o] = std::max(joined > 0 ? oscillator.level : 0, kLeastShare);
    loudest = std::max(loudest, levels[o]);
    shares[o] = std::max(joined * heard, kLeastShare);
  });
  ForEachOscillator(mask, [&](int o) {
    const double below = loudest - levels[o];
    if (below > 0) shares[o] *= std::max(0.0, 1 - below / (kHandOver * loudest));
    all += shares[o];
  });
  ForEachOscillator(mask, [&](int o) { shares[o] /= all; });
  return shares;
}

// Whether the shares of any oscillator in `mask` change within these frames.
bool SharesMove(const FxOscillators& oscillators, int first, int last, uint32_t mask) {
  bool moves = false;
  ForEachOscillator(mask, [&](int o) {
    const FxTail* const tail = oscillators[o].tail;
    const double* const heard = oscillators[o].heard;
    moves |= tail && tail->JoinedAt(first) != tail->JoinedAt(last);
    moves |= heard && heard[first] != heard[last];
  });
  return moves;
}

// Takes the signals of the oscillators in `mask` through the arrangement; returns which of them
// have entered a pedal. `at`: the first frame in the block; without it none shares a pedal.
ZARVINE_HOT uint32_t Walk(const FxRoutingState& state, FxPedals& pedals, uint32_t mask,
                          std::optional<int> at, Signals& signals, int frames) {
  const auto sharesAt = [&](int frame, uint32_t entering) {
    return Shares(state.oscillators, *at + frame, entering);
  };
  const bool moves = at && SharesMove(state.oscillators, *at, *at + frames - 1, mask);
  uint32_t changed = 0;
  Signals wet;
  const uint8_t* node = state.plan.nodes.data();
  for (int stage = 0; stage < state.plan.stageCount; ++stage) {
    uint32_t inStage = 0;
    // Nodes side by side add up.
    const auto collect = [&](int o, const Stereo& signal, double gain) {
      (inStage >> o & 1 ? Add : Set)(wet[o], signal, gain, frames);
      inStage |= 1u << o;
    };
    for (; node < state.plan.nodes.data() + state.plan.stageEnd[stage]; ++node) {
      FxNodePedals* const here = pedals[*node].get();
      const uint32_t entering = mask & state.entered[*node];
      if (!here || !entering) continue;
      const auto send = [&](Stereo& to, int o) {
        const double target = state.sends[*node][size_t(o)];
        double lane[kPiece];
        const double* const level =
            here->sends[size_t(o)].Follow(target, state.block, lane, frames);
        if (!level) return Add(to, signals[o], target, frames);
        for (int i = 0; i < frames; ++i) to.left[i] += level[i] * signals[o].left[i];
        for (int i = 0; i < frames; ++i) to.right[i] += level[i] * signals[o].right[i];
      };
      Stereo signal;
      if (at && state.sum[*node]) {
        signal = {};
        ForEachOscillator(entering, [&](int o) { send(signal, o); });
        Process(here->shared, state, signal, frames);
        if (!moves) {
          const Levels shares = sharesAt(0, entering);
          ForEachOscillator(entering, [&](int o) { collect(o, signal, shares[o]); });
          continue;
        }
        Signals parts;
        for (int i = 0; i < frames; ++i) {
          const Levels now = sharesAt(i, entering);
          ForEachOscillator(entering, [&](int o) {
            parts[o].left[i] = now[o] * signal.left[i];
            parts[o].right[i] = now[o] * signal.right[i];
          });
        }
        ForEachOscillator(entering, [&](int o) { collect(o, parts[o], 1); });
      } else {
        ForEachOscillator(entering, [&](int o) {
          signal = {};
          send(signal, o);
          Process(here->own[o], state, signal, frames);
          collect(o, signal, 1);
        });
      }
    }
    ForEachOscillator(inStage, [&](int o) { signals[o] = wet[o]; });
    changed |= inStage;
  }
  return changed;
}

}  // namespace

ZARVINE_HOT void RunPedals(const FxRoutingState& state, FxPedals& pedals, double** outputs,
                           int length, int offset) {
  const auto& oscillators = state.oscillators;
  uint32_t enabled = 0;
  for (int o = 0; o < kOscillators; ++o) enabled |= uint32_t(oscillators[o].IsHeard()) << o;

  for (int at = offset, frames; at < offset + length; at += frames) {
    frames = std::min(kPiece, offset + length - at);
    Signals signals;
    ForEachOscillator(enabled, [&](int o) {
      const FxOscillator& in = oscillators[o];
      Stereo& signal = signals[o];
      if (in.left && in.right) {
        std::copy_n(in.left + at, frames, signal.left);
        std::copy_n(in.right + at, frames, signal.right);
      } else {
        signal = {};
      }
    });
    const uint32_t changed = Walk(state, pedals, enabled, at, signals, frames);

    const auto add = [&](int channel, const double* signal, double gain) {
      double* out = channel < state.outputChannels ? outputs[channel] : nullptr;
      if (!out || gain == 0) return;
      for (int i = 0; i < frames; ++i) out[at + i] += gain * signal[i];
    };
    ForEachOscillator(changed, [&](int o) {
      Stereo& signal = signals[o];
      const double level = oscillators[o].level;
      add(4 + 2 * o, signal.left, level);
      add(5 + 2 * o, signal.right, level);
      if (oscillators[o].heard) {
        Scale(signal.left, oscillators[o].heard + at, frames);
        Scale(signal.right, oscillators[o].heard + at, frames);
      }
      add(0, signal.left, level);
      add(1, signal.right, level);
    });
  }
}

void RunOwnPedals(const FxRoutingState& state, FxPedals& pedals, int oscillator,
                  const double* inLeft, const double* inRight, double* outLeft, double* outRight,
                  int frames) {
  for (int at = 0; at < frames; at += kPiece) {
    const int count = std::min(kPiece, frames - at);
    Signals signals;
    Stereo& signal = signals[oscillator];
    std::copy_n(inLeft + at, count, signal.left);
    std::copy_n(inRight + at, count, signal.right);
    if (!Walk(state, pedals, 1u << oscillator, {}, signals, count)) signal = {};
    std::copy_n(signal.left, count, outLeft + at);
    std::copy_n(signal.right, count, outRight + at);
  }
}

}  // namespace zarvine
