#include "imagesample/ImageToSampleEngine.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>
#include <new>

#include "framework/core/Clock.h"
#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "media/MediaPaths.h"
#include "media/WavExport.h"

namespace zarvine {

namespace {

constexpr int kLongestSide = 2048;  // pixels
constexpr int64_t kForever = std::numeric_limits<int64_t>::max();
constexpr double kSoundBudget = 6;                     // ms
constexpr uintmax_t kLargestPictureFile = 512u << 20;  // no camera writes as much

int64_t After(double ms) { return iplug::Now() + int64_t(ms * 1e6); }

bool IsSvg(const std::string& path) {
  return iplug::ToLowerAscii(std::filesystem::path(path).extension().string()) == ".svg";
}

// A sentence when there is none.
std::string ReadPicture(const std::string& path, iplug::Ground ground,
                        const std::atomic<bool>* stop, iplug::Picture& picture) {
  if (path.empty()) return "No image was selected.";
  if (!IsImageFile(path)) {
    return "Unsupported image type. Use JPEG/JPG/JPE/JFIF, PNG, HEIF, HEIC, or SVG.";
  }
  const bool isSvg = IsSvg(path);
  std::error_code ignored;
  const uintmax_t size = std::filesystem::file_size(path, ignored);
  std::string file;
  if (ignored || size > kLargestPictureFile || !iplug::ReadWholeFile(path, file)) {
    if (isSvg && !ignored && size > kLargestPictureFile) {
      return "The SVG file is empty or too large.";
    }
    return isSvg ? "The SVG file could not be opened." : "The system could not decode this image.";
  }
  if (isSvg && (file.empty() || file.size() > 32u << 20)) {
    return "The SVG file is empty or too large.";
  }
  const std::span bytes(reinterpret_cast<const uint8_t*>(file.data()), file.size());
  auto decoded =
      isSvg ? iplug::DecodeSvg(bytes, kLongestSide, ground)
            : iplug::DecodePicture(bytes, kLongestSide, ground, iplug::FreeMemoryAndSwap(), stop);
  if (!decoded) {
    return isSvg ? "The SVG does not contain a renderable image."
                 : "The system could not decode this image.";
  }
  picture = std::move(*decoded);
  return {};
}

}  // namespace

LoadedPicture LoadPicture(const std::string& path, bool onPaper, const std::atomic<bool>* stop) {
  LoadedPicture loaded;
  const iplug::Ground ground = onPaper ? iplug::Ground::kPaper : iplug::Ground::kNothing;
  try {
    loaded.error = ReadPicture(path, ground, stop, loaded.picture);
  } catch (const std::bad_alloc&) {
    loaded.error = "There is not enough memory for this image.";
  }
  if (loaded.error.empty()) loaded.path = path;
  return loaded;
}

std::chrono::seconds PatienceWithPicture(const std::string& path) {
  return std::chrono::seconds(IsSvg(path) ? 2 : 20);
}

bool ImageToSampleEngine::LoadImage(const std::string& path, std::string& error, bool onPaper) {
  LoadedPicture loaded = LoadPicture(path, onPaper);
  error = loaded.error;
  SetImage(std::move(loaded));
  return error.empty();
}

void ImageToSampleEngine::SetImage(LoadedPicture loaded) {
  mSound.Clear();
  mField.Forget();
  mIsPreviewing = false;
  mPicture = std::move(loaded.picture);
  mSourcePath = std::move(loaded.path);
}

void ImageToSampleEngine::TransformImage(Turn turn) {
  if (!HasImage()) return;
  const int width = mPicture.width, height = mPicture.height;
  const bool isQuarter = turn == Turn::Left || turn == Turn::Right;
  iplug::Picture turned{isQuarter ? height : width, isQuarter ? width : height, {}};
  turned.rgba.resize(mPicture.rgba.size());
  uint8_t* to = turned.rgba.data();
  for (int row = 0; row < turned.height; ++row) {
    for (int column = 0; column < turned.width; ++column, to += 4) {
      int x = column, y = row;
      switch (turn) {
        case Turn::Left:
          x = width - 1 - row, y = column;
          break;
        case Turn::Right:
          x = row, y = height - 1 - column;
          break;
        case Turn::Mirror:
          x = width - 1 - column;
          break;
        case Turn::Flip:
          y = height - 1 - row;
          break;
      }
      std::copy_n(mPicture.rgba.data() + (size_t(y) * size_t(width) + size_t(x)) * 4, 4, to);
    }
  }
  mPicture = std::move(turned);
  mSound.Clear();
  mField.Forget();
  mIsPreviewing = false;
}

void ImageToSampleEngine::Orient(int orientation) {
  if (orientation & 4) TransformImage(Turn::Mirror);
  for (int i = 0; i < (orientation & 3); ++i) TransformImage(Turn::Right);
}

int AfterTurn(int orientation, ImageToSampleEngine::Turn turn) {
  using Turn = ImageToSampleEngine::Turn;
  const int turns = orientation & 3, mirrored = orientation & 4;
  switch (turn) {
    case Turn::Left:
      return mirrored | ((turns + 3) & 3);
    case Turn::Right:
      return mirrored | ((turns + 1) & 3);
    case Turn::Mirror:  // turns before it count the other way round
      return (mirrored ^ 4) | (-turns & 3);
    case Turn::Flip:
      return (mirrored ^ 4) | ((2 - turns) & 3);
  }
  return orientation;
}

bool ImageToSampleEngine::BeginPreview(const ImageSampleSettings& settings, int columns, int rows) {
  if (!HasImage() || columns < 1 || rows < 1) return false;
  mSound.Stop();  // it reads the field
  mField.Begin(settings, columns, rows);
  mContrast = settings.contrast;
  mNextPaintedRow = 0;
  mIsPreviewing = true;
  return true;
}

auto ImageToSampleEngine::StepPreview(double budget, std::vector<uint32_t>& picture) -> Progress {
  if (!mIsPreviewing) return Progress::Nothing;
  const int64_t until = After(std::clamp(budget, 1.0, 12.0));
  if (!mField.Step(mPicture, until)) return Progress::Working;
  if (mNextPaintedRow == 0) {
    mColours = EnergyColours(mContrast);
    mPainted.clear();
    mPainted.reserve(size_t(mField.Columns()) * size_t(mField.Rows()));
  }
  while (mNextPaintedRow < mField.Rows()) {
    PaintRow(mNextPaintedRow++);
    if (mNextPaintedRow < mField.Rows() && iplug::Now() >= until) return Progress::Working;
  }
  picture.swap(mPainted);
  mIsPreviewing = false;
  return Progress::Done;
}

void ImageToSampleEngine::StopPreview() {
  if (mIsPreviewing && !mField.IsWhole()) mField.Stop();
  mIsPreviewing = false;
}

void ImageToSampleEngine::PaintRow(int row) {
  const float* energy = mField.Row(row);
  const float scale = float(mColours.size() - 1) / std::max(mField.Peak(), 1e-6f);
  for (int i = 0; i < mField.Columns(); ++i) {
    mPainted.push_back(mColours[std::min(size_t(energy[i] * scale + 0.5f), mColours.size() - 1)]);
  }
}

std::vector<uint32_t> EnergyColours(float contrast) {
  std::vector<uint32_t> colours(4096);
  for (size_t i = 0; i < colours.size(); ++i) {
    const float energy = float(i) / float(colours.size() - 1);
    const float bright = std::pow(SoftEnergyCurve(energy, contrast), 0.65f);
    const auto byte = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255); };
    colours[i] = byte(1.7f * bright) | byte(1.2f * bright - 0.1f) << 8 |
                 byte(0.75f * bright + 0.25f) << 16 | 255u << 24;
  }
  return colours;
}

