/*
 * Plays a plug-in as a host would and measures what its blocks cost. MIDI and changes wait in maps
 * keyed by absolute frame; Render() cuts the time into blocks, and RenderBlock() applies due
 * changes, gathers MIDI and input, calls the plug-in and moves the position on. Calls from the
 * plug-in back to the host are logged in order.
 */
#include "support/TestHost.h"

#include <time.h>

#include <algorithm>
#include <cmath>

#include "framework/core/UiLoop.h"
#include "support/AllocationCounter.h"
#include "support/LockCounter.h"

using iplug::IMidiMsg;

namespace {
// Only the ends that Note() schedules itself rank first; a note-off given to Midi() is kOther and
// keeps its order of insertion.
enum { kNoteEnd, kOther };  // the order at one frame

// What this thread has worked: others on its core don't count, and it goes on while the plug-in's
// own time stands still.
double ThreadSeconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}
}  // namespace

TestHost::TestHost(iplug::Deliverable kind, double sampleRate, int blockSize)
    : mKind(kind), mSampleRate(sampleRate), mBlockSize(blockSize) {}

TestHost::~TestHost() {
  // Closes the editor while the log and the clock still exist.
  if (mPlugin) mPlugin->CloseEditor();
}

void TestHost::ConnectAll() {
  const iplug::PluginConfig& config = mPlugin->Config();
  Connect(config.ChannelCount(true), config.ChannelCount(false));
}

void TestHost::Connect(int inputs, int outputs) {
  mInputs = inputs;
  mOutputs = outputs;
  mPlugin->HostReset(mSampleRate, mBlockSize, inputs, outputs);
  mPlugin->SetMicInputState(inputs > 0);
}

void TestHost::Note(int key, int velocity, int64_t at, int64_t length) {
  Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, key, velocity), at);
  if (length <= 0) return;
  mMidi.insert(
      {{mPosition + at + length, kNoteEnd}, IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0)});
}

void TestHost::Midi(IMidiMsg message, int64_t at) {
  mMidi.insert({{mPosition + at, kOther}, message});
}

void TestHost::Automate(int param, double normalised, int64_t at) {
  Schedule(at, [=, this] { mPlugin->HostSetParameter(param, normalised); });
}

void TestHost::Schedule(int64_t at, std::function<void()> change) {
  mChanges.insert({mPosition + at, std::move(change)});
}

// The end is exclusive, so + 1 includes the present frame.
void TestHost::ApplyDue() { ApplyChanges(mPosition + 1); }

void TestHost::ApplyChanges(int64_t end) {
  while (!mChanges.empty() && mChanges.begin()->first < end) {
    // The entry leaves the map before it runs, so a change may schedule others; those due before
    // the end still run in this loop.
    mChanges.extract(mChanges.begin()).mapped()();
  }
}

void TestHost::Input(Sound sound) {
  mInput = std::move(sound);
  mInputStart = mPosition;
}

bool TestHost::RequestResize(int width, int height) {
  calls.push_back({Call::Resize, width, double(height)});
  return allowsResize;
}

Sound TestHost::Render(int frames, int blockSize) {
  if (blockSize <= 0) blockSize = mBlockSize;
  Sound sound;
  sound.rate = mSampleRate;
  sound.channels.assign(size_t(mOutputs), std::vector<double>(size_t(frames)));
  for (int start = 0; start < frames; start += blockSize) {
    RenderBlock(sound, start, std::min(blockSize, frames - start));
  }
  return sound;
}

void TestHost::RenderBlock(Sound& sound, int start, int frames) {
  const int64_t end = mPosition + frames;
  // A change due inside the block takes effect from its start: with blocks of 256, one for frame
  // 300 runs before frame 256.
  ApplyChanges(end);
  std::vector<IMidiMsg> midi;
  while (!mMidi.empty() && mMidi.begin()->first.first < end) {
    midi.push_back(mMidi.begin()->second);
    midi.back().offset = int32_t(mMidi.begin()->first.first - mPosition);
    mMidi.erase(mMidi.begin());
  }

  const std::vector<double> silence(static_cast<size_t>(frames));
  std::vector<std::vector<double>> input(static_cast<size_t>(mInputs), silence);
  const int64_t played = mPosition - mInputStart;
  for (size_t c = 0; c < std::min(input.size(), mInput.channels.size()); ++c) {
    // With 1000 frames of input, 768 of them played, a block of 256 copies 232 and leaves 24
    // silent. Once the input is used up, nothing is copied and the iterator stays at the
    // beginning.
    const int left = int(std::clamp<int64_t>(mInput.Frames() - played, 0, frames));
    std::copy_n(mInput.channels[c].begin() + (left > 0 ? played : 0), left, input[c].begin());
  }
  std::vector<double*> inputs, outputs;
  for (auto& channel : input) inputs.push_back(channel.data());
  for (int c = 0; c < mOutputs; ++c) {
    outputs.push_back(mLeftOut.contains(c) ? nullptr : sound.channels[size_t(c)].data() + start);
  }

  // Counting starts after the buffers above are built, so their allocations aren't charged to the
  // plug-in.
  const AllocationCounter heap;
  const LockCounter waits;
  const double before = ThreadSeconds();
  mPlugin->HostBlock(inputs.data(), outputs.data(), frames, midi.data(), int(midi.size()),
                     time ? &*time : nullptr);
  mWork.seconds += ThreadSeconds() - before;
  mWork.allocations += heap.Allocations();
  mWork.frees += heap.Frees();
  mWork.locks += waits.Locks();

  const double seconds = frames / mSampleRate;
  // Moves on after the block, so the plug-in saw the beat at its start. At tempo 120, 256 frames
  // at 48000 Hz add about 0.0107 beats.
  if (time && time->playing) time->beatPosition += seconds * time->tempo / 60;
  mPosition = end;
  // Rendering on another thread leaves the fake clock where it is.
  if (iplug::IsUiThread()) mClock.Advance(std::llround(seconds * 1e9));
}
