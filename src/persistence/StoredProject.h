#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// Runs of notes that stored projects share. Steps of the history differ by little, and whole copies
// of a large project would fill the memory.
class NoteRuns {
 public:
  using Run = std::shared_ptr<const std::vector<SeqNote>>;
  std::vector<Run> Store(const std::vector<SeqNote>& notes);

 private:
  Run Share(std::vector<SeqNote> notes);

  std::unordered_map<size_t, std::weak_ptr<const std::vector<SeqNote>>> mRuns;  // by content
};

// A project as the history keeps it.
class StoredProject {
 public:
  StoredProject() = default;
  StoredProject(const ProjectSnapshot& project, NoteRuns& runs);
  ProjectSnapshot Load() const;
  bool HasSameContent(const StoredProject& other) const;
  bool IsSoloed(size_t track) const { return mProject.tracks[track].soloed; }

 private:
  ProjectSnapshot mProject;                        // without notes
  std::vector<std::vector<NoteRuns::Run>> mNotes;  // of each item, track by track
};

}  // namespace zarvine
