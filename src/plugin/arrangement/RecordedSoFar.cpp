#include "plugin/arrangement/RecordedSoFar.h"

#include <algorithm>

namespace zarvine {

void RecordedSoFar::AddTo(ProjectSnapshot& project) const {
  for (size_t o = 0; o < kOscillators && items; ++o) project.tracks[o].items = (*items)[o];
  if (!micClip) return;
  std::vector<SeqItem>& clips = project.audioTracks.front().clips;
  const bool isThere = std::any_of(clips.begin(), clips.end(), [this](const SeqItem& clip) {
    return clip.filePath == micClip->filePath;
  });
  if (!isThere) clips.push_back(*micClip);
}

}  // namespace zarvine
