/*
 * Paints the waveforms of clips from cached tiles. Draw gets the decoded sample from FindSample,
 * which starts at most one decoding at a time and returns nothing for a file that isn't known yet.
 * For each tile in the seen part, TileFor returns the stored picture or has Paint make one, and
 * MakeRoom drops the least recently used when the pixel budget is reached. TakeDecoded has to be
 * called repeatedly: until it has collected a finished decoding, no other file can start.
 */
#include "sequencer/view/ClipWaveforms.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>

#include "framework/core/BackgroundWork.h"
#include "media/ClipSamples.h"
#include "media/WaveformPeaks.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// The margin columns repeat what the neighbouring tiles show there, so a tile's edge doesn't fade
// when it is drawn between pixels. Draw clips them off.
constexpr int kTileWidth = 256, kMargin = 1, kColumns = kTileWidth + 2 * kMargin;
// Half the height is 32, so the loudest peak leaves 2 units free above and below.
constexpr float kTileHeight = 64, kAmplitude = 30;
// The limit for all tiles together. A layer of 516 by 128 pixels takes 66,048, so 127 of them fit.
constexpr int64_t kMaxPixels = 8'388'608;
constexpr float kThinnest = 0.01f;  // silence is a line too
constexpr int kProbes = 16;         // of a stereo sample, for each column

int64_t PixelsOf(const Layer& layer) {
  return int64_t(layer.PixelWidth()) * int64_t(layer.PixelHeight());
}

// Expects at least one frame, with first and last inside the sample; Paint sees to both.
PeakRange RangeOf(const ClipSample& sample, int first, int last) {
  PeakRange range;
  const auto take = [&range](float low, float high) {
    range.min = std::min(range.min, low);
    range.max = std::max(range.max, high);
  };
  if (sample.right.empty() && sample.peaks) {
    const PeakRange found = sample.peaks->QueryRange(sample.left, first, last);
    take(found.min, found.max);
  } else {
    const bool isMono = sample.right.empty();
    // 1600 frames give a step of 100 and so 16 probes. Below 16 frames the division gives 0, and
    // without the least step of 1 the loop would never end.
    for (int i = first; i < last; i += std::max(1, (last - first) / kProbes)) {
      const float left = sample.left[size_t(i)];
      const float value = isMono ? left : (left + sample.right[size_t(i)]) / 2;
      take(value, value);
    }
  }
  if (range.max - range.min < 2 * kThinnest) range = {-kThinnest, kThinnest};
  return {std::max(range.min, -1.0f), std::min(range.max, 1.0f)};
}

}  // namespace

void ClipWaveforms::Clear() {
  mTiles.clear();
  // The sum must change with the map everywhere, or MakeRoom would reckon with tiles that are
  // gone.
  mPixels = 0;
}

std::shared_ptr<const ClipSample> ClipWaveforms::FindSample(const std::string& path) {
  if (path.empty()) return nullptr;
  if (mPlugin.clipSamples.Knows(path)) return mPlugin.GetClipSample(path);
  // While another file is being decoded this one is not queued; a later draw asks for it again.
  if (!mDecoding.valid()) {
    mDecoding = std::async(
        std::launch::async,
        [&plugin = mPlugin, path, work = std::make_shared<iplug::BackgroundWork>()]() mutable {
          plugin.GetClipSample(path);
          // Let go as soon as the decoding is done and not when the lambda is destroyed, which is
          // why the lambda is mutable.
          work.reset();
        });
  }
  return nullptr;
}

std::string ClipWaveforms::FindProblem(const SeqItem& clip) const {
  const std::string& path = clip.filePath;
  // A file that isn't known yet is no problem, only one that is known and still gives no sample.
  if (path.empty() || !mPlugin.clipSamples.Knows(path) || mPlugin.GetClipSample(path)) return "";
  return mPlugin.clipSamples.HasNoFile(path) ? "Missing File" : "No Sound";
}

bool ClipWaveforms::TakeDecoded() {
  // Waiting zero seconds only asks, so the UI thread doesn't stop here.
  if (!mDecoding.valid() ||
      mDecoding.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
    return false;
  }
  // Leaves the future invalid, which lets FindSample start the next file.
  mDecoding.get();
  return true;
}

