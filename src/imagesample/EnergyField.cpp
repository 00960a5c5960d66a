/*
 * Turns a picture into a grid of energies, in stages that can be interrupted after a row. Begin
 * compares the wanted settings with what the buffers hold and picks the earliest stage that must
 * be repeated; Step then runs on from there until its time is up. Colours become foreground
 * values, those become gradients, and either of the two is shaped into energy, blurred and cleared
 * of noise. Colours, tone and shape are marked as held only once their last row is done, so an
 * interrupted run is never mistaken for a finished one.
 */
#include "imagesample/EnergyField.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "framework/core/Clock.h"

namespace zarvine {

namespace {

// A peak no higher than this counts as silence, which also keeps QuietenNoise from dividing by
// zero.
constexpr float kSilence = 1e-6f;

float Clamp01(float value) { return std::clamp(value, 0.0f, 1.0f); }

// What lies above a noise floor, spread to 0..1 again.
float Above(float value, float floor) {
  // With a floor of 0.2, 0.6 becomes 0.4 / 0.8 = 0.5. The lower limit keeps the divisor above zero
  // when the floor is near 1.
  return Clamp01((value - floor) / std::max(1 - floor, 1e-5f));
}

// Outlines get as loud as they are steep, bent towards 1 the more the deeper.
float ShapeOutline(float squaredGradient, float depth, float excess) {
  // The Sobel sum across a straight edge from 0 to 1 is 4, so a quarter of the root makes that
  // edge 1.
  const float steep = std::min(std::sqrt(std::max(squaredGradient, 0.0f)) * 0.25f, 1.0f);
  const float above = Above(steep, std::min(0.048f * excess + 0.035f, 0.38f));
  if (above <= 0) return 0;
  const auto bend = [](float x) { return x / std::sqrt(x * x + 1); };
  const float full = 0.65f * depth;
  // Dividing by the bend of the full value keeps 1 at 1 for any depth. With depth 4 and no excess,
  // 0.5 rises to about 0.81.
  return Clamp01(bend(full * std::pow(above, 1.15f + 0.35f * excess)) / bend(full));
}

float ShapeFill(float fill, float depth, float excess) {
  if (fill <= 0) return 0;
  // Without excess, depth 1 leaves the fill as it is, and depth 2 lifts 0.5 to 1 - 0.5 * 0.5 =
  // 0.75.
  return Clamp01(1 - std::pow(1 - std::pow(Clamp01(fill), 1 + 0.25f * excess), depth));
}

float ShapeFieldValue(const ImageSampleSettings& settings, float fill, float squaredGradient) {
  // The least depth keeps the divisor in ShapeOutline away from zero.
  const float depth = std::max(settings.depth, 0.125f), excess = ContrastExcess(settings.contrast);
  const float value = settings.mode == 1 ? ShapeFill(fill, depth, excess)
                                         : ShapeOutline(squaredGradient, depth, excess);
  if (!settings.negativeGamma) return value;
  // Inverting turns faint remains into nearly full cells and full cells into faint ones; the floor
  // then silences the latter.
  return Above(Clamp01(1 - value), std::min(0.03f * excess + 0.02f, 0.25f));
}

// What a cell reads along one side of the picture: all that it covers, or between the two nearest
// pixels where it is smaller than one. The shares add up to 1.
template <typename Take>
void ReadAlong(int cell, int cells, int pixels, Take&& take) {
  const float size = float(pixels) / float(cells);
  if (size <= 1) {
    // Centres are matched to centres: with 4 pixels for 8 cells, cell 3 reads at 3.5 * 0.5 - 0.5 =
    // 1.25, which is 0.75 of pixel 1 and 0.25 of pixel 2.
    const float at = std::clamp((float(cell) + 0.5f) * size - 0.5f, 0.0f, float(pixels - 1));
    const int first = int(at);
    take(first, 1 - (at - float(first)));
    // At the last pixel the remainder is 0, so leaving out its missing neighbour loses nothing.
    if (first + 1 < pixels) take(first + 1, at - float(first));
    return;
  }
  const float from = float(cell) * size, to = std::min(from + size, float(pixels));
  for (int i = int(from); float(i) < to; ++i) {
    // With 10 pixels for 4 cells, cell 1 covers 2.5 to 5: pixel 2 has a share of 0.2, pixels 3 and
    // 4 have 0.4 each.
    take(i, (std::min(to, float(i + 1)) - std::max(from, float(i))) / size);
  }
}

}  // namespace

float SoftEnergyCurve(float value, float contrast) {
  const float excess = ContrastExcess(contrast);
  const float floor = std::min(0.028f * excess + 0.018f, 0.22f);
  value = Clamp01(value);
  // 0 stays 0 and 1 stays 1 at any contrast, which is what lets QuietenNoise keep the peak.
  return value <= floor ? 0 : std::pow(Above(value, floor), 1 + 0.18f * excess);
}

// Drops the claims about the buffers but not their memory, which Resize can use again if the size
// still fits.
void EnergyField::Forget() {
  mStage = kIdle;
  mHasColours = false;
  mTone.reset();
  mShape.reset();
}

// Shaping reads the mode and the contrast too. They need no place in Shape, because Begin drops
// the shape whenever the tone changes.
EnergyField::Tone EnergyField::WantedTone() const {
  return {mSettings.exposureEv, mSettings.contrast, mSettings.hueShift, mSettings.mode};
}

EnergyField::Shape EnergyField::WantedShape() const {
  return {mSettings.depth, mSettings.negativeGamma};
}

void EnergyField::Begin(const ImageSampleSettings& settings, int columns, int rows) {
  columns = std::clamp(columns, kFewestColumns, kMostColumns);
  rows = std::clamp(rows, kFewestRows, kMostRows);
  // Has to be compared before the old settings are overwritten on the next line.
  const bool isReadAnew = settings.averages != mSettings.averages;
  mSettings = settings;
  mNextRow = 0;
  if (!mHasColours || isReadAnew || columns != mColumns || rows != mRows) {
    // Forget sets the stage to idle, so the stage is chosen after it.
    Forget();
    mColumns = columns;
    mRows = rows;
    mStage = kSizeColours;
  } else if (mTone != WantedTone()) {
    mTone.reset();
    mShape.reset();
    mStage = kSizeFill;
  } else if (mShape != WantedShape()) {
    mShape.reset();
    mStage = kSizeEnergy;
  } else {
    // Nothing has changed: with mShape set, the next Step goes straight from here to kWhole and
    // leaves the energy alone.
    mStage = kLevel;
  }
}

void EnergyField::Resize(Cells& cells, size_t perCell) {
  const size_t size = size_t(mColumns) * size_t(mRows) * perCell;
  // Old contents are not carried over and new memory is uninitialised, so a stage must write each
  // cell before a later one reads it.
  if (cells.size != size) cells = {std::make_unique_for_overwrite<float[]>(size), size};
}

template <typename Work>
bool EnergyField::DoRows(int64_t until, Work&& work) {
  while (mNextRow < mRows) {
    work(mNextRow++);
    // The clock is read after the row, so even a call that comes too late gets one row done and
    // the field is finished in the end.
    if (iplug::Now() >= until) break;
  }
  if (mNextRow < mRows) return false;
  mNextRow = 0;
  // The next stage is simply the next enumerator, so the order of Stage is the order of the work.
  // Returning true lets Step go on with it at once.
  mStage = Stage(mStage + 1);
  return true;
}

bool EnergyField::Step(const iplug::Picture& picture, int64_t until) {
  // Exposure is in stops, so +1 doubles the factor; the hue shift goes from degrees to a share of
  // the full turn.
  const ColourChange change{std::exp2(mSettings.exposureEv), mSettings.contrast,
                            mSettings.hueShift / 360};
  bool goesOn = true;
  while (goesOn && mStage != kWhole && mStage != kIdle) {
    switch (mStage) {
      case kSizeColours:
        SizeColours(picture);
        mStage = kResample;
        break;
      case kResample:
        goesOn = DoRows(until, [&](int row) { Resample(picture, row); });
        // DoRows leaves kResample only after the last row, so half a set of colours never counts
        // as held.
        mHasColours = mStage != kResample;
        break;
      case kSizeFill:
        Resize(mFill);
        mStage = kTone;
        break;
      case kTone:
        // The estimate must come before the first row, because all rows of a pass are measured
        // against the same background.
        if (mNextRow == 0) mBackground = EstimateBackgroundColor(picture, change);
        goesOn = DoRows(until, [&](int row) { FindForeground(change, row); });
        break;
      case kSizeGradient:
        Resize(mDirection);
        Resize(mGradient);
        mStage = kFindGradient;
        break;
      case kFindGradient:
        goesOn = DoRows(until, [&](int row) { FindGradient(row); });
        // The tone covers fill and gradient together, so it is recorded only once the gradient is
        // done as well.
        if (mStage != kFindGradient) mTone = WantedTone();
        break;
      case kSizeEnergy:
        Resize(mEnergy);
        mStage = kShape;
        break;
      case kShape:
        goesOn = DoRows(until, [&](int row) { ShapeEnergy(row); });
        break;
      case kSizeScratch:
        Resize(mScratch);
        mStage = kBlurRows;
        break;
      case kBlurRows:
        goesOn = DoRows(until, [&](int row) { BlurAlongRow(row); });
        break;
      case kBlurColumns:
        // The peak is gathered over all the rows, possibly in several calls to Step, so it is
        // cleared only before the first.
        if (mNextRow == 0) mPeak = 0;
        goesOn = DoRows(until, [&](int row) { BlurAcrossRows(row); });
        break;
      case kLevel:
        // A set mShape means that the energy has already been through the curve; a second pass
        // would thin it further. If this stage is broken off, mShape is still empty and Begin goes
        // back to kSizeEnergy instead of going on with half-treated rows.
        if (mShape || mPeak <= kSilence)
          mStage = kWhole;
        else
          goesOn = DoRows(until, [&](int row) { QuietenNoise(row); });
        if (mStage == kWhole) mShape = WantedShape();
        break;
      case kIdle:
      case kWhole:
        break;
    }
  }
  return mStage == kWhole;
}

void EnergyField::SizeColours(const iplug::Picture& picture) {
  constexpr float kMostParts = 1'200'000;  // of the whole grid: more take too long
  // Shares the limit evenly between both sides. For 400 by 300 cells it is the root of 10, about
  // 3.16, so a picture 1600 wide gets 3 parts a cell rather than 4. On the largest grid it falls
  // below 1 and is raised to 1.
  const float most = std::sqrt(kMostParts / float(mColumns) / float(mRows));
  const auto parts = [&](int pixels, int cells) {
    const float wanted = mSettings.averages ? float(pixels) / float(cells) : 1;
    return int(std::clamp(wanted, 1.0f, std::clamp(most, 1.0f, 8.0f)));
  };
  mPartsX = parts(picture.width, mColumns);
  mPartsY = parts(picture.height, mRows);
  Resize(mColours, size_t(3 * mPartsX * mPartsY));
}

void EnergyField::Resample(const iplug::Picture& picture, int row) {
  const bool isSmaller = picture.width > mColumns || picture.height > mRows;
  if (isSmaller && mSettings.averages) {
    for (int part = 0; part < mPartsY; ++part) AverageDown(picture, row * mPartsY + part);
    return;
  }
  const float y = (float(row) + 0.5f) / float(mRows) * float(picture.height) - 0.5f;
  // There is one part a cell here, as SizeColours picks more only where averages are wanted and
  // the picture is larger than the grid. That is why a row takes mColumns * 3 values.
  float* to = mColours.data() + size_t(row) * size_t(mColumns) * 3;
  for (int column = 0; column < mColumns; ++column, to += 3) {
    const float x = (float(column) + 0.5f) / float(mColumns) * float(picture.width) - 0.5f;
    const ToneColour colour = SampleImageBilinear(picture, x, y);
    to[0] = colour.red, to[1] = colour.green, to[2] = colour.blue;
  }
}

// Here a row is a row of parts, of which each grid row has mPartsY. The picture is averaged
// downwards into one row of means first and then along that row.
void EnergyField::AverageDown(const iplug::Picture& picture, int row) {
  const int columns = mColumns * mPartsX;
  constexpr size_t kPixel = 4;
  const size_t rowBytes = size_t(picture.width) * kPixel;
  std::vector<float> means(rowBytes);  // of the picture's rows
  ReadAlong(row, mRows * mPartsY, picture.height, [&](int from, float share) {
    const uint8_t* pixels = picture.rgba.data() + size_t(from) * rowBytes;
    for (size_t i = 0; i < rowBytes; ++i) means[i] += share * float(pixels[i]);
  });
  float* to = mColours.data() + size_t(row) * size_t(columns) * 3;
  for (int column = 0; column < columns; ++column, to += 3) {
    std::fill_n(to, 3, 0.0f);
    ReadAlong(column, columns, picture.width, [&](int from, float share) {
      // Brings bytes to 0..1 and leaves out the fourth channel.
      for (size_t c = 0; c < 3; ++c) to[c] += share / 255 * means[size_t(from) * kPixel + c];
    });
  }
}

// The root of the mean square keeps a thin line that would sink in the mean of its cell.
void EnergyField::FindForeground(const ColourChange& change, int row) {
  const int parts = mPartsX * mPartsY;
  const auto foreground = [&](ToneColour pixel) {
    return ForegroundValue(mSettings.mode, pixel, mBackground, mSettings.contrast);
  };
  // What the background itself reads; the distances below are measured from this level.
  const float behind = foreground(AdjustColor({1, mSettings.contrast, 0}, mBackground));
  std::vector<float> squares(size_t(mColumns), 0.0f);
  const float* from = mColours.data() + size_t(row) * size_t(mColumns * parts) * 3;
  float* to = RowOf(mFill, row);
  std::fill_n(to, mColumns, 0.0f);
  for (int i = 0; i < mColumns * parts; ++i, from += 3) {
    const ToneColour pixel = ToneWithBackground(change, mBackground, {from[0], from[1], from[2]});
    const float distance = foreground(pixel) - behind;
    // The parts of a grid row are stored as mPartsY full lines. With 100 columns of 3 parts, i =
    // 305 is on the second line at part 5, which belongs to cell 1.
    const int cell = i % (mColumns * mPartsX) / mPartsX;
    to[cell] += distance;
    squares[size_t(cell)] += distance * distance / float(parts);
  }
  for (int i = 0; i < mColumns; ++i) {
    // The summed distances give only the sign. If one part of four is 0.8 away and the others are
    // 0, the mean is 0.2 but this root is 0.4.
    to[i] = behind + std::copysign(std::sqrt(squares[size_t(i)]), to[i]);
  }
}

// Sobel's, whose borders repeat.
void EnergyField::FindGradient(int row) {
  const auto columns = size_t(mColumns);
  const float* here = mFill.data() + size_t(row) * columns;
  // Needs the rows on both sides, so the fill has to be whole before this stage starts.
  const float* above = row ? here - columns : here;
  const float* below = row + 1 < mRows ? here + columns : here;
  for (size_t i = 0; i < columns; ++i) {
    const size_t left = i ? i - 1 : 0, right = std::min(i + 1, columns - 1);
    const float x = (above[right] + 2 * here[right] + below[right]) -
                    (above[left] + 2 * here[left] + below[left]);
    const float y =
        (below[left] + 2 * below[i] + below[right]) - (above[left] + 2 * above[i] + above[right]);
    const size_t cell = size_t(row) * columns + i;
    mGradient[cell] = x * x + y * y;
    // Negating the zeros of a flat cell gives negative zeros, for which atan2 returns -pi instead
    // of 0.
    mDirection[cell] = std::atan2(-y, -x);  // -pi where it is flat: phases begin there
  }
}

void EnergyField::ShapeEnergy(int row) {
  const float *fill = RowOf(mFill, row), *gradient = RowOf(mGradient, row);
  float* energy = RowOf(mEnergy, row);
  for (int i = 0; i < mColumns; ++i) energy[i] = ShapeFieldValue(mSettings, fill[i], gradient[i]);
}

// First half of a blur with weights 1, 2, 1 each way. It writes to a second buffer because a
// cell's neighbours must still be unblurred when they are read.
void EnergyField::BlurAlongRow(int row) {
  const float* from = RowOf(mEnergy, row);
  float* to = RowOf(mScratch, row);
  for (int i = 0; i < mColumns; ++i) {
    const int before = std::max(i - 1, 0), after = std::min(i + 1, mColumns - 1);
    to[i] = (from[before] + 2 * from[i] + from[after]) / 4;
  }
}

void EnergyField::BlurAcrossRows(int row) {
  const float* above = RowOf(mScratch, std::max(row - 1, 0));
  const float* here = RowOf(mScratch, row);
  const float* below = RowOf(mScratch, std::min(row + 1, mRows - 1));
  float* to = RowOf(mEnergy, row);
  for (int i = 0; i < mColumns; ++i) {
    to[i] = (above[i] + 2 * here[i] + below[i]) / 4;
    // Taken after the blur, so it is the peak of what is kept: a lone cell of 1 ends as 0.5 * 0.5
    // = 0.25.
    mPeak = std::max(mPeak, to[i]);
  }
}

// The peak stays where it is.
void EnergyField::QuietenNoise(int row) {
  float* energy = RowOf(mEnergy, row);
  for (int i = 0; i < mColumns; ++i)
    energy[i] = SoftEnergyCurve(energy[i] / mPeak, mSettings.contrast) * mPeak;
}

// Needs a grid with a size, since without columns or rows the limits of the clamp would be
// reversed.
float EnergyField::Read(const Cells& cells, float column, float row) const {
  column = std::clamp(column, 0.0f, float(mColumns - 1));
  row = std::clamp(row, 0.0f, float(mRows - 1));
  const auto left = size_t(column), top = size_t(row);
  // In the last column the right neighbour is the cell itself, so nothing is read past the row;
  // the last row does the same below.
  const size_t right = std::min(left + 1, size_t(mColumns) - 1);
  const float* upper = cells.data() + top * size_t(mColumns);
  const float* lower = cells.data() + std::min(top + 1, size_t(mRows) - 1) * size_t(mColumns);
  const float toRight = column - float(left);
  return Between(Between(upper[left], upper[right], toRight),
                 Between(lower[left], lower[right], toRight), row - float(top));
}

}  // namespace zarvine
