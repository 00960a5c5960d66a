#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "plugin/RecordedMidi.h"
#include "songedit/RecordedMove.h"
#include "songedit/SeqModel.h"

namespace zarvine {

class ArrangementEditor;

// What is played live becomes notes and automation of the tracks that record. While nothing plays,
// keys are notes too: one after the other when step recording is on.
//
// All that comes within a tick is written first and sent to the instrument once. Recorded notes are
// sent when the loop begins again and when the recording ends, so that none is heard twice in the
// round in which it is played.
class SeqRecorder {
 public:
  explicit SeqRecorder(ArrangementEditor& edit);

  // ---- Commands
  void PressRecord();  // the REC button: starts, after a bar counted in if that is on, or stops
  void StartRecording();
  void StartPreCount();
  void StopRecording(bool withSong = false);  // or the count-in
  void EndTake();  // armed tracks go on with another one at the next tick
  void ToggleStepRecording();

  // ---- Around undo and redo: the cursor of step recording goes along with its steps
  struct StepNotes {
    int last = 0, next = 0;  // how many begin a step before the cursor, and at it
  };
  StepNotes CountStepNotes() const;
  void FollowRestoredSteps(const StepNotes& before);

  // ---- Tracks that record
  bool IsAnythingArmed() const;
  int ArmedTrackMask() const;   // with all that is linked to them
  void UpdateRecordingState();  // after tracks were armed: starts or stops
  void EndTrackRecording(int track);
  void SyncRecordArmToPlugin();  // after changes of the selected tracks
  // Around the choice of another track: keys that are held end only where that silences them.
  bool BeforeSelection();  // false: the arrangement was loaded again
  void FollowSelection();

  // ---- Around edits, play and stop
  void FinalizeRecording();  // keys that are held end here, and what was recorded is a step
  bool HasUnsentNotes() const { return recordingChanged; }
  void ClearPendingRecording();  // calls off a count-in
  void KeepSoFar();              // what isn't sent yet, for states that are saved now
  void Reset();                  // forgets everything: the working copy that it recorded to is gone

  // ---- Automation: RecordedAutomation.cpp
  void RecordParam(int track, int param, float before);  // `before` it moved, 0 to 1
  void EndMoves(int target);                             // the hand is gone; kNoTarget: all
  void SendAutomation();                                 // what was recorded since the last time

  void Tick();

  // An item without notes that was pressed, or the one that was just opened, with its copies: keys
  // fill them until something else is edited.
  std::vector<ItemRef> editedItems;

 private:
  struct HeldNote {
    int channel = 0, pitch = 0, velocity = 0, trackMask = 0;
    double playedBeat = 0;    // on the clock that runs on through loops
    float start = 0;          // in the arrangement, snapped
    SeqRange range;           // that plays around it
    double lastBeat = 0;      // on the clock: where the range ends
    float snapBeats = 0;      // 0 none
    float reach = 0;          // in the arrangement: it doesn't end before, as another key follows
    double nextBeat = -1;     // on the clock, when that was pressed
    bool isReplaced = false;  // at that moment

    float ShortestLength() const { return snapBeats > 0 ? snapBeats : 0.01f; }
  };
  // Keys that are let go together, on the clock.
  struct Chord {
    double beat = 0;                      // when the first of them was
    double pressedBeat = 0, endBeat = 0;  // of the one that was pressed last: its note's end
  };
  // Where the song is when a hand moves something.
  struct HandPlace {
    SeqRange range;  // that plays
    double position = 0, clock = 0;
  };
  // A hand on a knob or wheel, while its lane records.
  struct Hand {
    int track, target;
    SeqRange range;  // that plays
    double shift;    // from the clock that runs on through loops to the arrangement
    double clock;    // of its last word
    RecordedMove move;

    double PositionAt(double beat) const { return beat + shift; }
  };

  void SetRecordTracks(int playing, int recorded);
  void Begin();
  void EndAllTakes();
  void ChooseTracks();
  bool IsTransportRunning() const;
  void FollowCountIn();
  void FinishRecording();
  void SendNotes();

  // ---- RecordedNotes.cpp
  void DrainRecordedEvents();
  void TakeNote(const RecordedMidiEvent& event);
  bool GoOnWithNote(const RecordedMidiEvent& event);  // false: it's a new one
  void OpenNote(HeldNote note, SeqRange range, double position);
  void WriteNote(const HeldNote& note, float length);  // or gives it another length
  struct NotePlace {
    SeqItem* item = nullptr;
    SeqNote* note = nullptr;  // null: it isn't written yet
  };
  NotePlace FindNote(int track, const HeldNote& note) const;
  void FinishRecordedNote(HeldNote note, double endBeat);
  float EndWithChord(const HeldNote& note, double endBeat, float length);
  void KeepStrokesApart(int track, const HeldNote& note);
  void FinishNotesAtLoopEnd();
  void FinishAllNotes(double endBeat);
  void GrowToCursor();
  void FillRound();
  void RoundItems();
  SeqRange RangeAround(const RecordedMidiEvent& event) const;
  SeqRange PlaceInRange(SeqRange range, double& position) const;
  SeqItem& RecordingItemAt(int track, float beat);
  int NewRecordingItem(int track, float beat);
  float RoomFor(int track, int item) const;  // how long it can get

  // ---- RecordedAutomation.cpp
  void TakeWheel(const RecordedMidiEvent& event);
  void Record(int track, int target, float value, float before, HandPlace place);
  Hand* FindHand(int track, int target, double clock);
  Hand& BeginMove(int track, int target, float before, HandPlace place);
  AutomationLane& OpenLane(int track, int target);
  RecordedMove NewMove(const AutomationLane& lane, SeqRange range) const;
  double BeatsIn(double seconds) const;
  double EndOf(const Hand& hand) const;
  void Add(Hand& hand, float beat, float value);
  void Follow(Hand& hand, double clock);
  void FollowHands(bool jumped);
  void LetGo(Hand& hand, double clock);
  void Write(const Hand& hand);

  // ---- StepInput.cpp
  void TakeSteps();
  void FillEditedItems(const RecordedMidiEvent& key);
  void WriteStep(const std::vector<RecordedMidiEvent>& keys);
  void MoveOn();
  int CountNotesAt(float beat) const;
  float LastStep() const;
  ItemRef StepItem(int track, float beat);

  ArrangementEditor& mEdit;
  std::array<int, kGlobalTrack> recordingItem;  // of each track, -1 none
  std::vector<HeldNote> heldRecordNotes;
  std::vector<HeldNote> mCutNotes;  // by a take's end, until the next one has begun
  Chord mLetGo;
  bool recordingChanged = false;   // notes were recorded and not sent yet
  bool automationChanged = false;  // likewise
  std::vector<Hand> mHands;
  std::vector<RecordedMidiEvent> mStepKeys;  // that were pressed together, while nothing plays
  int mStepTicks = 0;                        // since the first of them
  bool mGoesOn = false;                      // armed tracks, after a take was ended
  float mLastCursor = 0;
  double mLastClock = 0;
  SeqRange mLastRange;  // that played then
  bool mWillJump = false;
  bool mKeeps = false;    // something, for states that are saved now
  int64_t mKeptTime = 0;  // ns
};

}  // namespace zarvine
