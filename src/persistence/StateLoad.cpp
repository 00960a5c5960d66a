// Brings the instrument into a saved state.
#include <algorithm>
#include <cmath>
#include <map>

#include "dsp/BlendModes.h"
#include "dsp/voice/VoiceSet.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "framework/core/UiLoop.h"
#include "media/ClipSamples.h"
#include "media/MediaPaths.h"
#include "media/MediaSearch.h"
#include "media/OscillatorMedia.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "persistence/StateChunk.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/AudioBlock.h"
#include "plugin/BulkUpdate.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

// Up to this revision each voice of a unison added to what its oscillator sends into others; that
// is divided among them now.
constexpr int kLastUndividedRevision = 4;
constexpr double kShortestTrim = 0.00001;  // of a video's length

// Makes such a state sound as it did. True when something had to change.
bool ReduceModulatorGains(std::vector<double>& values) {
  bool reduced = false;
  for (int o = 0; o < kOscillators; ++o) {
    const auto value = [&](int slot) -> double& {
      return values[size_t(ParamIndex::Block(o, slot))];
    };
    const double voices = std::round(value(kSlotUnison));
    if (voices < 2 || !(int(value(kSlotSendTo)) & ~(1 << o))) continue;
    const auto divide = [&](bool isOn, int gain) {
      if (!isOn) return;
      value(gain) /= voices;
      reduced = true;
    };
    divide(value(kSlotDfm) >= 0.5, kSlotDfmGain);
    divide(value(kSlotAfm) >= 0.5, kSlotAfmGain);
    divide(value(kSlotAm) >= 0.5, kSlotAmGain);
    divide(value(kSlotBlend) > 0.001, kSlotBlendGain);
  }
  return reduced;
}

// The samples of a load by their stored paths: oscillators of the same file share one.
using LoadedFiles = std::map<std::string, LoadedSample>;

// The sample of an oscillator, decoded, and what the state says that it was made from.
LoadedSample ReadMedia(const Zarvine& plugin, const SavedState& state, int oscillator,
                       LoadedFiles& files, MediaSearch& search) {
  const OscillatorMedia& saved = state.oscillators[size_t(oscillator)].media;
  const std::string path = state.PlaysSample(oscillator) ? saved.samplePath : std::string();
  const auto [file, isNew] = files.try_emplace(path);
  if (isNew) file->second = plugin.ReadOscillatorSample(path, &search);
  LoadedSample loaded = file->second;
  OscillatorMedia& media = loaded.media;
  media.videoPath = search.Find(saved.videoPath).path;
  if (!IsVideoFileName(media.videoPath)) media.videoPath.clear();
  const bool hasVideo = !media.videoPath.empty();
  media.videoTrimStart = hasVideo ? std::clamp(saved.videoTrimStart, 0.0, 1 - kShortestTrim) : 0;
  media.videoTrimEnd =
      hasVideo ? std::clamp(saved.videoTrimEnd, media.videoTrimStart + kShortestTrim, 1.0) : 1;

  std::string image = search.Find(saved.imagePath).path;
  if (!IsImageFile(image)) image.clear();
  if (media.imagePath != image) media.imageSettings.reset();
  media.imagePath = std::move(image);
  return loaded;
}

std::array<LoadedSample, kOscillators> ReadSamples(const Zarvine& plugin, const SavedState& state,
                                                   MediaSearch& search) {
  LoadedFiles files;
  std::array<LoadedSample, kOscillators> samples;
  for (int o = 0; o < kOscillators; ++o) {
    samples[size_t(o)] = ReadMedia(plugin, state, o, files, search);
  }
  return samples;
}

// The arrangement, with its clips decoded. A solo may be saved with either the parameter or the
// track.
ProjectSnapshot ReadArrangement(Zarvine& plugin, const SavedState& state,
                                const std::vector<double>& values, MediaSearch& search) {
  ProjectSnapshot project = state.project;
  for (int o = 0; o < kOscillators; ++o) {
    project.tracks[size_t(o)].soloed |= values[size_t(ParamIndex::Block(o, kSlotSolo))] >= 0.5;
  }
  std::vector<std::string> clips;
  for (const AudioTrackSlot& track : project.audioTracks) {
    for (const SeqItem& clip : track.clips) clips.push_back(clip.filePath);
  }
  plugin.clipSamples.Exchange(clips, search);
  return project;
}

