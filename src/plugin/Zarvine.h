#pragma once
#include <array>
#include <atomic>
#include <bitset>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "engine/MidiEventQueue.h"
#include "engine/ParamIndex.h"
#include "engine/fx/FxNodes.h"
#include "framework/core/ChangedSet.h"
#include "framework/core/PluginBase.h"
#include "framework/core/Relaxed.h"
#include "framework/core/SpscRing.h"
#include "plugin/EditorRequests.h"
#include "plugin/EngineMutex.h"
#include "plugin/MissedControls.h"
#include "plugin/ModifiedState.h"
#include "plugin/PluginInfo.h"

namespace iplug::igraphics {
class IGraphics;
struct IRECT;
}  // namespace iplug::igraphics

namespace zarvine {

class ArrangementPlayer;
struct AudioBlock;
struct Autosave;
struct Capture;
struct ClipSample;
class ClipSamples;
struct DecodedState;
class Editor;
class EngineNotes;
class Ensemble;
struct GlobalLinks;
class HeldKeys;
class History;
struct HistoryEntry;
struct ImageSampleSettings;
struct LaneNote;
struct LiveRecording;
struct LiveWaveforms;
struct LoadedSample;
struct Metronome;
class MediaSearch;
struct MicTakes;
class ModulatedGlobals;
struct Modulation;
struct OfflineRender;
struct OfflineRenderJob;
class OpenProject;
class OscillatorMediaSlot;
struct OscillatorState;
struct PanelState;
class ParamFollower;
class PedalBoard;
class PlayingTrack;
class PresetLibrary;
struct PreviewSound;
struct ProjectSnapshot;
class RecordedMidi;
struct RecordedSoFar;
struct SampleFolders;
struct SavedState;
struct SeqItem;
struct Settings;
struct ShapePoint;
struct SliceResult;
class SongPlayer;
class SpectrumRingBuffer;
struct Transport;
class UnfinishedSlices;
struct UnsavedTakes;
class ZarvineDSP;

// The instrument: one object an instance, owning its engines, pedals, arrangement and settings.
//
// Each theme is a struct or class with a header of its own, which this one doesn't read: include
// those that you use. The methods that serve a theme stand in the file named above them. The engine
// lock guards all that sounds: the audio thread only tries it and is silent for a block when it is
// busy, so hold it no longer than an exchange takes. Controls belong to the UI thread; others leave
// a request (EditorRequests.h).
class Zarvine : public iplug::PluginBase {
  struct Themes;  // what the references below refer to: Themes.h
  const std::unique_ptr<Themes> mThemes;

 public:
  explicit Zarvine(const iplug::InstanceInfo& instance);
  ~Zarvine() override;

  // plugin/PluginInfo.cpp
  bool GetBusName(bool input, int bus, int buses, std::string& name) override;
  void OnHostRequestingImportantParameters(int count, std::vector<int>& params) override;

  // ---- Sound: plugin/AudioBlock.cpp and the files that it names; resets in plugin/Reset.cpp
  void ProcessBlock(double** inputs, double** outputs, int frames) override;
  void OnReset() override;
  int SoundingVoices() const;
  float GetOscWaveformSlidingSpeed(int oscillator) const;  // of its live picture: BlockCapture.cpp

  // ---- Parameters: plugin/ParameterChange.cpp
  // Any thread. The engines take the change with the next block or MIDI message, or at once when
  // the caller holds the engine lock.
  void OnParamChange(int param) override;
  void ApplyChangedParams();            // under the engine lock
  double ParamValue(int param) const {  // plain
    const iplug::IParam* known = GetParam(param);
    return known ? known->Value() : 0;
  }
  double OwnParamValue(int param) const {  // without what the arrangement moves
    const iplug::IParam* known = GetParam(param);
    return known ? known->OwnValue() : 0;
  }
  double HeardParamValue(int param) const {  // for what sounds
    const iplug::IParam* known = GetParam(param);
    return known ? known->HeardValue() : 0;
  }

  // ---- Links of modulation sources: plugin/LinkMaintenance.cpp
  void MarkGlobalLinksChanged();         // after changes of `links`
  void RefreshLfoSourceLinks(int slot);  // after changes of an LFO's links to shared targets
  void RemoveLfoMacroLink(int slot, int macro);
  bool IsOscillatorRouted(int oscillator) const;     // modulates another one
  bool SendsTo(int oscillator, int target) const;    // modulates that one
  bool Modulates(int oscillator, int target) const;  // ... or does it with any link; engine lock
  double GetModulatedMacroValue(int macro) const;    // -1..1, any thread
  // Hosts show it too: persistence/InitPreset.cpp
  void SetMacroName(int macro, const std::string& name);

