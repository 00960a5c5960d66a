// Hold, chords, one-key flip and the scale that keys snap to.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::SetHold(bool /*on*/) {}
void Zarvine::SetOneKeyFlip(bool /*on*/) {}
void Zarvine::StartChordRecording() {}
void Zarvine::StopChordRecording() {}
void Zarvine::ClearChord() {}
void Zarvine::SetChordPlayback(bool /*on*/) {}
void Zarvine::RestoreChord(const std::vector<int>& /*intervals*/, bool /*playback*/) {}
void Zarvine::RetriggerHeldNotes(int /*oscillator*/) {}
const char* Zarvine::ScaleName(int /*scale*/) { return "Off"; }
void Zarvine::SetScale(int /*root*/, int /*scale*/) {}

}  // namespace zarvine
