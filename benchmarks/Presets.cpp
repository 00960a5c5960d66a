// How loud each factory preset is and what it costs, in one phrase for all:
//   build/benchmarks/Presets                          all of them
//   build/benchmarks/Presets -o /tmp/heard FILE...    these presets or their texts, with a WAV and
//   a
//                                                     spectrogram each
//                                                     (tests/support/PresetPhrase.h)
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iostream>
#include <string>
#include <vector>

#include "SteadyTime.h"
#include "framework/os/Folders.h"
#include "framework/os/ScriptFields.h"
#include "support/PresetPhrase.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace fs = std::filesystem;

namespace {

// Sorted because a directory is walked in no particular order, and the lines of two runs should be
// comparable.
std::vector<std::string> FactoryPresets(const std::string& content) {
  std::vector<std::string> files;
  for (const auto& entry : fs::recursive_directory_iterator(content + "/Factory Presets")) {
    if (entry.is_regular_file()) files.push_back(entry.path());
  }
  std::sort(files.begin(), files.end());
  return files;
}

// Into an instrument that has played others before.
double LoadTime(const std::string& file) {
  // Both are made on the first call and kept, outside the measured part, so building the
  // instrument never counts as loading.
  static TestHost host;
  static auto& synth = host.Make<zarvine::Zarvine>();
  return SteadyTime().Measure([&] { LoadPreset(file, synth); });
}

// Prints one line of the table, and with a folder for output also writes the sound and its
// picture.
void Listen(const std::string& file, const std::string& out) {
  const PresetPhrase phrase = PlayPresetPhrase(file);
  const SoundFigures heard = MeasurePhrase(phrase);
  const fs::path path(file);
  // The preset's folder goes into the file names as well, which keeps presets of the same name in
  // different folders apart.
  const std::string folder = path.parent_path().filename(), name = path.stem();
  // The widths must match those of the heading in main. The cost is a fraction shown in percent,
  // the load time seconds shown in milliseconds.
  std::printf("%-8s %-22s %8.1f %7.1f %9.0f %7.0f %6.0f %6.1f %% %6.1f ms\n", folder.c_str(),
              name.c_str(), heard.loudness, heard.peak, heard.constant, heard.click, heard.rest,
              100 * phrase.cost, 1000 * LoadTime(file));
  // Shows each preset as soon as it is done, even when the output goes to a pipe.
  std::fflush(stdout);
  if (out.empty()) return;
  const std::string start = out + "/" + folder + " " + name;
  phrase.sound.SaveWav(start + ".wav");
  DrawSpectrogram(phrase.sound, start + ".png");
}

// Plays the phrase nine times: once untouched, then with each of four macros turned fully down and
// up. Peak and rest are printed as they are, the other figures as differences from the untouched
// phrase.
void TurnMacros(const std::string& file) {
  const Sound still = PlayPresetPhrase(file).sound;
  const SoundCharacter before = DescribePhrase(still);
  std::printf("%s\n", file.c_str());
  for (int macro = 0; macro < 4; ++macro) {
    for (double turned : {-1.0, 1.0}) {
      const PresetPhrase phrase = PlayPresetPhrase(file, macro, turned);
      const SoundFigures heard = MeasurePhrase(phrase);
      const SoundCharacter after = DescribePhrase(phrase.sound);
      std::printf(
          "  macro %d at %2.0f: loudness %+5.1f, peak %5.1f, rest %4.0f; %+5.2f octaves, %+5.2f s, "
          "width %+5.1f dB\n",
          macro + 1, turned, heard.loudness - Loudness(still), heard.peak, heard.rest,
          after.brightness - before.brightness, after.length - before.length,
          after.width - before.width);
    }
  }
}

}  // namespace

int main(int argc, char** argv) {
  const UserFolder user;
  const std::string share = fs::path(iplug::ModuleFolder()).parent_path() / "share";
  // Set before the first host is made, so that content is looked for beside this build. A value
  // from outside is replaced. With /a/b as the module's folder it becomes /a/share.
  setenv("XDG_DATA_DIRS", share.c_str(), 1);
  std::vector<std::string> files(argv + 1, argv + argc);
  std::string out;
  // Needs at least one file after it, and must come before -o if both are given.
  const bool turnsMacros = files.size() > 1 && files[0] == "-m";
  if (turnsMacros) files.erase(files.begin());
  // With a folder but no files after it the list ends up empty, and all factory presets are played
  // into that folder.
  if (files.size() > 1 && files[0] == "-o") {
    out = files[1];
    files.erase(files.begin(), files.begin() + 2);
    fs::create_directories(out);
  }
  if (files.empty()) files = FactoryPresets(share + "/Quendry/Zarvine/Factory Content");
  if (!turnsMacros)
    std::printf("%-31s %8s %7s %9s %7s %6s %8s %9s\n", "", "loudness", "peak", "constant", "click",
                "rest", "cost", "load");
  for (const std::string& file : files) {
    // The first preset that fails ends the run with 1; the lines printed before it stay.
    try {
      turnsMacros ? TurnMacros(file) : Listen(file, out);
    } catch (const iplug::ScriptError& error) {
      iplug::ReportScriptError(file.c_str(), error);
      return 1;
    } catch (const std::exception& error) {
      std::cerr << error.what() << "\n";
      return 1;
    }
  }
}
