#pragma once

#include <array>
#include <cstdint>

#include "dsp/Slots.h"

namespace iplug::igraphics {
class IControl;
}

namespace zarvine {

// What a display shows in place of its usual picture while one of its knobs is turned.
struct EnvelopePreview {
  enum Kind { kNone, kAmplitude, kFilterEnvelope, kFilter };  // that of an LFO is kAmplitude

  int kind = kNone;
  int param = -1;        // that was changed
  bool held = false;     // its gesture goes on
  int64_t deadline = 0;  // iplug::Now; it ends then, unless it is held
};

// The previews of all oscillators and their LFOs. UI thread.
class EnvelopePreviews {
 public:
  // Parameters of other kinds end the preview of their display, or have none.
  void BeginGesture(int param);
  void EndGesture(int param);
  void Show(int param);  // for a while

  void EndOld(bool gestureOpen);  // with every tick

  // Whether an oscillator's display, or that of one of its LFOs, shows one.
  bool IsShown(int oscillator, int lfo = -1) const;
  iplug::igraphics::IControl* DisplayOf(int oscillator, int lfo = -1) const;
  void End(int oscillator, int lfo = -1);

  std::array<EnvelopePreview, kOscillators> oscillators;
  std::array<std::array<EnvelopePreview, kLfos>, kOscillators> lfos;

  // Set by the layout, null while there is no editor.
  std::array<iplug::igraphics::IControl*, kOscillators> oscillatorDisplays{};
  std::array<std::array<iplug::igraphics::IControl*, kLfos>, kOscillators> lfoDisplays{};

 private:
  struct Place {
    EnvelopePreview* preview = nullptr;  // null: the parameter belongs to no display
    iplug::igraphics::IControl* display = nullptr;
    int kind = EnvelopePreview::kNone;  // kNone: changes of the parameter end a preview
  };
  Place Find(int param);
  void Start(const Place& place, int param);
  static void End(EnvelopePreview& preview, iplug::igraphics::IControl* display);
};

}  // namespace zarvine
