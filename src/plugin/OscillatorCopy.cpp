// Copies sections between oscillator blocks.
#include "plugin/Zarvine.h"

namespace zarvine {

void Zarvine::CopyOscillatorParams(int /*from*/, int /*to*/) {}
void Zarvine::CopyLfo(int /*from*/, int /*lfo*/, int /*to*/, int /*toLfo*/) {}
void Zarvine::CopyArpSettings(int /*from*/, int /*to*/) {}
void Zarvine::CopyNoteMask(int /*from*/, int /*to*/) {}
void Zarvine::CopyNoteTunings(int /*from*/, int /*to*/) {}
void Zarvine::CopyCustomShape(int /*from*/, int /*fromLfo*/, int /*to*/, int /*toLfo*/) {}
void Zarvine::CopyWholeOscillator(int /*from*/, int /*to*/) {}

}  // namespace zarvine
