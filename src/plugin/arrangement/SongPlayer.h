#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "dsp/Slots.h"
#include "dsp/StereoBuffer.h"
#include "plugin/Metronome.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/arrangement/ArrangementPlayer.h"
#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/PlayingTrack.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

class EditorRequests;
class ZarvineDSP;

// What the song knows of a block.
struct SongBlock {
  int frames = 0;
  double tempo = 120;              // BPM, that plays
  double sampleRate = 0;           // Hz
  bool rendering = false;          // into a file: nobody counts in, clicks or records
  bool leads = true;               // the engines follow its beat
  bool oscillatorsSoloed = false;  // some of them
  double inputLatency = 0;         // seconds until what is sung to it comes in
};

// The arrangement as it plays: its notes and sounds, the clicks beside it, and what is recorded to
// it. Under the engine lock, except where a member says otherwise.
//
// In each block: Advance, RecordInput, RenderAudio for the input side and for the outputs,
// RenderClicks.
class SongPlayer {
 public:
  using PlayNote = std::function<void(const LaneNote& note, int offset)>;
  // Shows the sound of an audio track; null is silence.
  using Show = std::function<void(int track, const double* left, const double* right, float peak)>;
  // The sample of a clip's file, or null.
  using FindSample = std::function<std::shared_ptr<const ClipSample>(const std::string& path)>;

  SongPlayer(std::array<ZarvineDSP, kOscillators>& engines, EditorRequests& requests,
             PlayNote playNote, Show show, FindSample find);

  void Start(double beat, int delay);  // in frames
  void Publish();                      // to `transport`, after changes
  // The engines fall silent with a reset; what should sound starts again after it.
  void Resync(int blockSize);
  void FitBuffers(int frames);
  void Silence();  // the clips were never heard
  void SetMicArmed(bool armed);
  void SetRecording(bool on);

  void Advance(const SongBlock& block);
  void RecordInput(const double* left, const double* right);
  // Adds the clips of the first track, "MIC SC", or of all others; the outputs may be null.
  void RenderAudio(double* left, double* right, bool inputSide);
  bool IsHeard() const { return mSplices[0].IsHeard(); }    // clips, at the outputs
  void RenderClicks(double* left, double* right, int key);  // they follow the scale's root

  const FindSample findSample;  // any thread but the audio thread
  ProjectSnapshot project;      // as it is edited, and usually plays
  // What plays instead while a song renders; null otherwise.
  std::unique_ptr<ProjectSnapshot> rendered;
  uint64_t renderedRevision = 0;
  const ProjectSnapshot& Played() const { return rendered ? *rendered : project; }
  ArrangementPlayer player;
  std::vector<PlayingTrack> tracks{1};  // one for each audio track
  Transport transport;
  RecordedMidi recordedMidi;
  MicTakes micTakes;
  Metronome metronome;

 private:
  void EndCountIn();
  bool RenderTrack(int t, const BeatBlock& beats, bool anySolo, SpliceFade& splices);

  std::array<ZarvineDSP, kOscillators>& mEngines;
  EditorRequests& mRequests;
  Show mShow;
  SongBlock mBlock;
  StereoBuffer mTrack, mClips;  // one of the audio tracks, and all of them
  SpliceFade mSplices[2];       // of the outputs and the input side
  bool mAnySolo = false;        // when clips were last heard
  int mStillSung = 0;           // frames that come in after a take
};

}  // namespace zarvine
