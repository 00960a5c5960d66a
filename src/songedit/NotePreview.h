#pragma once

#include <cstdint>

#include "songedit/SeqPlugin.h"

namespace zarvine {

// A key that the editor lets the user hear while nothing plays.
class NotePreview {
 public:
  explicit NotePreview(SeqPlugin plugin) : mPlugin(plugin) {}

  void Play(int trackMask, int pitch, int velocity);  // ends the last one; ends by itself
  void Release();
  void Tick();  // often

 private:
  void Send(int velocity) const;

  SeqPlugin mPlugin;
  int mMask = 0;  // oscillators that it sounds on; 0: there is none
  int mPitch = 0;
  int64_t mEnd = 0;  // when it ends by itself
};

}  // namespace zarvine
