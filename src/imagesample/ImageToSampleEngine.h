#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <string>
#include <vector>

#include "framework/media/PictureDecoder.h"
#include "imagesample/EnergyField.h"
#include "imagesample/PictureSound.h"
#include "media/ImageSampleSettings.h"

namespace zarvine {

struct LoadedPicture {
  iplug::Picture picture;
  std::string path, error;  // one of them is ""; the error is a sentence
};

// It can take several seconds; any thread. `onPaper`: nothing stays transparent. Photos soon fail
// once `stop` is true, drawings don't look at it.
LoadedPicture LoadPicture(const std::string& path, bool onPaper,
                          const std::atomic<bool>* stop = nullptr);

// For the next one, which waits until this one has ended. Photos take hundreds of MB and can be
// stopped; drawings may never end.
std::chrono::seconds PatienceWithPicture(const std::string& path);

// Turns a picture into sound: first a field of energy, which is also what the user sees, then a
// sample made of it. It works in pieces of a few milliseconds, for windows that stay alive
// meanwhile. One thread at a time.
class ImageToSampleEngine {
 public:
  enum class Turn { Left, Right, Mirror, Flip };
  enum class Progress { Working, Done, Nothing };

  // Every failure leaves no picture, and a sentence in `error`.
  bool LoadImage(const std::string& path, std::string& error, bool onPaper = true);
  void SetImage(LoadedPicture loaded);  // that of a failure takes the present one away
  void TransformImage(Turn turn);
  void Orient(int orientation);  // of a picture just loaded; see ImageSampleSettings
  bool HasImage() const { return mPicture.width > 0; }
  const iplug::Picture& Source() const { return mPicture; }
  const std::string& SourcePath() const { return mSourcePath; }

  // The picture's energy in colours, `columns` by `rows` of them as the field limits them. False:
  // there is no image.
  bool BeginPreview(const ImageSampleSettings& settings, int columns, int rows);
  // Works for up to `budget` ms. Done: `picture` has the words of its pixels, red lowest.
  Progress StepPreview(double budget, std::vector<uint32_t>& picture);
  void StopPreview();
  bool IsPreviewing() const { return mIsPreviewing; }

  // The same field at the size that the settings ask for, at once.
  bool BeginAnalysis(const ImageSampleSettings& settings, std::string& error);
  bool Analyze(const ImageSampleSettings& settings, std::string& error);
  const EnergyField& Field() const { return mField; }

  bool BeginSound(const ImageSampleSettings& settings, std::string& error);
  Progress StepSound(std::string& error);
  void StopSound() { mSound.Stop(); }
  const std::vector<float>& Samples() const { return mSound.Samples(); }  // mono
  bool SaveWav(const std::string& path, const ImageSampleSettings& settings,
               std::string& error) const;

 private:
  void PaintRow(int row);

  std::string mSourcePath;
  iplug::Picture mPicture;
  EnergyField mField;
  PictureSound mSound;

  bool mIsPreviewing = false;
  float mContrast = 1;
  int mNextPaintedRow = 0;
  std::vector<uint32_t> mColours, mPainted;
};

// The orientation of a picture that had another one before it was turned.
int AfterTurn(int orientation, ImageToSampleEngine::Turn turn);

// The colours of energies 0..1, evenly spaced: dark blue, violet, white.
std::vector<uint32_t> EnergyColours(float contrast);

}  // namespace zarvine
