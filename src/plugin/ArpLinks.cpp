// Oscillators that follow another one's arpeggiator.
#include "plugin/Zarvine.h"

namespace zarvine {

int Zarvine::ResolveArpLinkRoot(int oscillator) const { return oscillator; }
void Zarvine::SyncArpLinks() {}

void Zarvine::SetOscillatorArpOn(int oscillator, bool on) {
  engines[size_t(oscillator)].SetParam(kSlotArpOn, on);
}

}  // namespace zarvine