  // ---- Notes: plugin/NoteInput.cpp
  // The audio thread or the UI thread.
  void ProcessMidiMsg(const iplug::IMidiMsg& message) override;
  void RetriggerHeldNotes(int oscillator);  // plays them into it again; under the engine lock
  void PlayWaitingMidi();                   // all at once; under the engine lock
  void ForgetHeldKeys();                    // after the engines; under the engine lock

  // ---- Hold, chords and scale: plugin/Chords.cpp
  void SetHold(bool on);
  void SetOneKeyFlip(bool on);
  void StartChordRecording();
  void StopChordRecording();
  void ClearChord();
  void SetChordPlayback(bool on);
  void RestoreChord(const std::vector<int>& intervals, bool playback);
  static const char* ScaleName(int scale);
  void SetScale(int root, int scale);

  // ---- Keys recorded into tracks: plugin/RecordMode.cpp
  void SetRecordTrackMask(int mask, int targetMask = -2);  // -1 off; -2: the same as mask

  // ---- Microphone: plugin/MicInput.cpp
  void PushMicInput(const float* left, const float* right, int frames) override;
  void SetMicInputState(bool on) override;
  bool WantsAudioInput() override;

  // ---- Arrangement: plugin/Arrangement.cpp
  // Plays this project from now on and returns its revision. 0: refused, because the present one is
  // not the expected revision any more; to expect 0 is to expect nothing.
  uint64_t SubmitProject(ProjectSnapshot project, uint64_t expectedRevision);
  // In between the song renders as it is now; what is edited meanwhile plays after that.
  void BeginRenderedSong();
  void EndRenderedSong();
  void SyncTrackSoloFromParam(int oscillator);
  std::vector<std::pair<int, std::string>> ListAudioTracks();  // those that sound, with their names
  void SetTempo(double bpm);
  void SetTimeSignature(int numerator, int denominator);

  // ---- Transport: plugin/TransportControl.cpp
  void SetSequencerPlaying(bool playing, double beat);
  void QueueSequencerJump(double target, double quantum, double loopStart, double loopEnd);
  void CancelSequencerJump();
  void SetLoopFromPlayhead(bool arm, double firstEnd, double nextStart, double nextEnd);
  void SetLoopRange(double start, double end);
  void StartCountIn(double beat);  // a bar; then it records and plays from there
  void StopCountIn();

  // ---- Automation: plugin/Automation.cpp
  void ShowAutomatedParams();  // UI thread, now and then
  // What a stopped song has moved sounds as before, too. Before somebody plays, or when all is
  // quiet; under the engine lock.
  void SettleAutomation() { SettleAutomation((1 << kOscillators) - 1); }
  void SettleAutomation(int oscillators);  // others first ring out; a bit for each

  // ---- Linked arpeggiators: plugin/ArpLinks.cpp
  int ResolveArpLinkRoot(int oscillator) const;

  // ---- Recording into the arrangement: plugin/TransportControl.cpp
  void SetMicTrackArmed(bool armed);
  void SetSequencerRecording(bool on);
  // The recorded takes, saved, as clips for the microphone's track: media/MicClips.cpp. `message`
  // changes when there is something to tell. UI thread, often.
  std::vector<SeqItem> CollectMicTakes(std::string& message);
  bool HasMicTakes() const;
  // What saved states hold beside the project of this revision from now on: `recorded` or null, and
  // what the microphone's file has. False: neither. UI thread: persistence/StateSave.cpp
  bool KeepRecordedSoFar(std::shared_ptr<RecordedSoFar> recorded, uint64_t revision);

  // ---- Back to silence, back to the start: plugin/Panic.cpp, persistence/InitPreset.cpp
  void Panic();
  void ResetToInitPreset();
  void ResetOscillatorsToDefaults(int mask);

  // ---- Drawn waves and LFO shapes: plugin/DrawnShapes.cpp. UI thread; lfo -1: the wave
  void SetShape(int oscillator, int lfo, const std::vector<ShapePoint>& points, bool mirror);

  // ---- Copies between oscillators: persistence/OscillatorCopy.cpp
  void CopyOscillatorParams(int from, int to);
  void CopyFilter(int from, int to);
  void CopyLfo(int from, int lfo, int to, int toLfo);  // lfo -1: all
  void CopyArpSettings(int from, int to);
  void CopyNoteMask(int from, int to);
  void CopyNoteTunings(int from, int to);
  void CopyCustomShape(int from, int fromLfo, int to, int toLfo);  // -1: the waveform
  void CopyWholeOscillator(int from, int to);

