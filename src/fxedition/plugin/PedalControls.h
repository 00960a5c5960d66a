#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <span>

#include "framework/core/IParam.h"
#include "fxedition/engine/PedalRack.h"

namespace fxedition {

class ZarvineFXDSP;

// What the pedals' knobs are set to right now: they follow their parameters and the player's wheels
// within 20 ms, and what is linked to them moves them from there. The master's cutoff and resonance
// turn those of the filter, as they do in voices. Audio thread.
class PedalControls {
 public:
  // All parameters of the plug-in.
  explicit PedalControls(std::span<const iplug::IParam> params);

  // Takes the parameters' present values at once.
  void Jump();
  // Any thread, before and after the parameters take another preset's values. Halfway from one to
  // the other a sound may be many times as loud as in either: the pedals fade out as they are and
  // come back with all settings at once.
  void BeginPreset() { mPreset = kComing; }
  void EndPreset();
  // After changes of the links.
  void FindLinked(const GlobalLinks& links);

  struct Sources {
    std::array<const double*, kMacros> macroLanes;  // -1..1
    std::array<const ZarvineFXDSP*, kBlocks> blocks;
  };
  // Gives the pedals their settings, as the sources stand at `frame` of the piece, unless the last
  // ones still hold. Returns for how many frames they do, at most `frames`: not for long while some
  // are on their way.
  int ApplyPedalModulation(const GlobalLinks& links, const Sources& sources, int frame, int frames,
                           double sampleRate, PedalRack& pedals);

  // The last value given, by the parameter's number.
  double Value(int param) const {
    return mControls[size_t(kMasters + param - kParamFirstPedal)].value;
  }

 private:
  struct Control {
    int index = 0;  // of the parameter
    const iplug::IParam* param = nullptr;
    bool glides = false;  // menus and switches don't; delays and reverbs find their way themselves
    bool linked = false;
    bool swings = false;  // an LFO moves it, maybe through a macro
    double smoothed = 0, value = 0;
  };
  void Move(Control& control, const GlobalLinks& links, const Sources& sources, int frame, int held,
            double smoothing);
  bool IsGliding(const Sources& sources) const;
  double Modulation(const GlobalLinks& links, const Sources& sources, int global, int frame) const;

  static constexpr int kMasters = 2;  // cutoff and resonance
  std::array<Control, kMasters + kPedalParams> mControls;
  std::array<double, kPerformanceSources> mPerformance{};
  std::array<double, kMacros> mMacros{};  // at the last settings
  bool mSourcesMove = false;
  enum Preset { kTaken, kComing, kThere };
  std::atomic<Preset> mPreset{kTaken};
  int mHeldFrames = 0;  // for which the last settings still hold
};

}  // namespace fxedition