void ClipWaveforms::Draw(IGraphics& g, const SeqItem& clip, const IRECT& body, const IRECT& seen,
                         float inset) {
  const auto sample = FindSample(clip.filePath);
  if (!sample || sample->Frames() == 0 || sample->sampleRate <= 0 || seen.IsEmpty()) return;
  // At 48,000 Hz and a tempo of 120 a beat is 24,000 frames. A tempo below 10 counts as 10, so
  // there is no division by zero.
  const double framesPerBeat =
      sample->sampleRate * 60 / std::max(double(mPlugin.settings.masterTempo), 10.0);
  // Holds everything the picture depends on; a change in one of them leads to another tile. At
  // rate 2 a clip uses twice the frames for the same length.
  Key key{sample.get(),
          int64_t(clip.offset * framesPerBeat),
          int64_t(clip.length * framesPerBeat * clip.rate),
          body.Width(),
          0,
          clip.reverse};
  if (key.frames <= 0 || key.width <= 0) return;
  // Half the height of the drawn tile, chosen so that a full peak ends at the body's edge. For a
  // body of 120 without inset it is 64, and 30 / 32 of that is 60.
  const float height = std::max(1.0f, (body.Height() - inset) / 2) * kTileHeight / (2 * kAmplitude);
  // If 300 to 600 of a body 1000 wide is seen, the tiles are 1 and 2: `end` is 3 and is itself not
  // drawn.
  const int end = int(std::ceil(std::min(seen.R - body.L, body.Width()) / kTileWidth));
  key.tile = std::max(0, int((seen.L - body.L) / kTileWidth));
  for (; key.tile < end; ++key.tile) {
    const Layer& layer = TileFor(g, key, sample);
    const float left = body.L + float(key.tile * kTileWidth), right = left + kTileWidth;
    g.PathClipRegion(seen.Intersect({left, seen.T, right, seen.B}));
    g.DrawLayer(
        layer, {left - kMargin, body.CentreY() - height, right + kMargin, body.CentreY() + height});
  }
}

const Layer& ClipWaveforms::TileFor(IGraphics& g, const Key& key,
                                    const std::shared_ptr<const ClipSample>& sample) {
  auto found = mTiles.find(key);
  // A layer that is no longer valid can't be drawn, so its tile is removed and painted again
  // below.
  if (found != mTiles.end() && !g.LayerValid(found->second.layer.get())) {
    mPixels -= PixelsOf(*found->second.layer);
    mTiles.erase(found);
    found = mTiles.end();
  }
  if (found == mTiles.end()) {
    g.BeginLayer({0, 0, float(kColumns), kTileHeight});
    Paint(g, *sample, key);
    std::unique_ptr<Layer> layer = g.EndLayer();
    // Must come before the new tile is added: with lastUse still 0 it would be the first to be
    // dropped.
    MakeRoom(PixelsOf(*layer));
    mPixels += PixelsOf(*layer);
    found = mTiles.emplace(key, Tile{std::move(layer), sample, 0}).first;
  }
  found->second.lastUse = ++mUses;
  return *found->second.layer;
}

void ClipWaveforms::MakeRoom(int64_t pixels) {
  // A layer larger than the whole budget empties the map and is kept all the same.
  while (!mTiles.empty() && mPixels + pixels > kMaxPixels) {
    const auto oldest = std::min_element(
        mTiles.begin(), mTiles.end(),
        [](const auto& a, const auto& b) { return a.second.lastUse < b.second.lastUse; });
    mPixels -= PixelsOf(*oldest->second.layer);
    mTiles.erase(oldest);
  }
}

void ClipWaveforms::Paint(IGraphics& g, const ClipSample& sample, const Key& key) {
  std::array<PeakRange, size_t(kColumns)> columns{};
  for (int i = 0; i < kColumns; ++i) {
    // Column 0 of tile 1 is pixel 255, the last one of tile 0. Columns outside the clip keep their
    // initial range.
    const double pixel = double(key.tile) * kTileWidth + i - kMargin;
    if (pixel < 0 || pixel >= key.width) continue;
    double from = pixel / key.width, to = std::min((pixel + 1) / key.width, 1.0);
    // Mirrors the span and swaps its ends, so that from stays below to: 0.25 to 0.26 becomes 0.74
    // to 0.75.
    if (key.reverse) from = 1 - std::exchange(to, 1 - from);
    const int64_t first = key.first + int64_t(from * double(key.frames));
    const int64_t last = key.first + int64_t(to * double(key.frames));
    if (first >= sample.Frames() || last <= 0) continue;
    const int begin = int(std::max<int64_t>(first, 0));
    // A column narrower than a frame still gets one. As first lies before the sample's end, begin
    // + 1 is never above the upper limit.
    const int end = int(std::clamp<int64_t>(last, begin + 1, sample.Frames()));
    columns[size_t(i)] = RangeOf(sample, begin, end);
  }
  const float middle = kTileHeight / 2;
  // One closed outline: along the maxima to the right, then back along the minima, in steps one
  // unit wide. y grows downwards, so values are subtracted.
  g.PathMoveTo(0, middle);
  for (int i = 0; i < kColumns; ++i) {
    const float y = middle - columns[size_t(i)].max * kAmplitude;
    g.PathLineTo(float(i), y);
    g.PathLineTo(float(i + 1), y);
  }
  for (int i = kColumns - 1; i >= 0; --i) {
    const float y = middle - columns[size_t(i)].min * kAmplitude;
    g.PathLineTo(float(i + 1), y);
    g.PathLineTo(float(i), y);
  }
  g.PathClose();
  g.PathFill({220, 255, 255, 255});
}

}  // namespace zarvine