  // ---- Changes by the user: persistence/ParameterEdits.cpp
  void OnParamChangeUI(int param, int source) override;
  void BeginInformHostOfParamChangeFromUI(int param) override;
  void EndInformHostOfParamChangeFromUI(int param) override;
  // Stores a plain value, applies it and shows it; the host reads it soon: for what is pasted.
  void PasteParam(int param, double value);
  void EditParam(int param, double value);  // plain, as if the user had turned its knob
  void RecordHeldParam();  // to the arrangement, if a hand is on one and its track records
  void RecordCompoundEdit(const std::function<void()>& action);  // all it changes is one step
  void OnPressBegins() override;
  void OnPressEnds() override;

  // The sample of an arrangement's clip, decoded when it is new; null when it can't be:
  // media/ClipSamples.cpp. Not the audio thread.
  std::shared_ptr<const ClipSample> GetClipSample(const std::string& path);

  // ---- Samples of the oscillators: persistence/SampleEdits.cpp, media/OscillatorSamples.cpp.
  // UI thread
  bool LoadOscillatorSample(int oscillator, const std::string& path);  // false: nothing plays
  void ClearOscillatorSample(int oscillator);
  std::string UseSlice(int oscillator, const SliceResult& slice);  // "" or why not
  void UseFinishedSlices();                                        // whose window has closed
  // Lets the user listen to a part, 0..1, of an interleaved sound: media/PreviewPlayback.cpp
  void StartPreviewPlayback(std::vector<float> samples, int channels, double rate, double from,
                            double to);
  void StopPreviewPlayback();
  // The two halves of a load, for whoever loads on another thread or many samples at a time: the
  // first takes as long as decoding takes, the second exchanges. Any thread but the audio thread.
  // `search` is that of a load of many. A thread that may outlive the instrument takes the function
  // in media/OscillatorMedia.h for the first.
  LoadedSample ReadOscillatorSample(const std::string& path, MediaSearch* search = nullptr) const;
  void SetOscillatorSample(int oscillator, LoadedSample loaded);
  // Where a stored path leads on this computer. Any thread but the audio thread.
  std::string ResolveMediaPath(const std::string& path) const;

  // ---- What the samples were made from: media/OscillatorVideo.cpp, media/OscillatorImage.cpp.
  // LinkFiles.h finds the video or picture of any sample. UI thread; false: no such file.
  bool SetOscillatorVideo(int oscillator, const std::string& path, double start, double end);
  bool OscillatorHasVideo(int oscillator) const;  // any thread but the audio thread
  void ShowOscillatorVideo(int oscillator);       // or its picture
  bool WriteImageLink(int oscillator, const std::string& path, const ImageSampleSettings* settings);
  void ClearOscillatorImage(int oscillator);

  // ---- Sounds out: media/SampleExport.cpp. UI thread; the dialogs are false when none opened
  bool WriteOscillatorSampleWav(int oscillator, const std::string& path);
  bool ExportOscillatorSampleDialog(int oscillator);
  bool ExportSampleFileDialog(const std::string& path);    // copies the file
  bool ExportSampledVideoDialog(const std::string& path);  // moves the file, unless it may stay
  bool ExportPresetDialog(const std::string& preset);      // persistence/presets/ExportDialogs.cpp
  bool ExportSamplesDialog();                              // all of the user's: the same file
  void RecordLiveOutput();  // starts, or ends and saves: media/OutputRecorder.cpp

  // ---- Renders of the arrangement: media/ArrangementRender.cpp. UI thread
  bool StartOfflineRender(OfflineRenderJob job);  // false: one is under way, or none can be started

  // ---- State, settings and folders: persistence/
  // Any thread but the audio thread: StateSave.cpp, StateLoad.cpp.
  bool SerializeState(iplug::ByteChunk& chunk) override;
  int UnserializeState(const iplug::ByteChunk& chunk, int position) override;
  void OnRestoreState() override;
  // Autosave.cpp; only the standalone application has one. UI thread.
  void ReadAutosave();                                        // of the last run
  bool WriteAutosave();                                       // now; false: it couldn't be written
  void OnQuitRequested(std::function<void()> quit) override;  // saves what would be lost, or asks
  void AutosaveTick(bool linking);  // when nobody has played or dragged links for a while
  void RescueChanges();             // every few seconds, for a start after a crash
  void AwaitRescue();
  // SettingsFile.cpp
  void ReadSettingsFile();
  void WriteSettingsFile();
  // DataFolders.cpp
  void SetupDataFolders();
  void ResolveResourcePaths();
  void FindSampleFolders();  // after both

