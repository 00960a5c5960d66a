#pragma once

#include <atomic>
#include <cstdint>
#include <future>
#include <memory>
#include <string>
#include <vector>

#include "plugin/arrangement/OpenProject.h"
#include "songedit/ItemDrag.h"
#include "songedit/NotePreview.h"
#include "songedit/SeqClipboard.h"
#include "songedit/SeqModel.h"
#include "songedit/SeqRecorder.h"
#include "songedit/SeqTransport.h"
#include "songedit/TrackLinks.h"

namespace zarvine {

struct MidiFileData;

// What the arrangement's editor tells the window that shows it.
class SeqWindow {
 public:
  virtual ~SeqWindow() = default;
  virtual void ArrangementChanged() {}  // lay out and draw anew; may come several times an edit
  virtual void SoundingChanged() {}     // of an item or track
  virtual void FinishGesture() {}       // as if it were let go
  virtual void EndGesture() {}          // without that: what it drags is gone
  virtual bool IsMenuOpen() const { return false; }  // it lets its entries be tried
  virtual void ShowMessage(const std::string& /*text*/, const std::string& /*caption*/) {}
};

// Edits the arrangement, without a window: a working copy that goes to the instrument after each
// edit, as a step of the history. UI thread.
//
// Commands do all that belongs to them: they end a recording, keep linked copies alike, commit and
// tell the window. A gesture changes the model itself while it is dragged, and ends with Edited;
// all between BeginDrag and EndDrag is one step.
class ArrangementEditor : public SeqModel, public OpenProject {
 public:
  explicit ArrangementEditor(Zarvine& instrument);
  void ShowIn(SeqWindow& window) { mWindow = &window; }

  // ---- The project: Commit.cpp
  // Before an edit: ends what is recorded or heard. False: the working copy is another one now, and
  // what the edit was meant for may be gone.
  bool BeforeEdit();
  // Commits the working copy and tells the window. Notes that are being recorded stay out of it:
  // BeforeEdit sends them.
  void Edited();
  void TellWindow() { mWindow->ArrangementChanged(); }
  void ShowMessage(const std::string& text) { mWindow->ShowMessage(text, "Arrangement"); }
  void BeginDrag();
  void EndDrag();
  bool IsDragging() const { return dragEditOpen; }
  void CommitProject(bool recordUndo = true);
  // What is recorded is a step of its own, up to EndRecordedStep. While something is edited it
  // belongs to that step.
  void CommitRecorded(bool withNotes);
  void EndRecordedStep();
  // For states that are saved meanwhile. False: there is nothing.
  bool KeepRecordedSoFar(bool withNotes);
  // After a change elsewhere: takes over what it can, or else builds the working copy anew.
  void FollowProject();
  void TakeLoadedSong();  // of another sound, in the place of this one
  void ReloadFromProject(bool keepNoteEditor = false);
  double Tempo() const { return committedProject.tempo; }  // BPM, for which its clips are placed
  double HeardTempo() const;                               // BPM, perhaps a host's
  // As it plays; returns its revision. Global automation always has a lane to draw into, which
  // moves nothing while it is empty.
  uint64_t CopyProject(ProjectSnapshot& project) const;
  float MasterSwingAmount() const;  // 0..1
  void SetVisible(bool on);         // hidden, it ends what goes on in the window
  void Idle();                      // at every tick
  void UpdateSoundingFlags();

  // ---- Tracks and lanes: Tracks.cpp
  void SelectTrack(int track, bool toggle, bool add);  // with all that is linked to it
  int AddAudioTrack();                                 // returns its index; -1: there are too many
  void DeleteAudioTrack(int track);
  void ToggleMute(int track);
  void ToggleSolo(int track);
  void ToggleLanes(int track);
  void ToggleArm(int track);  // whether it records, with those that are linked to it
  void RefreshTrackHeaders();
  bool IsArmed(int track) const;
  bool IsOscOff(int track) const;  // what it plays isn't heard
  void SwitchOscOn(int track);
  void SetLengthBars(int bars);

  // ---- Automation lanes: Lanes.cpp
  bool AddAutomationLane(int track, bool withPoints = true);  // to the working copy only
  void DeleteAutomationLane(int track, int lane);
  void SetLaneTarget(int track, int lane, int target);
  std::vector<int> LaneTargets(int track) const;  // as a menu lists them
  std::string AutomationTargetName(int target) const;
  std::string LaneName(const AutomationLane& lane) const;  // that of a macro may have changed
  std::string FormatLaneValue(int target, float value) const;
  float ParamPosition(int param) const;  // 0..1
  // Without points a lane moves nothing: it lies where its target is.
  float LaneValueAt(int track, const AutomationLane& lane, float beat) const;
  void DeleteSelectedPoints(SeqRange visible);
  void NextCurveType();  // of the selected points

