/*
 * Renders the host's block in pieces, each ending where the modulation is due anew, where the next
 * MIDI event waits or where the block ends. Within a piece the input overwrites the master bus,
 * LFOs and macros fill their lanes, the blocks add to the bus, pedals and volume work on it in
 * place, and the result is copied out. Lanes come before blocks and pedals because both read them
 * for the same frames. Preset changes and the fading of notes are asked for from other threads and
 * take effect in later pieces.
 */
#include "fxedition/plugin/SoundPath.h"

#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"
#include "engine/MidiControllers.h"
#include "engine/ParamIndex.h"
#include "engine/fx/PedalBreaks.h"
#include "fxedition/engine/ZarvineFXDSP.h"

namespace fxedition {

using iplug::IMidiMsg;

namespace {

// How fast the master volume and Solo follow their controls: a part of the way each frame.
constexpr double kGainFollow = 0.002;
// Halves a level in about 6,930 frames, 0.16 s at 44.1 kHz.
constexpr double kLevelDecay = 0.9999;  // of the meters, each frame
constexpr double kMacroSeconds = 0.02;
constexpr double kSilence = 1e-7;
constexpr double kFaded = 1e-8;      // of what leaves the pedals
constexpr double kRestSeconds = 10;  // without a sound; no echo takes that long to return

}  // namespace

// Engines and pedal sources keep the addresses of the macro lanes, which are members, so this
// object must stay where it is, and the engines must exist before it.
SoundPath::SoundPath(ZarvineFX& plugin)
    : mPlugin(plugin), mLinks(plugin.links), mControls(plugin.Params()) {
  for (size_t b = 0; b < kBlocks; ++b) mSources.blocks[b] = plugin.engines[b].get();
  for (size_t m = 0; m < kMacros; ++m) {
    mSources.macroLanes[m] = mMacroLanes[m].data();
    for (auto& engine : plugin.engines) engine->macroLanes[m] = mMacroLanes[m].data();
  }
}

// Macros and pedal controls jump to the present values, so nothing glides in from the time before
// the reset. The caller brings the engines' parameters up to date first.
void SoundPath::Reset(double sampleRate) {
  mSampleRate = sampleRate;
  for (auto& engine : mPlugin.engines) engine->Reset(sampleRate);
  pedals.Init(sampleRate);
  mControls.Jump();
  for (int m = 0; m < kMacros; ++m) mMacros[size_t(m)].JumpTo(mPlugin.ParamValue(kParamMacro + m));
  mVolume.Reset();
  mTail.Clear();
  mSilentFrames = 0;
  mTime.untilModulation = kPiece;
  mMidi.Prepare(mPlugin.GetBlockSize());
}

// Must run before the parameters change, as `now` still reads the old values from the plug-in. The
// first differing setting that isn't a mix is enough to make the pedals fade.
void SoundPath::BeginPreset(const PedalRack::ReadParam& then) {
  const auto now = [this](int param) { return mPlugin.ParamValue(param); };
  pedals.ForgetSound(now, then);
  for (int pedal = 0; pedal < kPedals; ++pedal) {
    // The table says where each pedal's parameters begin, so the next entry ends this one's range,
    // and there must be one entry more than there are pedals.
    const int* const first = &zarvine::kPedalTypeParams[pedal];
    for (int param = first[0]; param < first[1]; ++param) {
      const bool isMix = param == first[0] + zarvine::kPedalMix[pedal];  // these glide well
      if (!isMix && now(param) != then(param)) return mControls.BeginPreset();
    }
  }
}

void SoundPath::Render(const Channels& channels, int frames) {
  FollowSong();
  for (int at = 0, count; at < frames; at += count) {
    // The count to the next modulation runs on across host blocks, so the grid doesn't depend on
    // their length. With 100 frames to go, 32 until modulation and an event at offset 10, this
    // piece has 10 frames and 22 remain until modulation.
    count = std::min(frames - at, mTime.untilModulation);
    SendMidi();
    // SendMidi has removed what was due, so the event in front is at least one frame away and
    // count can't become 0, which would keep the loop from ending.
    if (!mMidi.IsEmpty()) count = std::min(count, mMidi.Front().offset);
    mMidi.EndBlock(count);
    ReadInput(channels, at, count);  // hosts may give one buffer for both
    RunLfosAndMacros(count);
    AddBlocks(count);
    RunPedals(count);
    ApplyVolume(count);
    for (int c = 0; c < 2; ++c) {
      if (channels.out[c]) std::copy_n(mMasterBus[c].data(), count, channels.out[c] + at);
    }
    // At 120 beats a minute and 48 kHz, 480 frames add 0.02 beats.
    mTime.beat += count * mTime.tempo / 60 / mSampleRate;
    mTime.untilModulation -= count;
    if (mTime.untilModulation == 0) mTime.untilModulation = kPiece;
  }
}

// While the host's song stands still, the beats go on.
void SoundPath::FollowSong() {
  const iplug::HostTime& host = mPlugin.Time();
  mTime.tempo = zarvine::UsableTempo(host.tempo);
  mTime.playing = host.playing;
  mPlugin.shownTempo = mTime.tempo;
  // Replaces the beat that Render has counted up itself, so that rounding errors don't add up
  // while the song plays.
  if (host.playing) mTime.beat = host.beatPosition;
}

void SoundPath::FollowLinks() {
  if (!mLinks.changed) return;
  // Cleared before the links are read: clearing it afterwards could lose a change made in between.
  mLinks.changed = false;
  mControls.FindLinked(mLinks);
  std::fill(std::begin(mLfosUsed), std::end(mLfosUsed), 0);
  const auto use = [&](int lfo, const auto& links) {
    for (const zarvine::OwnedLink& link : links) {
      // A negative owner means no link. If LFO 2 of block 5 moves something, entry 5 gets the bit
      // 1 << 2, which is 4.
      if (const int owner = link.Owner(); owner >= 0) mLfosUsed[owner] |= 1u << lfo;
    }
  };
  for (int l = 0; l < kLfos; ++l) {
    use(l, mLinks.lfoOwnedMacroLinks[l]);
    use(l, mLinks.lfoOwnedGlobalLinks[l]);
  }
}

// What is due at the start of a piece.
void SoundPath::SendMidi() {
  for (; !mMidi.IsEmpty() && mMidi.Front().offset <= 0; mMidi.RemoveFront()) {
    const IMidiMsg& message = mMidi.Front();
    for (auto& engine : mPlugin.engines) {
      // These hold for blocks that are off, too.
      if (message.Kind() == IMidiMsg::kPitchBend) {
        // data2 holds the upper seven bits. 64 and 0 give 0, 0 and 0 give -1, and 127 and 127 give
        // 8191 / 8192, just below 1.
        engine->performance[kPitchBend] = (message.data2 * 128 + message.data1 - 8192) / 8192.0;
      } else if (message.Kind() == IMidiMsg::kController && message.data1 == zarvine::kModWheel) {
        engine->performance[kModWheel] = message.data2 / zarvine::kMidiTop;
      }
      engine->ProcessMidiMsg(message);
    }
  }
}

// A single channel is heard on both sides.
void SoundPath::ReadInput(const Channels& channels, int at, int frames) {
  for (int c = 0; c < 2; ++c) {
    double* const master = mMasterBus[c].data();
    if (const double* in = channels.in[c]) {
      std::copy_n(in + at, frames, master);
      zarvine::CleanInput(master, frames);
    } else {
      // The bus still holds the last piece, and the blocks add to it, so a missing input has to be
      // written as zeros.
      std::fill_n(master, frames, 0.0);
    }
  }
}

// The links come first because BeginPiece needs the mask of used LFOs, and the engines come before
// the macros, which add the engines' LFO lanes.
void SoundPath::RunLfosAndMacros(int frames) {
  FollowLinks();
  for (size_t b = 0; b < kBlocks; ++b) {
    mPlugin.engines[b]->BeginPiece(mTime, frames, mLfosUsed[b]);
  }
  for (int m = 0; m < kMacros; ++m) {
    zarvine::LinearRamp& macro = mMacros[size_t(m)];
    double* const lane = mMacroLanes[m].data();
    macro.MoveTo(mPlugin.ParamValue(kParamMacro + m), 1e-4, kMacroSeconds * mSampleRate);
    macro.Render(lane, frames, nullptr);
    bool moved = false;
    for (int l = 0; l < kLfos; ++l) {
      const zarvine::OwnedLink& link = mLinks.lfoOwnedMacroLinks[l][m];
      const int owner = link.Owner();
      if (owner < 0) continue;
      const double depth = link.depth;
      const Piece& lfo = mPlugin.engines[size_t(owner)]->lfoLanes[l];
      for (size_t i = 0; i < size_t(frames); ++i) lane[i] += depth * lfo[i];
      moved = true;
    }
    // Limited after all links have added their part. With 0.8 + 0.5 - 0.5 the macro stays at 0.8;
    // a limit after each link would leave 0.5.
    for (int i = 0; moved && i < frames; ++i) lane[i] = std::clamp(lane[i], -1.0, 1.0);
  }
}

void SoundPath::AddBlocks(int frames) {
  const auto isOn = [&](int block, int slot) {
    return mPlugin.ParamValue(FxParamLayout::Block(block, slot)) >= 0.5;
  };
  bool anySolo = false;
  // Solo on a block that is off doesn't mute the others.
  for (int b = 0; b < kBlocks; ++b) anySolo |= isOn(b, kSlotSolo) && isOn(b, kSlotOscOn);
  mBlocksSound = false;
  bool madeVoice = false;  // one in each piece: they take their time
  for (int b = 0; b < kBlocks; ++b) {
    ZarvineFXDSP& engine = *mPlugin.engines[size_t(b)];
    const bool on = isOn(b, kSlotOscOn) && !(mFadingOut >> b & 1);
    // A block muted by another one's solo is still on: its engine keeps running at gain 0, and its
    // notes are heard again when the solo ends.
    const double heard = on && (!anySolo || isOn(b, kSlotSolo));
    if (!engine.IsActive()) {
      // An inactive engine has nothing left to fade, so its request ends here and the block may
      // sound again. Its gain jumps to the target, so the next note doesn't fade in.
      if (mFadingOut) mFadingOut &= ~(1u << b);
      mHeard[size_t(b)].value = heard;
      blockMeters[size_t(b)].left = blockMeters[size_t(b)].right = 0;
      if (on && !madeVoice) madeVoice = engine.allocator.MakeVoiceAhead();
    } else if (!on && mHeard[size_t(b)].value == 0) {
      engine.CutNotes();  // it has faded out
    } else {
      mBlocksSound = true;
      AddBlock(b, heard, frames);
    }
  }
}

void SoundPath::AddBlock(int block, double heard, int frames) {
  Piece sound[2], gain;
  double* outputs[2] = {sound[0].data(), sound[1].data()};
  mPlugin.engines[size_t(block)]->ProcessBlock(outputs);
  mHeard[size_t(block)].Follow(heard, kGainFollow, gain.data(), frames);
  ZarvineFX::StereoLevel& level = blockMeters[size_t(block)];
  // Raised to the piece's length, so meters fall equally fast however the block is cut. After 64
  // frames 0.8 has become about 0.795, unless a higher peak comes.
  const double decay = std::pow(kLevelDecay, frames);
  for (int c = 0; c < 2; ++c) {
    zarvine::Scale(outputs[c], gain.data(), frames);
    zarvine::Add(mMasterBus[c].data(), outputs[c], frames);
    iplug::Relaxed<float>& shown = c ? level.right : level.left;
    shown = std::max(float(zarvine::PeakOf(outputs[c], frames, 0)), float(shown * decay));
  }
}

// The pedals rest once nothing has entered them for as long as they can ring, or been heard of them
// for long.
void SoundPath::RunPedals(int frames) {
  double* const sides[2] = {mMasterBus[0].data(), mMasterBus[1].data()};
  int start = 0;  // they begin with the sound
  if (pedals.IsResting()) {
    // Frames before the first audible one stay on the bus as they are, and processing starts at
    // that one.
    while (start < frames && std::abs(sides[0][start]) + std::abs(sides[1][start]) < kSilence) {
      ++start;
    }
    if (start == frames) return pedals.Rest();
    // On waking, the controls take their values at once instead of gliding from where they stood
    // when the pedals went to rest.
    mControls.Jump();
  }
  zarvine::FxTailEstimate estimate;
  for (int pedal = 0; pedal < kPedals; ++pedal) {
    if (!pedals.IsInUse(pedal)) continue;
    estimate.Add(pedal, mTime.tempo, [this](int param) { return mControls.Value(param); });
  }
  mTail.Follow(sides[0], sides[1], frames, mBlocksSound ? frames : 0, mSampleRate, estimate);
  if (mTail.IsOver()) return pedals.Rest();
  const auto isSilent = [&] {
    return zarvine::PeakOf(sides[0], frames, zarvine::PeakOf(sides[1], frames, 0)) < kFaded;
  };
  // Measured before the loop because the pedals overwrite the bus; the same test afterwards tells
  // what leaves them.
  const bool entersNothing = !mBlocksSound && isSilent();

  for (int at = start; at < frames;) {
    const int count =
        mControls.ApplyPedalModulation(mLinks, mSources, at, frames - at, mSampleRate, pedals);
    pedals.Process(sides[0] + at, sides[1] + at, count, mTime);
    at += count;
  }
  mSilentFrames = entersNothing && isSilent() ? mSilentFrames + frames : 0;
  if (mSilentFrames > kRestSeconds * mSampleRate) mTail.Clear();
  const double gain = mTail.GainAt(0);
  if (gain == 1) return;
  for (Piece& side : mMasterBus) {
    for (int i = 0; i < frames; ++i) side[size_t(i)] *= gain;
  }
}

void SoundPath::ApplyVolume(int frames) {
  mVolume.Follow(mPlugin.ParamValue(kParamMasterVolume), kGainFollow, mVolumeLane.data(), frames);
  for (Piece& side : mMasterBus) {
    // Volume comes before the limiter, so that turning it up can't lift the output past the limit
    // again.
    zarvine::Scale(side.data(), mVolumeLane.data(), frames);
    zarvine::LimitOutput(side.data(), frames);
  }
}

}  // namespace fxedition
