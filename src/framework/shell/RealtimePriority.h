#pragma once

#include <sys/types.h>

namespace iplug {

// Threads that play go before those of other programs: we see to it where the user may do that, or
// else the desktop's RealtimeKit does. One that works for too long without a pause, because a patch
// is too heavy, gives its priority back; the program would be ended otherwise. These may take a
// moment: not for an audio thread.

// False: the thread stays as it is.
bool RaisePriority(pid_t thread);
// Whether threads will get it.
bool CanRaisePriority();
// Each second or so: who has given it back tries again after a while.
void RenewPriorities();

}  // namespace iplug