// Takes the memory that the pedals will write, which lasts longer than a block.
void PreparePedals(const FxChainChange& chain, const SavedState& state,
                   const std::vector<double>& values) {
  for (FxNodeId node : chain.plan.Nodes()) {
    const FxNodePedals& pedals = *chain.pedals[size_t(node)];
    const int sum = ParamIndex::RoutingSumParam(node);
    const bool shared = sum < 0 ? state.sums[size_t(node)] : values[size_t(sum)] >= 0.5;
    for (int o = 0; o < kOscillators; ++o) {
      const double send = values[size_t(ParamIndex::RoutingMatrixParam(node, o))];
      if (send <= 0.001) continue;
      (shared ? pedals.shared : pedals.own[size_t(o)]).pedal->Prepare();
    }
  }
}

// What an oscillator's notes use in the sound with these parameters.
VoiceNeeds FindVoiceNeeds(int oscillator, const std::vector<double>& values) {
  const auto value = [&](int o, int slot) { return values[size_t(ParamIndex::Block(o, slot))]; };
  VoiceNeeds needs;
  if (value(oscillator, kSlotOscOn) < 0.5) return needs;
  needs.voices = int(values[kParamPolyphony]);
  needs.sample = int(value(oscillator, kSlotWaveform)) == kWaveSample;
  needs.vocoder = value(oscillator, kSlotVocoder) >= 0.5;
  for (int source = 0; source < kOscillators; ++source) {
    const bool sends = int(value(source, kSlotSendTo)) >> oscillator & 1;
    const bool blends =
        value(source, kSlotOscOn) >= 0.5 && value(source, kSlotBlend) > double(kBlendFold);
    if (source != oscillator && sends && blends) needs.spectralBlends |= 1u << source;
  }
  return needs;
}

}  // namespace

int Zarvine::UnserializeState(const iplug::ByteChunk& chunk, int position) {
  std::shared_ptr<const DecodedState> decoded = DecodeState(chunk, position);
  requests.legacyDetuneNotice = false;
  requests.newerPresetNotice = decoded->verdict == StateVerdict::kNewer ? kNewerPreset
                               : decoded->verdict == StateVerdict::kIncompatible
                                   ? kIncompatiblePreset
                                   : kNoPresetNotice;
  if (!decoded->IsLoadable()) return -1;

  offlineRender.Stop();  // it plays what is about to be replaced
  LoadSound(*decoded);
  {
    std::lock_guard lock(projectMutex);
    restoredState = decoded;
  }
  const int end = decoded->end;
  if (iplug::IsUiThread()) {
    TakeRestoredState();
  } else {
    Post([this] { TakeRestoredState(); });
  }
  return end;
}

// The host knows the state that it restored: told of changes, it would count its project as
// changed.
void Zarvine::OnRestoreState() {
  PluginBase::OnRestoreState();
  requests.Withdraw(kTellHost);
}