  // ---- What settings change in the sound: plugin/Settings.cpp
  void ApplyOversamplingSettings();
  void ApplyGlobalTuning();
  void UpdateDcBlockerCoefficient();
  int GetOversamplingFactor() const;
  int GetFilterOversamplingFactor() const;

  // ---- Editor: ui/shell/
  bool OnKeyDown(const iplug::IKeyPress& key) override;
  bool HasKeyboardFocus() override;
  bool OnMessage(int tag, int controlTag, int size, const void* data) override;
  void OnUIOpen() override;
  void OnUIClose() override;
  void OnIdle() override;

  // ---- Focus: persistence/Focus.cpp. UI thread
  void UpdateFocusGroup();  // after a change of what is in focus, or of its connections
  void ClearOscillatorFocus();
  bool HasFocusedOscillator() const;
  void ApplyArpLinkChange();  // after the user changed `arpLink`

  // ---- Order of the pedals: plugin/PedalChain.cpp. UI thread; each is a step of the history
  void ArrangePedals(FxChainStages stages);
  void SetRoutingRowSum(FxNodeId node, bool on);

  // Guards all that sounds. Recursive: whoever holds it may call what takes it.
  EngineMutex engineMutex;

  std::array<ZarvineDSP, kOscillators>& engines;
  PedalBoard& pedals;
  GlobalLinks& links;
  ModulatedGlobals& globals;
  // The oscillator whose arpeggiator each one follows, -1 its own.
  std::array<iplug::Relaxed<int>, kOscillators> arpLink;
  std::array<std::string, kMacros> macroNames;

  EngineNotes& engineNotes;
  HeldKeys& heldKeys;

  // The arrangement and what plays of it, under the engine lock. Who changes the project, the chord
  // or drawn shapes holds `projectMutex` too, so that they can be copied with that alone, which
  // never costs a block of sound. The names of macros and preset need nothing else.
  ProjectSnapshot& project;
  std::mutex projectMutex;
  ArrangementPlayer& player;
  std::vector<PlayingTrack>& playingTracks;  // one for each audio track
  std::atomic<uint64_t> projectRevision{1};
  std::shared_ptr<const RecordedSoFar> recordedSoFar;  // null: nothing is; under projectMutex
  Transport& transport;
  MicTakes& micTakes;
  UnsavedTakes& unsavedTakes;
  UnfinishedSlices& unfinishedSlices;
  ClipSamples& clipSamples;
  RecordedMidi& recordedMidi;
  Metronome& metronome;

  Capture& capture;
  LiveWaveforms& waveforms;
  PreviewSound& preview;
  LiveRecording& recording;
  OfflineRender& offlineRender;
  std::array<OscillatorMediaSlot, kOscillators>& media;
  SpectrumRingBuffer& spectrum;

  Settings& settings;
  SampleFolders& sampleFolders;
  PresetLibrary& presetLibrary;
  Autosave& autosave;
  History& history;
  std::shared_ptr<const DecodedState> restoredState;  // until the UI thread has taken its part
  std::atomic<bool> bulkUpdateActive{false};          // see BulkUpdate
  ModifiedState stateModified;
  // The parameter that the user holds, -1 none: its automation must not pull at the hand.
  iplug::Relaxed<int> touchedParam = -1;
  bool pushingAutomatedValues = false;  // the controls follow the arrangement; UI thread

  // Null while no window is open; UI thread.
  OpenProject* openProject = nullptr;
  ParamFollower* paramFollower = nullptr;
  EditorRequests requests;
  PanelState& panels;
  std::unique_ptr<Editor> editor;  // null while no window is open; UI thread

 private:
  void InstallEditor();  // ui/layout/EditorFactories.cpp, the constructor's last step
  void ResetRate();      // Reset.cpp
  void SettleModulation();
  // media/OutputRecorder.cpp
  void SaveRecording(std::function<void()> then = {});
  void FreeRecording();
  // media/MicClips.cpp
  void SaveMicTakes(std::vector<SeqItem>& clips);
  void AskForMicTake();
  bool IsBusy() const;  // persistence/Autosave.cpp
  // persistence/StateSave.cpp
  void CopyEditedState(SavedState& state) const;
  // persistence/StateLoad.cpp
  void LoadSound(const DecodedState& decoded);
  void TakeRestoredState();
  // persistence/InitPreset.cpp
  void NameMacros();
  void ApplyDefault(int param);
  void SnapLoopToZeroCrossings(int oscillator);  // persistence/ParameterEdits.cpp
  // NoteInput.cpp
  void TakeWaitingMidi();
  void TakeMidi(iplug::IMidiMsg message);
  void PlayDueMidi();
  void PlayMidi(const iplug::IMidiMsg& message);
  void PlayController(const iplug::IMidiMsg& message);
  void SendTo(int oscillators, const iplug::IMidiMsg& message, int wheel = -1, double position = 0);
  int WheelOscillators() const;
  void RecordWheel(const iplug::IMidiMsg& message, int wheel, double position);
  void FinishMidi();
  void PlayLaneNote(const LaneNote& note, int offset);
  void ChordChanged(uint32_t redraw);  // Chords.cpp
  // ParameterChange.cpp
  bool ApplyBesideEngines(int param);
  void ApplyParam(int param);
  void ApplyOscillatorParam(int oscillator, int slot, double value);
  void ApplyPolyphony(double value);

