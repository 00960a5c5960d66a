#pragma once

#include <cstdint>

namespace zarvine {

class Zarvine;

// A key that the editor lets the user hear while nothing plays.
class NotePreview {
 public:
  explicit NotePreview(Zarvine& plugin) : mPlugin(plugin) {}

  void Play(int trackMask, int pitch, int velocity);  // ends the last one; ends by itself
  void Release();
  void Tick();  // often

 private:
  void Send(int velocity) const;

  Zarvine& mPlugin;
  int mMask = 0;  // oscillators that it sounds on; 0: there is none
  int mPitch = 0;
  int64_t mEnd = 0;  // when it ends by itself
};

}  // namespace zarvine