bool ImageToSampleEngine::BeginAnalysis(const ImageSampleSettings& settings, std::string& error) {
  mSound.Stop();
  mIsPreviewing = false;
  if (!HasImage()) {
    error = "No image is loaded.";
    return false;
  }
  mField.Begin(settings, settings.columns, settings.rows);
  return true;
}

bool ImageToSampleEngine::Analyze(const ImageSampleSettings& settings, std::string& error) {
  if (!BeginAnalysis(settings, error)) return false;
  while (!mField.Step(mPicture, kForever)) {
  }
  return true;
}

bool ImageToSampleEngine::BeginSound(const ImageSampleSettings& settings, std::string& error) {
  error.clear();
  if (!Analyze(settings, error)) return false;  // at once when nothing has changed
  return mSound.Begin(mField, settings, error);
}

auto ImageToSampleEngine::StepSound(std::string& error) -> Progress {
  if (!mSound.IsUnderWay()) {
    error = "Sound generation has not been started.";
    return Progress::Nothing;
  }
  return mSound.Step(mField, After(kSoundBudget)) ? Progress::Done : Progress::Working;
}

bool ImageToSampleEngine::SaveWav(const std::string& path, const ImageSampleSettings& settings,
                                  std::string& error) const {
  if (path.empty() || Samples().empty() || mSound.IsUnderWay()) {
    error = "There is no synthesized audio to save.";
    return false;
  }
  if (!WriteWav16(path, Samples(), 1, std::clamp(settings.sampleRate, 8000, 192'000), 1)) {
    error = "The WAV file could not be written completely.";
    return false;
  }
  return true;
}

}  // namespace zarvine
