#pragma once

#include <string>

namespace iplug {

// Tells on the terminal what a driver complains about. The same text is not repeated at once: each
// rate and format that a device refuses would bring it again. Any thread but an audio thread.
void PrintDeviceError(const std::string& message);

}  // namespace iplug
