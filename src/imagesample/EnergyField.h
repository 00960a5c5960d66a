#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "framework/media/PictureDecoder.h"
#include "imagesample/PictureTone.h"
#include "media/ImageSampleSettings.h"

namespace zarvine {

// Quiet places become silent, the rest is spread: 0..1 to 0..1.
float SoftEnergyCurve(float value, float contrast);

// What a picture lets sound: a grid of columns (time) by rows (frequency, the highest at the top).
// It is built in pieces, and a change of the settings repeats only the stages that it reaches.
class EnergyField {
 public:
  static constexpr int kFewestColumns = 48, kMostColumns = 2048;
  static constexpr int kFewestRows = 24, kMostRows = 1024;

  enum Stage {
    kIdle,
    kSizeColours,
    kResample,
    kSizeFill,
    kTone,
    kSizeGradient,
    kFindGradient,
    kSizeEnergy,
    kShape,
    kSizeScratch,
    kBlurRows,
    kBlurColumns,
    kLevel,
    kWhole,
  };

  void Forget();  // the picture has changed
  void Begin(const ImageSampleSettings& settings, int columns, int rows);  // sizes are limited
  // Works on until the steady time `until`, at least a row; true when the field is whole.
  bool Step(const iplug::Picture& picture, int64_t until);
  void Stop() { mStage = kIdle; }

  Stage GetStage() const { return mStage; }
  bool IsWhole() const { return mStage == kWhole; }
  int Columns() const { return mColumns; }
  int Rows() const { return mRows; }
  float Peak() const { return mPeak; }
  const float* Row(int row) const { return RowOf(mEnergy, row); }

  // Between the cells; places outside count as the border. The direction in which it gets
  // brighter is in radians.
  float Energy(float column, float row) const { return Read(mEnergy, column, row); }
  float Direction(float column, float row) const { return Read(mDirection, column, row); }

 private:
  struct Tone {
    float exposureEv = 0, contrast = 1, hueShift = 0;
    int mode = 0;
    bool operator==(const Tone&) const = default;
  };
  struct Shape {
    float depth = 0;
    bool negative = false;
    bool operator==(const Shape&) const = default;
  };
  Tone WantedTone() const;
  Shape WantedShape() const;

  // Fresh memory takes a while when it is first touched: the rows do that as they are written.
  struct Cells {
    std::unique_ptr<float[]> values;
    size_t size = 0;
    float* data() const { return values.get(); }
    float& operator[](size_t i) const { return values[i]; }
  };
  void Resize(Cells& cells, size_t perCell = 1);
  float* RowOf(const Cells& cells, int row) const {
    return cells.data() + size_t(row) * size_t(mColumns);
  }
  // Does a stage from the next row on; true when the last one is done.
  template <typename Work>
  bool DoRows(int64_t until, Work&& work);

  // What the stages do to each row.
  void SizeColours(const iplug::Picture& picture);
  void Resample(const iplug::Picture& picture, int row);
  void AverageDown(const iplug::Picture& picture, int row);
  void FindForeground(const ColourChange& change, int row);
  void FindGradient(int row);
  void ShapeEnergy(int row);
  void BlurAlongRow(int row);
  void BlurAcrossRows(int row);
  void QuietenNoise(int row);

  float Read(const Cells& cells, float column, float row) const;

  Stage mStage = kIdle;
  ImageSampleSettings mSettings;
  int mColumns = 0, mRows = 0;
  int mNextRow = 0;
  float mPeak = 0;
  ToneColour mBackground;

  // What the buffers hold; none: nothing of use.
  bool mHasColours = false;
  std::optional<Tone> mTone;
  std::optional<Shape> mShape;

  // Red, green and blue of each cell, or of the parts of it: a thin line has to be told from its
  // background before it is mixed with that.
  Cells mColours;
  int mPartsX = 1, mPartsY = 1;
  Cells mFill;      // how much of it is foreground
  Cells mGradient;  // squared
  Cells mDirection, mEnergy, mScratch;
};

}  // namespace zarvine
