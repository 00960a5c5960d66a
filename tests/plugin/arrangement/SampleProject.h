/*
 * Builds the one project that the arrangement's tests share, with values that mostly differ from
 * the defaults, so that a field lost on the way shows. The tests rely on its exact numbers and
 * counts, so a change here has to be followed there.
 */
#pragma once

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// Something of everything that a project can hold.
inline ProjectSnapshot SampleProject() {
  ProjectSnapshot project;
  project.length = 32;
  project.loopStart = 4;
  project.loopEnd = 12;
  project.tempo = 100;
  project.timeSigNumerator = 6;
  project.timeSigDenominator = 8;
  project.regions = {{0, 8, "Verse"}, {8, 16, "Chorus é"}};

  TrackSlot& track = project.tracks[0];
  track.soloed = track.lanesShown = true;
  track.selectedLane = 1;
  track.linkGroup = track.manualLinkGroup = 3;
  track.unlinkMask = 0x82;
  SeqItem item;
  item.start = 2;
  item.length = 4;
  item.linkId = 7;
  item.unlinked = true;
  // The second note ends at 6, past the item's length of 4.
  item.notes = {{0, 1, 60, 100, -1}, {1, 5, 64, 90, 52}};
  track.items = {item, item};
  AutomationLane cutoff;
  cutoff.target = 40;
  cutoff.name = "Cutoff";
  // The last point leaves out curve and type and so takes their defaults.
  cutoff.points = {{0, 0, 0.3f, CurveType::Power}, {4, 1, 0, CurveType::Instant}, {8, 0.5f}};
  AutomationLane bend;
  bend.target = kPitchBendTarget;
  bend.bypass = true;
  track.lanes = {cutoff, bend};
  project.tracks[kGlobalTrack].muted = true;

  AudioTrackSlot vocals;
  vocals.name = "Vocals";
  vocals.muted = vocals.lanesShown = true;
  vocals.gain = 1.5f;
  vocals.selectedLane = 1;
  SeqItem clip;
  clip.start = 1;
  clip.length = 3;
  clip.offset = 0.5f;
  clip.rate = 2.5f;
  clip.resample = false;
  clip.reverse = true;
  clip.filePath = "/samples/Gesang ü.wav";
  vocals.clips = {clip};
  vocals.lanes.resize(2);
  vocals.lanes[0].target = kVolumeTarget;
  vocals.lanes[0].points = {{0, 1}};
  vocals.lanes[1].target = kPanTarget;
  // A new project already has one audio track, so the vocals stand at index 1, where the tests
  // look for them.
  project.audioTracks.push_back(vocals);
  return project;
}

}  // namespace zarvine
