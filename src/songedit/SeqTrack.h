#pragma once

#include <string>
#include <vector>

#include "framework/graphics/Types.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// A track as the editor works on it. The oscillators' are 0..7, then come the global automation,
// the microphone's track and those that the user added.
struct SeqTrack {
  // ---- From what it is; never saved
  std::string name, label;  // the two lines of its header
  iplug::igraphics::IColor colour;
  bool isSidechain = false;  // the microphone's
  bool isGlobal = false;
  bool isAudio = false;  // its items are clips
  bool sounding = false;

  // ---- As in the project
  bool muted = false, soloed = false;
  float gain = 1;  // 0..2, of audio tracks
  std::vector<SeqItem> items;
  bool lanesShown = false;
  int selectedLane = 0;
  std::vector<AutomationLane> lanes;
  int linkGroup = 0;        // of oscillators' tracks that share their notes; 0 none
  int manualLinkGroup = 0;  // as the user linked them; -1 to be derived from linkGroup
  int unlinkMask = 0;       // a bit for each oscillator's track that it never links to
};

constexpr int kMicTrack = 9;  // the first audio track

inline SeqTrack MakeAudioTrack(size_t index, const std::string& name) {  // index among them
  SeqTrack track;
  track.isAudio = true;
  track.isSidechain = index == 0;
  track.name = name.empty() ? "AUDIO " + std::to_string(index) : name;
  if (track.isSidechain) track.name = "MIC SC";
  track.label = track.isSidechain ? "SIDECHAIN" : "RAW AUDIO";
  track.colour = {255, 100, 185, 235};
  return track;
}

}  // namespace zarvine
