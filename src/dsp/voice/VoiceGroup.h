#pragma once

#include <optional>
#include <span>

#include "dsp/FilterGroup.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

class Voice;

// Plays all busy voices of one oscillator for a stretch between two events. Each sounds as it would
// alone (arguments as in Voice::ProcessSamplesAccumulating), but filters run several times faster
// side by side.
void RenderVoices(std::span<Voice> voices, double** inputs, double** outputs, int first,
                  int frames);

// Up to eight voices of one oscillator, stage by stage.
class VoiceGroup {
 public:
  VoiceGroup(double** inputs, double** outputs, int first, int frames)
      : mInputs(inputs), mOutputs(outputs), mFirst(first), mFrames(frames) {}

  // The voice plays now or with the next Finish.
  void Add(Voice& voice);
  void Finish();

 private:
  struct Member {
    Voice* voice;
    std::optional<VoiceSpan> span;
    VoiceFrames frames;
  };
  void Filter(int frames);
  void FilterPass(int pair, int type, int style, int frames);

  double** const mInputs;
  double** const mOutputs;
  const int mFirst, mFrames;
  int mCount = 0;
  Member mMembers[kFilterGroupVoices];
};

}  // namespace zarvine
