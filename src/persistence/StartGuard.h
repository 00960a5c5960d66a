#pragma once

#include <cstdint>
#include <string>

namespace zarvine {

// A sound that ends the program as soon as it is there would do so at every start. So a file tells
// of starts that neither ended by themselves nor lasted for some seconds: after two of them, the
// next one goes without that sound. UI thread.
class StartGuard {
 public:
  // Before the sound in this file is read. It may be gone then. Only the start's own sound counts.
  void Begin(const std::string& lastSound);
  // Each time that the window is served. The first times come when all that a start does is done.
  void Tick();
  void End();  // the program ends by itself

  std::string TakeNotice();  // for the user: where the sound is now; "" for none

 private:
  bool mIsStarting = false;
  int64_t mFirstTick = 0;  // ns
  std::string mLeftAside;
};

}  // namespace zarvine
