// Empties parts of the arrangement at once.
#include <algorithm>

#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

void EmptyTrack(SeqTrack& track) {
  track.items.clear();
  track.lanes.clear();
  track.lanesShown = track.muted = track.soloed = false;
  track.selectedLane = track.linkGroup = track.manualLinkGroup = track.unlinkMask = 0;
  track.gain = 1;
}

}  // namespace

void ArrangementEditor::Clear(ClearWhat what) {
  FollowProject();
  int oscillators = what == ClearWhat::kAllOscillators ? 0xff : 0;
  if (what == ClearWhat::kSelectedOscillators) {
    oscillators = selectedTrackMask & 0xff;
    for (const ItemRef& item : ItemsToEdit()) {
      if (IsOscTrack(item.track)) oscillators |= 1 << item.track;
    }
    if (oscillators == 0) return;
  }
  recorder.EndTake();
  stepRecording = false;
  CloseNoteEditor();
  ClearPointState();
  selectedItems.clear();
  activeItem = -1;

  plugin.history.BeginPress();  // all of it is one step of the history
  switch (what) {
    case ClearWhat::kSelectedOscillators:
    case ClearWhat::kAllOscillators:
      for (size_t t = 0; t < kGlobalTrack; ++t) {
        if (!(oscillators >> t & 1)) continue;
        for (const SeqItem& item : tracks[t].items) links.KeepCopiesApart(item);
        EmptyTrack(tracks[t]);
      }
      links.ClearOrphanItemLinks();
      Edited();
      plugin.RecordCompoundEdit([&] { plugin.ResetOscillatorsToDefaults(oscillators); });
      break;
    case ClearWhat::kMidiItems:
      for (SeqTrack& track : tracks) {
        if (!track.isAudio) track.items.clear();
      }
      Edited();
      break;
    case ClearWhat::kAudioItems:
      plugin.SetMicTrackArmed(false);
      tracks.resize(kMicTrack + 1);
      EmptyTrack(tracks[kMicTrack]);
      if (activeTrack > kGlobalTrack) activeTrack = -1;
      Edited();
      break;
  }
  plugin.history.EndPress();
  recorder.SyncRecordArmToPlugin();
}

}  // namespace zarvine
