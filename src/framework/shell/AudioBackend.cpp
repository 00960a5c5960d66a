#include "framework/shell/AudioBackend.h"

#include <dlfcn.h>

#include <cstring>

namespace iplug {

// JACK 1 has no such function.
bool JackIsPipeWire() {
  const void* found = dlsym(RTLD_DEFAULT, "jack_get_version_string");
  const auto version = reinterpret_cast<const char* (*)()>(const_cast<void*>(found));
  return version && std::strstr(version(), "PipeWire");
}

std::vector<std::string> AudioDrivers() {
  if (JackIsPipeWire()) return {"PulseAudio", "JACK", "ALSA"};
  return {"JACK", "PulseAudio", "ALSA"};
}

std::unique_ptr<AudioBackend> MakeDeviceBackend(const std::string& driver) {
  if (driver == "JACK") return MakeJackBackend();
  if (driver == "PulseAudio") return MakePulseBackend();
  if (driver == "ALSA") return MakeAlsaBackend();
  return nullptr;
}

}  // namespace iplug
