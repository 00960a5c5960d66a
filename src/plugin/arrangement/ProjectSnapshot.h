#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "framework/core/ByteChunk.h"
#include "plugin/arrangement/AutomationLane.h"

namespace zarvine {

// The arrangement as it is edited, kept for undo and saved: plain data, copied whole. Positions and
// lengths are beats, that is quarter notes.

struct SeqNote {
  float start = 0;  // from the start of its item
  float length = 1;
  int32_t pitch = 60;  // MIDI key
  int32_t velocity = 100;
  int32_t sourcePitch = -1;  // the key that was played for it, when a chord made this note; -1 none
  bool sounding = false;     // for the editor; never saved or compared
};

// A stretch of notes on an oscillator's track, or a clip on an audio track.
struct SeqItem {
  float start = 0;
  float length = 1;
  bool sounding = false;  // for the editor; never saved or compared

  std::vector<SeqNote> notes;  // may end after the item, which cuts them when they play
  int32_t linkId = 0;          // items with the same one share their notes; 0 none
  bool unlinked = false;       // never linked to items that are like it

  std::string filePath;  // of a clip
  float offset = 0;      // where it starts inside the file, in beats of the project's tempo
  float rate = 1;        // how fast it plays
  bool resample = true;  // its pitch follows the rate
  bool reverse = false;

  // Rounded as starts are, so that the parts of a split item meet on the frame.
  float End() const { return start + length; }

  // ---- Clips
  double Speed() const { return rate > 0.001f ? rate : 1; }
  // Whether it plays on at this beat as the other one did, as it is the same, was split or got
  // another length.
  bool PlaysOn(const SeqItem& before, double beat) const;
  bool IsNextPartOf(const SeqItem& first) const;  // after a split
  void FollowTempo(double ratio);                 // new to old: it keeps its place in the music

  // One item with all notes of the given ones.
  static SeqItem MergeItems(const std::vector<SeqItem>& items);
  // Makes one note of all the chosen ones that share a pitch. `selected` gets the chosen notes'
  // new places.
  bool CanJoinNotes(const std::vector<int>& chosen) const;
  bool JoinNotes(const std::vector<int>& chosen, std::vector<int>* selected = nullptr);
};

struct SeqRegion {
  float start = 0, end = 4;
  std::string name;
};

// The track of an oscillator, or that of global automation.
struct TrackSlot {
  bool muted = false;
  bool soloed = false;  // the oscillator's parameter "Solo" says the same
  std::vector<SeqItem> items;
  std::vector<AutomationLane> lanes;
  bool lanesShown = false;
  int32_t selectedLane = 0;
  int32_t linkGroup = 0;        // of tracks that share notes; 0 none
  int32_t manualLinkGroup = 0;  // as the user set it; -1: to be derived from linkGroup
  int32_t unlinkMask = 0;       // bit k: shares no notes with the track of oscillator k
};

struct AudioTrackSlot {
  std::string name;
  bool muted = false;
  bool soloed = false;
  float gain = 1;  // 0..2
  std::vector<SeqItem> clips;
  std::vector<AutomationLane> lanes;  // volume and pan, each at most once
  bool lanesShown = false;
  int32_t selectedLane = 0;
};

constexpr int kTracks = 10;  // those of the oscillators, the global one, and one left empty
constexpr int kGlobalTrack = 8;
constexpr int kUnusedTrack = 9;  // where older projects kept the microphone's
constexpr double kSlowestTempo = 20, kFastestTempo = 360;  // BPM

struct ProjectSnapshot {
  float length = 16;
  float loopStart = 0, loopEnd = 0;  // both 0: no loop
  double tempo = 120;                // BPM
  int32_t timeSigNumerator = 4, timeSigDenominator = 4;
  std::array<TrackSlot, kTracks> tracks;
  std::vector<SeqRegion> regions;
  std::vector<AudioTrackSlot> audioTracks;  // at least the first, which records the microphone

  ProjectSnapshot();

  bool operator==(const ProjectSnapshot& other) const { return IsEqual(other, true); }
  // Leaves out what undo does not restore: tempo, time signature and which lanes are shown.
  bool HasSameContent(const ProjectSnapshot& other) const { return IsEqual(other, false); }
  // What an undo step installs: `target` with the tempo and the view that the user has now.
  static ProjectSnapshot MergeForUndo(const ProjectSnapshot& current,
                                      const ProjectSnapshot& target);

  // False for a tempo out of range. Clips keep their place in the music: they play faster or
  // slower.
  bool SetTempo(double bpm);

  // Brings everything within the limits that saved projects keep; what can't be kept goes. Whatever
  // editing has made, this makes it a project that WriteChunk and ReadChunk give back unchanged.
  void Sanitize();

  // Appends the project to a saved state.
  static void WriteChunk(iplug::ByteChunk& chunk, ProjectSnapshot project);
  // Returns the position after the project, or `position` itself where none begins. -1: damaged.
  // `project` is complete, or else the default one.
  static int ReadChunk(const iplug::ByteChunk& chunk, int position, ProjectSnapshot& project);

 private:
  bool IsEqual(const ProjectSnapshot& other, bool withViewAndTiming) const;
};

}  // namespace zarvine
