#include <cstdio>
#include <exception>

#include "framework/os/Folders.h"
#include "framework/shell/IPlugAPP.h"
#include "plugin/Zarvine.h"

int main() {
  constexpr const char* kName = "Zarvine";
  try {
    iplug::ProgramParts parts;
    parts.title = kName;
    parts.dataFolder = iplug::UserDataFolder() + "/" + kName;
    parts.makePlugin = [](const iplug::InstanceInfo& instance) {
      return std::make_unique<zarvine::Zarvine>(instance);
    };
    parts.makeAudio = iplug::MakeRtAudioBackend;
    parts.midi = iplug::MakeRtMidiBackend(kName);
    return iplug::IPlugAPP(std::move(parts)).Run();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s could not start: %s\n", kName, error.what());
    return 1;
  }
}
