#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "dsp/Slots.h"
#include "media/SampleFolders.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The samples in the menu of an oscillator's wave: those of the user's folders, each with what can
// be done with it.
class SampleMenu {
 public:
  // What an entry does. Its tag holds this and a number: the file's place in the menu, or the wave.
  // The tag of a wave is its number alone, by which menus know its picture.
  enum Command { kLoad, kExport, kDelete, kDeleteAll, kImport, kExportAll, kCommands, kWave };
  static int Tag(Command command, int number = 0) {
    return command == kWave ? number : kWaves + number * kCommands + command;
  }
  static std::pair<Command, int> Parse(int tag) {
    if (tag < kWaves) return {kWave, tag};
    return {Command((tag - kWaves) % kCommands), (tag - kWaves) / kCommands};
  }

  // `playing`: the path that is checked, "" none.
  void AddTo(IPopupMenu& menu, const SampleFolders& folders, const std::string& renders,
             const std::string& playing);

  const std::string& PathOf(int number) const { return mPaths[size_t(number)]; }

  // The samples in a folder itself, by name. Videos count: their sound is played.
  static std::vector<std::string> ListSamples(const std::string& folder);

 private:
  static constexpr int kWaves = kWaveSample + 1;

  IPopupMenu::Item& AddFile(IPopupMenu& menu, const std::string& path, bool canBeChanged);
  void AddFolder(IPopupMenu& menu, const std::string& name, const std::vector<std::string>& files);

  // Samples are many, and few were made from something: most need no search for it.
  bool MayHaveSource(const std::string& path);
  const std::vector<std::string>& SourcesIn(const std::string& folder);

  std::vector<std::string> mPaths;
  std::map<std::string, std::vector<std::string>> mSources;  // names of videos and pictures
  SampleFolders mFolders;
  std::string mPlaying;
};

}  // namespace zarvine
