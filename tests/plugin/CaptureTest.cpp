#include <gtest/gtest.h>

#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/Capture.h"
#include "plugin/LiveRecording.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

class CaptureTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
};

TEST_F(CaptureTest, PicturesOfAnOscillatorKnowWhereItsCyclesStart) {
  synth.waveforms.wantedOscillators = 1;
  host.Note(69, 100);
  host.Render(9600);
  const LiveWaveformRing& ring = synth.waveforms.oscillators[0];
  EXPECT_EQ(ring.FramesWritten(), 9600u);
  EXPECT_NEAR(ring.MarkerA() - ring.MarkerB(), 48000 / 440.0, 1);
  EXPECT_EQ(synth.waveforms.oscillators[1].FramesWritten(), 0u);
  const auto value = [&](double frame) {
    return (int(ring.Packed(uint64_t(frame)) & 0xffff) - 32767) / 32767.0;
  };
  EXPECT_NEAR(value(ring.MarkerA()), 0, 0.03);
  EXPECT_GT(value(ring.MarkerA() + 27), 0.1) << "it rises";
}

TEST_F(CaptureTest, TheOutputTravelsWithTheSamplesPlayhead) {
  std::vector<float> wave(48000);
  for (size_t i = 0; i < wave.size(); ++i) wave[i] = float(std::sin(double(i) * 0.05));
  synth.engines[0].sample.Set(std::make_shared<SampleBuffer>(wave, 48000));
  synth.HostSetParameter(kSlotWaveform, synth.GetParam(kSlotWaveform)->Normalize(kWaveSample));
  synth.capture.output.Resize(48000);
  synth.capture.positionOscillator = 0;
  host.Render(256);
  synth.capture.positionWanted = true;
  host.Note(69, 100);
  const Sound sound = host.Render(9600);
  std::vector<float> captured, markers;
  const size_t frames = synth.capture.output.Drain(captured, &markers);
  ASSERT_GE(frames, 9600u);
  float last = -1;
  int moving = 0;
  for (size_t i = frames - 4800; i < frames; ++i) {
    EXPECT_EQ(captured[2 * i], float(sound.channels[0][9600 - frames + i]));
    moving += markers[i] > last;
    last = markers[i];
  }
  EXPECT_GT(moving, 4700);
}

TEST_F(CaptureTest, ARecordingTakesTheOutputUntilItIsFull) {
  synth.recording.samples.resize(2 * 6000);
  synth.recording.armed = true;
  host.Note(69, 100);
  const Sound sound = host.Render(4800);
  EXPECT_EQ(synth.recording.written, 9600u);
  for (size_t i = 0; i < 4800; ++i) {
    ASSERT_EQ(synth.recording.samples[2 * i], float(sound.channels[0][i]));
    ASSERT_EQ(synth.recording.samples[2 * i + 1], float(sound.channels[1][i]));
  }
  host.Render(4800);
  EXPECT_FALSE(synth.recording.armed);
  EXPECT_EQ(synth.recording.written, 12000u);
}

TEST_F(CaptureTest, AnInputThatIsNoNumberIsSilence) {
  synth.capture.micEnabled = true;
  synth.recording.samples.resize(2 * 1000);
  synth.recording.armed = true;
  host.Input({48000, {{0.5, NAN, 0.25}, {INFINITY, 0.5, 0.5}}});
  host.Render(100, 100);
  EXPECT_EQ(synth.capture.levels[kTrackMeter], 0.5f);
  for (float sample : synth.recording.samples) ASSERT_TRUE(std::isfinite(sample));
}

}  // namespace
}  // namespace zarvine
