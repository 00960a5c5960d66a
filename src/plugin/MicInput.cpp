// The microphone, as the shell hands it on.
#include "plugin/Capture.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::PushMicInput(const float* left, const float* right, int frames) {
  if (capture.micEnabled) capture.mic.Push(left, right, frames, kMicBuffered);
}

void Zarvine::SetMicInputState(bool on) { capture.micState = on; }

bool Zarvine::WantsAudioInput() { return capture.micEnabled; }

}  // namespace zarvine