// All that any thread may change. What takes time happens before the engines are kept busy.
void Zarvine::LoadSound(const DecodedState& decoded) {
  const SavedState& state = decoded.state;
  std::vector<double> values(kParameters);
  for (int param = 0; param < kParameters; ++param) {
    values[size_t(param)] = GetParam(param)->Constrain(state.params[size_t(param)]);
  }
  if (decoded.header.revision <= kLastUndividedRevision && ReduceModulatorGains(values)) {
    requests.legacyDetuneNotice = true;
  }
  const bool hasStages = decoded.sections[kSectionStages].Exists();
  FxChainChange chain = pedals.PrepareFxChain(hasStages ? state.stages : pedals.Stages(),
                                              [&](int param) { return values[size_t(param)]; });
  PreparePedals(chain, state, values);
  for (int o = 0; o < kOscillators; ++o) {
    engines[size_t(o)].TakeVoiceMemory(FindVoiceNeeds(o, values));
  }
  const auto unlinked = std::make_unique<Modulation>();
  MediaSearch search(sampleFolders);
  std::array<LoadedSample, kOscillators> samples = ReadSamples(*this, state, search);
  ProjectSnapshot arrangement = ReadArrangement(*this, state, values, search);
  requests.Tell(search.Notice());

  const BulkUpdate bulk(bulkUpdateActive);
  {
    std::lock_guard lock(engineMutex);
    // Fingers and feet that are down will play the new sound.
    PlayWaitingMidi();
    const bool isPedalDown = heldKeys.IsPedalDown();
    std::vector<HeldKeys::Key> held = heldKeys.Keys();
    if (heldKeys.holdOn || heldKeys.chordRecording) {  // nobody presses them any more
      std::erase_if(held, [](const HeldKeys::Key& key) { return !key.fromSong; });
    }
    SetSequencerPlaying(false, 0);
    SetRecordTrackMask(-1);
    StopCountIn();
    ForgetHeldKeys();
    // The end of a note that nobody has heard would be a click.
    bool isHeard = false;
    block.ForEachCut([&](const CutFade& cut) { isHeard |= cut.IsHeard(); });
    for (ZarvineDSP& engine : engines) isHeard ? engine.CutAllNotes() : engine.KillAllNotes();
    heldKeys.SetFocus(0xFF);

    for (int param = 0; param < kParameters; ++param) GetParam(param)->Set(values[size_t(param)]);
    links = state.links;
    for (size_t o = 0; o < kOscillators; ++o) {
      arpLink[o] = state.oscillators[o].arpLink;
      engines[o].modulation = *unlinked;
      engines[o].modulation.depths = state.oscillators[o].links;
      waveforms.oscillatorSpeed[o] = state.oscillatorSpeed[o];
      SetOscillatorSample(int(o), std::move(samples[o]));
    }
    for (size_t t = 0; t < kWaveformTracks; ++t) waveforms.trackSpeed[t] = state.trackSpeed[t];
    pedals.ExchangeFxChain(chain);
    for (int param = 0; param < kParameters; ++param) OnParamChange(param);
    for (size_t node = 0; node < state.sums.size(); ++node) {
      pedals.SetSum(FxNodeId(node), state.sums[node]);
    }
    for (ZarvineDSP& engine : engines) {
      for (int lfo = 0; lfo < kLfos; ++lfo) engine.UpdateLfoActive(lfo);
      engine.ResetLfoPhases();
      engine.CutAllNotes();  // arpeggiators start anew
    }
    SyncArpLinks();  // before the first notes
    SettleModulation();
    pedals.PrepareAudioEngine();

    SetOneKeyFlip(state.oneKeyFlip);
    SetScale(state.scaleRoot, state.scale);
    RestoreChord(state.chord, state.chordPlayback);
    if (isPedalDown) heldKeys.SetPedal(true);
    for (const HeldKeys::Key& key : held) {
      heldKeys.SetSongPlays(key.fromSong);
      heldKeys.NoteOn(IMidiMsg::Make(IMidiMsg::kNoteOn, key.channel, key.key, key.velocity));
    }
    lostNotes = 0;
  }
  const double tempo = arrangement.tempo;
  SubmitProject(std::move(arrangement), 0);
  SetTempo(decoded.sections[kSectionProject].Exists() ? tempo : double(settings.masterTempo));
  stateModified.Restore(state.modified);
}

// What belongs to the UI thread.
void Zarvine::TakeRestoredState() {
  std::shared_ptr<const DecodedState> decoded;
  {
    std::lock_guard lock(projectMutex);
    decoded = restoredState;
  }
  if (!decoded) return;  // a later one was taken already
  const SavedState& state = decoded->state;
  const auto holds = [&](StateSection section) { return decoded->sections[section].Exists(); };
  const BulkUpdate bulk(bulkUpdateActive);

  for (int o = 0; o < kOscillators; ++o) {
    const SavedOscillator& saved = state.oscillators[size_t(o)];
    for (int lfo = -1; lfo < kLfos; ++lfo) {
      const SavedShape& shape = saved.shapes[size_t(lfo + 1)];
      SetShape(o, lfo, shape.points, shape.mirror);
      if (lfo >= 0) engines[size_t(o)].lfos[lfo].perNoteRandom = saved.lfoNoiseSeed[size_t(lfo)];
    }
    panels.noteHighlight[size_t(o)] = saved.noteHighlight;
    if (holds(kSectionPages)) {
      panels.oscillatorFxPage[size_t(o)] = saved.showsFxPage;
      panels.oscillatorVocoderPage[size_t(o)] = saved.showsVocoderPage;
    }
  }
  if (holds(kSectionMacroNames)) {
    for (int m = 0; m < kMacros; ++m) SetMacroName(m, state.macroNames[size_t(m)]);
  }
  if (holds(kSectionPresetPath)) presetLibrary.SetCurrentPresetPath(state.presetPath);
  {
    // Until here a host that saves on another thread was given these parts of `restoredState`.
    std::lock_guard lock(projectMutex);
    if (restoredState == decoded) restoredState = nullptr;
  }
  panels.copied = {};  // it names a place, where another sound is now
  panels.trackRecordArm.fill(false);
  recordedMidi.armedTracks = 0;
  panels.focusedOscillator = -1;
  panels.focusMask = 0xFF;

  for (int param = 0; param < kParameters; ++param) OnParamChangeUI(param, iplug::kPresetRecall);
  history.Reset();
  SendCurrentParamValuesFromDelegate();
  requests.Ask(kRefreshAfterLoad | kRedrawWaveforms | kRedrawNoteMasks | kRedrawPresetName);
}

}  // namespace zarvine
