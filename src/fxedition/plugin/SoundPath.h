#pragma once

#include <array>
#include <atomic>

#include "dsp/FrameMath.h"
#include "engine/MidiEventQueue.h"
#include "engine/VoiceControls.h"
#include "engine/fx/FxTail.h"
#include "fxedition/engine/PedalRack.h"
#include "fxedition/plugin/PedalControls.h"
#include "fxedition/plugin/ZarvineFX.h"

namespace fxedition {

// The way of the sound, piece by piece: the host's input and the blocks, the pedals, the master
// volume. Audio thread.
class SoundPath {
 public:
  explicit SoundPath(ZarvineFX& plugin);

  void Reset(double sampleRate);  // no block runs
  void QueueMidi(const iplug::IMidiMsg& message) { mMidi.Add(message); }
  // Channels that are missing are null.
  struct Channels {
    const double* in[2];
    double* out[2];
  };
  void Render(const Channels& channels, int frames);
  // Any thread, around the change of the parameters. `then` gives their plain values.
  void BeginPreset(const PedalRack::ReadParam& then);
  void EndPreset() { mControls.EndPreset(); }
  void FadeOutNotes() { mFadingOut = (1 << kBlocks) - 1; }  // any thread

  PedalRack pedals;  // its order and ForgetSound are for any thread
  std::array<ZarvineFX::StereoLevel, kBlocks> blockMeters;

 private:
  void FollowSong();
  void FollowLinks();
  void SendMidi();
  void ReadInput(const Channels& channels, int at, int frames);
  void RunLfosAndMacros(int frames);
  void AddBlocks(int frames);
  void AddBlock(int block, double heard, int frames);
  void RunPedals(int frames);
  void ApplyVolume(int frames);

  ZarvineFX& mPlugin;
  GlobalLinks& mLinks;
  double mSampleRate = 44100;
  SongTime mTime;
  zarvine::MidiEventQueue mMidi;
  Piece mMasterBus[2] = {};
  std::array<zarvine::SmoothedControl, kBlocks> mHeard;  // 0: off, or another one is soloed
  bool mBlocksSound = false;
  std::atomic<unsigned> mFadingOut{0};  // blocks that are to fall silent, a bit each
  PedalControls mControls;
  PedalControls::Sources mSources;
  std::array<zarvine::LinearRamp, kMacros> mMacros;
  Piece mMacroLanes[kMacros] = {};
  unsigned mLfosUsed[kBlocks] = {};  // by macros and globals, a bit each
  zarvine::FxTail mTail;
  int mSilentFrames = 0;  // since a sound entered or left the pedals
  zarvine::SmoothedControl mVolume;
  Piece mVolumeLane;
};

}  // namespace fxedition