  // ---- The audio block, step by step; `block` carries what they know.
  // AudioBlock.cpp
  void PlayPart(double** inputs, double** outputs, int frames);
  void FollowPlayer(int frames);
  int FramesToNextStep(int most) const;
  bool HasSteps() const;
  bool ArpeggiatorsPlay() const;
  void SkipBlock(double** outputs, int frames);
  void PlayIdleBlock();
  void PlayFullBlock();
  // BlockStart.cpp
  void BeginBlock(double** inputs, double** outputs, int frames);
  void FollowSampleRate();
  void FitBlockBuffers(int frames);
  void FindTempo();
  void FindBeat();
  void AdvanceSong();
  void FollowFxRouting();
  void BeginEngineBlocks();
  void RenderLfos();
  void ReadRoutingRecords();
  int FindSoloedTracks() const;
  // BlockInputs.cpp
  void ReadInput();
  void RenderInputSide();
  void FeedSidechains();
  // BlockMix.cpp
  void RunPedals();
  void ApplyMasterStage();
  void FadeOverCuts();
  void LimitOutputs();
  // BlockCapture.cpp
  void ShowWaveform(int oscillator, const double* left, const double* right);
  void ShowTrack(int track, const double* left, const double* right, float peak);
  void WatchPlayhead();
  void CapturePosition();
  void UpdateLevelMeters();
  void RecordOutput();

  // ---- Steps that belong to the arrangement
  void FindAudibleTracks();  // Arrangement.cpp
  // Automation.cpp
  void ApplyAutomationLanes();
  void ApplyAutomationValue(int track, int target, float value);
  void AutomationMoved(int param);
  void FollowAutomation(int follower, int param);
  void HoldWheel(int wheel, int tracks, uint64_t until);
  bool IsInHand(int track, int wheel) const;
  bool IsOnLane(int oscillator, int wheel) const;
  void ReturnWheels(unsigned before);
  void ReturnAutomation();
  void EndUnheldNotes(int oscillators);  // a bit each
  // ArpLinks.cpp
  void SyncArpLinks();
  void SwitchArpeggiator(int oscillator);
  void SetOscillatorArpOn(int oscillator, bool on);

  void RunOfflineRender(const OfflineRenderJob& job);  // media/ArrangementRender.cpp, on its thread

  std::array<OscillatorState*, kOscillators> mOscillators{};  // for the voices of each other
  AudioBlock& block;
  iplug::ChangedSet changedParams{kParameters};
  int lostNotes = 0;  // oscillators whose held keys play again after a bulk update, a bit each
  iplug::ChangedSet automatedParams{kParameters};  // that the editor doesn't know of yet
  iplug::ChangedSet movedParams{kParameters};      // by lanes, since the song began to play
  std::bitset<kParameters> heldParams;             // by lanes, where they were read last
  unsigned heldWheels = 0;                         // by lanes: two bits a track
  // A hand that records a wheel to these tracks, up to a frame of the block's clock.
  struct WheelHand {
    int tracks = 0;
    uint64_t until = 0;
  };
  std::array<WheelHand, 2> wheelHands;  // pitch bend, modulation
  bool lanesAreDue = false;             // something else has moved what they hold
  bool automationMoves = false;         // what changes now; under the engine lock
  // Messages that came while the engines were busy; played by whoever holds the lock next.
  iplug::SpscRing<iplug::IMidiMsg, 1024> waitingMidi;
  MissedControls missedControls;  // while a song renders
  MidiEventQueue comingMidi;      // of later frames
  int newestMidi = 0;             // frame of the newest message that no block has played
  Ensemble& ensemble;
  SongPlayer& song;  // which `project`, `player` and the like belong to
};

}  // namespace zarvine
