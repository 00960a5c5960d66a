#pragma once
#include "plugin/AllThemes.h"
#include "plugin/Zarvine.h"
namespace zarvine {
struct Zarvine::Themes {
  explicit Themes(Zarvine& z);
  Zarvine& owner;
  std::array<ZarvineDSP, kOscillators> engines;
  PedalBoard pedals;
  GlobalLinks links;
  ModulatedGlobals globals;
  Transport transport;
  RecordedMidi recordedMidi;
  EngineNotes engineNotes{engines, recordedMidi, transport};
  HeldKeys heldKeys{engineNotes};
  ProjectSnapshot project;
  ArrangementPlayer player{
      [this](const LaneNote& note, int offset) { owner.PlayLaneNote(note, offset); }};
  std::vector<PlayingTrack> playingTracks{1};
  MicTakes micTakes;
  MicTake micTake;
  SampleFolders sampleFolders;
  ClipSamples clipSamples{sampleFolders};
  Metronome metronome;
  Capture capture;
  LiveWaveforms waveforms;
  PreviewSound preview;
  LiveRecording recording;
  OfflineRender offlineRender;
  std::array<OscillatorMediaSlot, kOscillators> media;
  SpectrumRingBuffer spectrum;
  Settings settings;
  PresetLibrary presetLibrary{owner};
  Autosave autosave;
  History history;
  PanelState panels;
  AudioBlock block;
};
}  // namespace zarvine