  // ---- Items and notes: ItemCommands.cpp, SplitAndJoin.cpp
  void PlaceMidiItem(int track, float beat);  // one beat long, also on linked tracks
  void FinishNoteEdit();  // after any change of the active item's notes: its copies follow
  void DeleteItem(int track, int item);
  void DeleteNote(int note);               // of the active item
  void DeleteSelection(SeqRange visible);  // points, notes or items
  bool CanJoin() const;
  void JoinSelection();
  void MirrorNotes();
  void MirrorItems();
  void SplitAtCursor();
  bool CanMoveToTrack(const ItemDrag& drag, int from, int to) const;
  void MoveDraggedItemsToTrack(const ItemDrag& drag, int from, int to);

  // ---- Clips: Clips.cpp
  // Reads the file on another thread; the clip is there when that is done.
  void PlaceAudioClip(int track, float beat, const std::string& path);
  void ImportSampleFile(int track, float beat, const std::string& path);  // copies it first
  void AddClip(int track, SeqItem clip);                                  // and selects it
  void CollectMicRecordings();

  // ---- Clear.cpp
  enum class ClearWhat { kSelectedOscillators, kAllOscillators, kMidiItems, kAudioItems };
  void Clear(ClearWhat what);  // oscillators go back to their defaults too

  // ---- The note editor: NoteEditor.cpp. The window scrolls to the notes itself.
  bool OpenNoteEditor(int track, int item);
  void CloseNoteEditor();
  void PreviewNote(int trackMask, int pitch, int velocity);  // and on linked tracks

  // ---- MIDI files: MidiFiles.cpp
  // `slots`: for each track of the file the oscillator's track that it replaces, -1 none.
  void ImportMidiTracks(const MidiFileData& file, const std::vector<int>& slots);
  std::vector<uint8_t> BuildMidiExport() const;  // empty: there are no notes

  // ---- What the instrument tells: InstrumentMoves.cpp
  void RecordParamAutomation(int param, double before) override;
  void EndParamAutomation(int param) override;
  void FollowConnections() override { links.FollowConnections(true); }
  void StopRecording() override;
  void LeaveWindow() override;
  void ShowRestoredProject() override;

  Zarvine& plugin;
  TrackLinks links{*this};
  SeqClipboard clipboard{*this};
  SeqTransport transport{*this};
  SeqRecorder recorder{*this};
  NotePreview preview{plugin};
  bool visible = false;  // SetVisible; the selected tracks take live notes only then

  // A command that changes more than once, as one step.
  class Group {
   public:
    explicit Group(ArrangementEditor& edit) : mEdit(edit) { ++mEdit.editGroupDepth; }
    ~Group();

   private:
    ArrangementEditor& mEdit;
  };

 private:
  struct Commit {
    bool isRecorded = false;  // by playing, not by hand
    bool withNotes = true;    // that are being recorded
    bool isStep = true;       // of the history
  };
  void Submit(const Commit& commit);
  void AddToHistory(const ProjectSnapshot& before, const ProjectSnapshot& after, bool isRecorded);
  ProjectSnapshot WithOwnSolos(ProjectSnapshot project) const;
  void CloseStep();  // unless more of it is to come
  bool AdoptExternalFlagChanges();
  void FollowTimeSignature();
  ProjectSnapshot MakeSnapshot() const;
  void TakeProject(const ProjectSnapshot& project);
  void TakeTimeSignature(const ProjectSnapshot& project);
  void KeepValidSelection();
  void LeaveNoteEditor();
  float PresentValue(int track, int target) const;
  int RecordingTrackOf(int param) const;  // -1: nothing is recorded of it now
  void SplitNotes();
  void SplitItems();

  struct NewClip {
    int track;
    float beat;
    std::string path;
    std::shared_ptr<std::atomic<bool>> isRead;
    std::future<void> reading;
  };
  void PlaceReadClips();

  SeqWindow* mWindow;
  std::vector<NewClip> mNewClips;  // whose files are being read
  uint64_t knownRevision = 0;
  uint64_t knownLoad = 0;            // of the sound that it belongs to
  ProjectSnapshot committedProject;  // what the instrument has
  int reloads = 0;                   // of the working copy
  bool dragEditOpen = false;
  int editGroupDepth = 0;
  bool mOpenStepIsRecorded = false;
  SeqZoom mArrangementZoom;  // while the note editor is open
  int mArrangementTracks = 1;
};

bool IsClipFileName(const std::string& path);  // a sound that can become a clip, by its extension

}  // namespace zarvine
