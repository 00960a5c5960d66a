// Exchanges the arrangement that plays.
#include "plugin/Zarvine.h"

namespace zarvine {

uint64_t Zarvine::SubmitProject(ProjectSnapshot /*project*/, uint64_t /*expectedRevision*/) {
  return 0;
}
void Zarvine::SyncTrackSoloFromParam(int /*oscillator*/) {}
std::vector<std::pair<int, std::string>> Zarvine::ListAudioTracks() const { return {}; }
void Zarvine::SetTempo(double /*bpm*/) {}
void Zarvine::SetTimeSignature(int /*numerator*/, int /*denominator*/) {}
bool Zarvine::IsTrackSoloed(int /*track*/) const { return false; }
bool Zarvine::HasSidechainClips() const { return false; }

}  // namespace zarvine
