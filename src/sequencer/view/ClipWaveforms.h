#pragma once

#include <compare>
#include <cstdint>
#include <future>
#include <map>
#include <memory>
#include <string>

#include "plugin/arrangement/ClipSample.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// The waveforms of clips, kept as pictures of a fixed width each. Files are decoded on a thread of
// their own: a clip is shown without a waveform until its file is there. UI thread.
class ClipWaveforms {
 public:
  explicit ClipWaveforms(Zarvine& plugin) : mPlugin(plugin) {}

  // `clip` covers `body`, of which `seen` is painted.
  void Draw(IGraphics& g, const SeqItem& clip, const IRECT& body, const IRECT& seen, float inset);
  std::string FindProblem(const SeqItem& clip) const;  // why it is never heard, in two words; or ""
  bool TakeDecoded();                                  // true: a file has come, draw again
  void Clear();

 private:
  struct Key {
    const ClipSample* sample;
    int64_t first, frames;
    double width;  // of the whole clip, layout units
    int tile;
    bool reverse;

    auto operator<=>(const Key&) const = default;
  };
  struct Tile {
    std::unique_ptr<Layer> layer;
    std::shared_ptr<const ClipSample> sample;  // keeps the key's pointer from being used again
    uint64_t lastUse;
  };

  std::shared_ptr<const ClipSample> FindSample(const std::string& path);
  const Layer& TileFor(IGraphics& g, const Key& key,
                       const std::shared_ptr<const ClipSample>& sample);
  void MakeRoom(int64_t pixels);
  static void Paint(IGraphics& g, const ClipSample& sample, const Key& key);

  Zarvine& mPlugin;
  std::map<Key, Tile> mTiles;
  int64_t mPixels = 0;  // of all tiles
  uint64_t mUses = 0;
  std::future<void> mDecoding;
};

}  // namespace zarvine
