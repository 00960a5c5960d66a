#pragma once

#include <array>
#include <vector>

#include "engine/Ensemble.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "media/ClipSamples.h"
#include "media/MicTake.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "media/UnfinishedSlices.h"
#include "persistence/Autosave.h"
#include "persistence/EditedInstrument.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/EngineNotes.h"
#include "plugin/GlobalLinks.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveRecording.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/PreviewSound.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"
#include "plugin/links/ModulatedGlobals.h"
#include "spectrometer/SpectrumRingBuffer.h"

namespace zarvine {

// All themes of an instrument, in the order in which they are made. Zarvine.h says what they are
// for; only the constructor's file reads this one.
struct Zarvine::Themes {
  explicit Themes(Zarvine& instrument);

  std::array<ZarvineDSP, kOscillators> engines;
  PedalBoard pedals;
  GlobalLinks links;
  ModulatedGlobals globals;
  Ensemble ensemble;
  AudioBlock block;

  SongPlayer song;
  EngineNotes engineNotes{engines, song.recordedMidi, song.transport};
  HeldKeys heldKeys{engineNotes};

  UnsavedTakes unsavedTakes;
  UnfinishedSlices unfinishedSlices;
  SampleFolders sampleFolders;
  ClipSamples clipSamples{sampleFolders};

  Capture capture;
  LiveWaveforms waveforms;
  PreviewSound preview;
  LiveRecording recording;
  OfflineRender offlineRender;
  std::array<OscillatorMediaSlot, kOscillators> media;
  SpectrumRingBuffer spectrum;

  Settings settings;
  PresetLibrary presetLibrary;
  Autosave autosave;
  EditedInstrument edited;
  History history{edited};
  PanelState panels;
};

}  // namespace zarvine
