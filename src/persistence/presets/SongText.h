#pragma once

#include <map>
#include <string>
#include <string_view>

#include "framework/os/ScriptFields.h"
#include "persistence/presets/PresetNames.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// The lines of a preset's text that belong to its arrangement; PresetText.h tells them.
class SongReader {
 public:
  SongReader(ProjectSnapshot& project, const PresetNames& names)
      : mProject(project), mNames(names) {}

  // False: no line of an arrangement begins with this word.
  bool ReadLine(std::string_view command, iplug::ScriptFields& fields);

 private:
  using Fields = iplug::ScriptFields;

  void Item(Fields& fields);
  void Notes(Fields& fields);
  void Curve(Fields& fields);
  void AudioTrack(Fields& fields);
  void Clip(Fields& fields);
  void Mute(Fields& fields);
  void Region(Fields& fields);
  AudioTrackSlot& AudioTrackOf(Fields& fields);

  ProjectSnapshot& mProject;
  const PresetNames& mNames;
  SeqItem* mItem = nullptr;  // that the next notes go to
};

std::string WriteSongText(const ProjectSnapshot& project, const PresetNames& names);

}  // namespace zarvine
