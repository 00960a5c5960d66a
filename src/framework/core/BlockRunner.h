#pragma once

#include <algorithm>
#include <limits>
#include <vector>

#include "framework/core/PluginBase.h"

namespace iplug {

// A host's block on its way through the plug-in, cut into parts: where automation or a controller
// moves, and where it gets long. So what the plug-in moves once a block sounds the same in every
// host, whatever it announced. Floats become doubles on the way, and back. Audio thread.
class BlockRunner {
 public:
  static constexpr int kFinest = 64;    // frames; moves are followed no closer
  static constexpr int kLongest = 256;  // what the plug-in is told, and gets

  explicit BlockRunner(PluginBase& plugin)
      : mPlugin(plugin),
        mIn(plugin.Config().ChannelCount(true)),
        mOut(plugin.Config().ChannelCount(false)) {
    mMidi.reserve(kRoom);
    mMoves.reserve(kRoom);
  }

  void Reset(double sampleRate) {
    mPlugin.HostReset(sampleRate, kLongest, int(mIn.channels.size()), int(mOut.channels.size()));
    mGroupEnd = 0;
  }

  // What the coming block brings. Where there is more than anybody plays, messages are lost, and
  // parameters move at once.
  void Add(const IMidiMsg& message) {
    if (mMidi.size() < kRoom) Insert(mMidi, message);
  }
  void AddMove(int offset, int param, double normalised) {
    if (mMoves.size() == kRoom) return mPlugin.HostSetParameter(param, normalised);
    Insert(mMoves, {offset, param, normalised});
  }
  // A place on the way to where a move ends. Left out where all parameters move at once, so that
  // there is room for all ends: what came after would be undone by what waits.
  void AddStep(int offset, int param, double normalised) {
    if (mMoves.size() < kRoom / 2) AddMove(offset, param, normalised);
  }

  // `inputOf` and `outputOf` give the host's samples of a channel, float or double; null is
  // silence, or an output that nobody hears. Both may give the same ones.
  template <typename InputOf, typename OutputOf>
  void Run(int frames, const HostTime* time, InputOf inputOf, OutputOf outputOf) {
    size_t move = 0, midi = 0;
    int start = 0;
    do {
      if (start >= mGroupEnd && NextMove(start, move, midi) == start) mGroupEnd = start + kFinest;
      for (; move < mMoves.size() && mMoves[move].offset < mGroupEnd; ++move) Apply(move);
      const int longest = std::min(frames, start + kLongest);
      const int end = std::min(longest, NextMove(std::max(start + 1, mGroupEnd), move, midi));
      const size_t first = midi;
      for (; midi < mMidi.size() && (mMidi[midi].offset < end || end == frames); ++midi) {
        mMidi[midi].offset -= start;
      }
      mIn.Connect([&](int channel, double* samples) {
        const auto* from = inputOf(channel);
        from ? std::copy(from + start, from + end, samples)
             : std::fill_n(samples, end - start, 0.0);
        return true;
      });
      mOut.Connect([&](int channel, double*) { return outputOf(channel) != nullptr; });
      RunPart(start, end, {mMidi.data() + first, midi - first}, time);
      for (int channel = 0; channel < int(mOut.channels.size()); ++channel) {
        const double* from = mOut.channels[size_t(channel)];
        if (from) std::copy_n(from, end - start, outputOf(channel) + start);
      }
      start = end;
    } while (start < frames);
    for (; move < mMoves.size(); ++move) Apply(move);
    mGroupEnd = std::max(0, mGroupEnd - frames);
    mMoves.clear();
    mMidi.clear();
  }

 private:
  static constexpr size_t kRoom = 8192;

  // The channels of one direction, for one part.
  struct Side {
    explicit Side(int count) : samples(size_t(count) * kLongest), channels(size_t(count)) {}

    template <typename Use>
    void Connect(Use use) {
      for (size_t c = 0; c < channels.size(); ++c) {
        double* room = &samples[c * kLongest];
        channels[c] = use(int(c), room) ? room : nullptr;
      }
    }
    std::vector<double> samples;
    std::vector<double*> channels;
  };
  struct Move {
    int offset, param;
    double value;
  };

  // By offset; what comes at the same one stays in the order of its arrival.
  template <typename Item>
  static void Insert(std::vector<Item>& items, const Item& item) {
    const auto earlier = [](const Item& a, const Item& b) { return a.offset < b.offset; };
    items.insert(std::upper_bound(items.begin(), items.end(), item, earlier), item);
  }

  void Apply(size_t move) { mPlugin.HostSetParameter(mMoves[move].param, mMoves[move].value); }

  // Where automation or a controller moves next, at frame `from` or later.
  int NextMove(int from, size_t move, size_t midi) const {
    const auto isController = [from](const IMidiMsg& message) {
      const int kind = message.Kind();
      return message.offset >= from && kind != IMidiMsg::kNoteOn && kind != IMidiMsg::kNoteOff;
    };
    const auto controller =
        std::find_if(mMidi.begin() + ptrdiff_t(midi), mMidi.end(), isController);
    const int next =
        controller != mMidi.end() ? controller->offset : std::numeric_limits<int>::max();
    return move < mMoves.size() ? std::min(next, std::max(from, mMoves[move].offset)) : next;
  }

  void RunPart(int start, int end, std::span<const IMidiMsg> midi, const HostTime* time) {
    HostTime now;
    if (time) {
      now = *time;
      if (now.beatPosition >= 0 && now.playing) {
        now.beatPosition += start / mPlugin.GetSampleRate() * now.tempo / 60;
      }
    }
    mPlugin.HostBlock(mIn.channels.data(), mOut.channels.data(), end - start, midi.data(),
                      int(midi.size()), time ? &now : nullptr);
  }

  PluginBase& mPlugin;
  Side mIn, mOut;
  std::vector<IMidiMsg> mMidi;
  std::vector<Move> mMoves;
  // Moves take effect together with the first one of up to kFinest frames: counted from there, not
  // from where a part begins, they are heard at the same frames in every buffer size.
  int mGroupEnd = 0;  // in the coming block
};

}  // namespace iplug
