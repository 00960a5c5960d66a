#pragma once

#include <cstdint>
#include <string>

#include "plugin/RecordedMidi.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

class Zarvine;

// What the arrangement's editor asks of the instrument again and again, with what that needs of
// locks and limits. UI thread.
class SeqPlugin {
 public:
  explicit SeqPlugin(Zarvine& plugin) : mPlugin(plugin) {}

  // As it plays; returns its revision. Global automation always has a lane to draw into, which
  // moves nothing while it is empty.
  uint64_t CopyProject(ProjectSnapshot& project) const;
  double Tempo() const;       // BPM
  float SwingAmount() const;  // 0..1

  // ---- Oscillators, 0..7
  bool SharesArpeggiator(int a, int b) const;                       // one follows the other's
  bool IsArmed(int track) const;                                    // also kGlobalTrack
  void PlayPreview(int oscillator, int pitch, int velocity) const;  // velocity 0 ends it

  // ---- Parameters
  std::string ParamName(int param) const;  // "" none
  float ParamPosition(int param) const;    // 0..1

 private:
  Zarvine& mPlugin;
};

}  // namespace zarvine
