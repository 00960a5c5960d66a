/*
 * A press hands the slicer the best file that still exists: the oscillator's video, or else its
 * sample file, or else a WAV written there and then from the loaded sample. The button shows and
 * takes presses only while SampleMarks says that the oscillator plays a sample, as WaveButton asks
 * IsShown for both.
 */
#include "ui/oscillator/SamplerSlicerButton.h"

#include <algorithm>
#include <filesystem>

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void SamplerSlicerButton::OnMouseDown(float, float, const IMouseMod&) {
  Zarvine& plugin = PluginOf(*this);
  const auto media = plugin.media[size_t(mOscillator)].Get();
  std::error_code error;
  std::string source = media->samplePath;
  // With an error code, exists() does not throw: an empty or unreadable path counts as absent and
  // the next source is tried.
  if (IsVideoFileName(media->videoPath) && std::filesystem::exists(media->videoPath, error)) {
    source = media->videoPath;
  }
  if (!std::filesystem::exists(source, error)) {  // only the sound itself is left of it
    const std::string& folder = plugin.sampleFolders.userSamples;
    std::filesystem::create_directories(folder, error);
    // Oscillator 0 gets temp_slice_osc1.wav, the same name at each press. If the writing fails,
    // the slicer stays closed.
    source = folder + "/temp_slice_osc" + std::to_string(mOscillator + 1) + ".wav";
    if (!plugin.WriteOscillatorSampleWav(mOscillator, source)) return;
  }
  EditorOf(*this).OpenSampleSlicer(mOscillator, source);
}

bool SamplerSlicerButton::IsShown() const {
  return SampleMarks(PluginOf(*this), mOscillator).PlaysSample();
}

WaveButton::Face SamplerSlicerButton::GetFace() const { return PlainFace(kAccentColour); }

// A pair of scissors.
void SamplerSlicerButton::DrawIcon(IGraphics& g, const IColor& colour) {
  const float h = 0.42f * std::min(mRECT.Width(), mRECT.Height()), s = Scale();
  const float x = mRECT.CentreX(), y = mRECT.CentreY();
  for (const float side : {-1.0f, 1.0f}) {
    g.DrawCircle(colour, x + side * 0.38f * h, y + 0.5f * h, 0.22f * h, 1.2f * s);
    g.DrawLine(colour, x + side * 0.28f * h, y + 0.32f * h, x - side * 0.45f * h, y - 0.72f * h,
               1.3f * s);
  }
  g.FillCircle(colour, x, y - 0.05f * h, 1.2f * s);
}

}  // namespace zarvine
