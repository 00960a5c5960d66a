#include "fxedition/state/FxStateChunk.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "framework/core/ByteReader.h"

namespace fxedition {

namespace {

using iplug::ByteChunk;
using zarvine::OwnedLink;

constexpr int32_t kOscBlockEndMarker = 4919;
constexpr int32_t kPedalStagesMarker = 2967129;
constexpr int32_t kPedalLanesMarker = 2967128;  // older: lanes of pedals that play side by side
constexpr int32_t kShapeCurveMarker = 49393;
constexpr int32_t kPresetPathMarker = 0x50525354;  // as in the instrument's states
constexpr int kMostPoints = 2048, kMostStages = 20;

// The sources' order differs between the sections; that is as stored states have it.
constexpr PerformanceSource kOfBlocks[] = {kModWheel, kPitchBend, kVelocity, kAftertouch,
                                           kKeytrack};
constexpr PerformanceSource kOfGlobals[] = {kPitchBend, kModWheel, kVelocity, kAftertouch,
                                            kKeytrack};

// The two directions in which the layout is gone through.

class Writer {
 public:
  static constexpr bool kReads = false;
  explicit Writer(ByteChunk& chunk) : mChunk(chunk) {}

  bool AtEnd() const { return false; }
  bool Marker(int32_t marker) {
    mChunk.Put(marker);
    return true;
  }
  void Param(double& value) { mChunk.Put(value); }
  template <typename T>
  void Part(T& value) {
    mChunk.Put(double(value));
  }
  void Owner(iplug::Relaxed<int>& block) { mChunk.Put(int32_t(block)); }
  void Flag(bool& on) { mChunk.Put(uint8_t(on)); }
  void Text(std::string& text) { mChunk.PutString(text.c_str()); }
  int Count(size_t entries, int /*most*/, int /*bytesEach*/) {
    mChunk.Put(int32_t(entries));
    return int(entries);
  }
  void Whole(int value) { mChunk.Put(int32_t(value)); }

 private:
  ByteChunk& mChunk;
};

// Past the end counts are 0 and everything else keeps its value.
class Reader : public iplug::ByteReader {
 public:
  static constexpr bool kReads = true;
  using ByteReader::ByteReader;

  bool AtEnd() const { return Ok() && Left() == 0; }
  bool Marker(int32_t marker) { return PassIf(marker); }
  void Param(double& value) { value = Get<double>(value); }
  // A depth or height within -1..1: more would ring on in the pedals long after its preset.
  template <typename T>
  void Part(T& value) {
    const double stored = Get<double>(value);
    value = std::isfinite(stored) ? std::clamp(stored, -1.0, 1.0) : 0;
  }
  void Owner(iplug::Relaxed<int>& block) {
    const int32_t stored = Get<int32_t>(block);
    block = stored >= 0 && stored < kBlocks ? stored : -1;
  }
  void Flag(bool& on) { on = Get<uint8_t>(on) != 0; }
  void Text(std::string& text) { text = ByteReader::Text(); }
  int Count(size_t /*entries*/, int most, int bytesEach) {
    const int count = Get<int32_t>();
    return count < 0 || count > most ? 0 : int(std::min<int64_t>(count, Left() / bytesEach));
  }
};

template <typename Io>
class Layout {
 public:
  Layout(Io& io, SavedState& state) : io(io), state(state) {}

  void Go() {
    for (double& value : state.params) io.Param(value);
    WholeOf(kBlocks);
    for (auto& block : state.blocks) Block(block);
    if (io.Marker(kOscBlockEndMarker)) {
      for (auto& block : state.blocks) {
        io.Flag(block.driveCrushView);
        io.Flag(block.vocoderView);
      }
    }
    Section([&] {
      for (auto& block : state.blocks) {
        for (int slot = 0; slot < kBlockSlots; ++slot) {
          for (int source : kOfBlocks) io.Part(block.links.perfLinks[source][slot]);
        }
      }
    });
    Section([&] {
      for (std::string& name : state.macroNames) io.Text(name);
    });
    GlobalLinks& links = state.links;
    Section([&] { Owned(links.lfoOwnedMacroLinks); });
    Section([&] { Owned(links.lfoOwnedGlobalLinks); });
    Section([&] {
      for (int a = 0; a < kArpSources; ++a) {
        for (OwnedLink& link : links.arpOwnedMacroLinks[a]) Owned(link);
        for (OwnedLink& link : links.arpOwnedGlobalLinks[a]) Owned(link);
      }
    });
    Section([&] { Depths(links.macroGlobalLinks); });
    Section([&] {
      for (int param = 0; param < kGlobals; ++param) {
        for (int source : kOfGlobals) io.Part(links.perfGlobalLinks[source][param]);
      }
    });
    Section([&] { Stages(); });
    if (io.Marker(kShapeCurveMarker)) {
      for (auto& block : state.blocks) {
        Curves(block.customWave);
        for (auto& shape : block.lfoShapes) Curves(shape);
      }
    }
    PresetPath();
  }

 private:
  // Older states may end before it.
  template <typename F>
  void Section(F&& go) {
    if (!io.AtEnd()) go();
  }
  void WholeOf(int value) {
    if constexpr (Io::kReads) {
      io.Skip(sizeof(int32_t));
    } else {
      io.Whole(value);
    }
  }

  template <typename Rows>
  void Depths(Rows& rows) {
    for (auto& row : rows) {
      for (auto& depth : row) io.Part(depth);
    }
  }
  void Owned(OwnedLink& link) {
    io.Part(link.depth);
    io.Owner(link.owner);
  }
  template <typename Rows>
  void Owned(Rows& rows) {
    for (auto& row : rows) {
      for (OwnedLink& link : row) Owned(link);
    }
  }

  void Block(SavedState::Block& block) {
    Points(block.customWave);
    for (auto& shape : block.lfoShapes) Points(shape);
    Depths(block.links.lfoLinks);
    for (auto& row : block.links.macroLinks) {
      for (auto& depth : row) {
        if (io.AtEnd()) {
          depth = 0;
        } else {
          io.Part(depth);
        }
      }
    }
  }
  void Points(std::vector<ShapePoint>& points) {
    const int count = io.Count(points.size(), kMostPoints, 2 * sizeof(double));
    if constexpr (Io::kReads) points.assign(size_t(count), {});
    for (ShapePoint& point : points) {
      io.Part(point.x);
      io.Part(point.y);
    }
  }
  void Curves(std::vector<ShapePoint>& points) {
    const int count = io.Count(points.size(), kMostPoints, sizeof(double));
    ShapePoint unused;
    for (size_t i = 0; i < size_t(count); ++i) {
      io.Part((i < points.size() ? points[i] : unused).curve);
    }
  }

  // A state without one was saved while no preset was shown.
  void PresetPath() {
    if constexpr (Io::kReads) {
      state.presetPath.clear();
    } else if (state.presetPath.empty()) {
      return;
    }
    if (io.Marker(kPresetPathMarker)) io.Text(state.presetPath);
  }

  void Stages() {
    if constexpr (Io::kReads) {
      ReadStages();
    } else {
      io.Whole(kPedalStagesMarker);
      io.Whole(int(state.pedalStages.size()));
      for (const auto& stage : state.pedalStages) {
        io.Whole(int(stage.size()));
        for (int pedal : stage) io.Whole(pedal);
      }
    }
  }
  void ReadStages() {
    const int32_t first = io.template Get<int32_t>();
    if (first != kPedalStagesMarker && first != kPedalLanesMarker) {
      // The oldest states have a plain list.
      if (first < 0 || first > kMostStages) return;
      state.pedalStages.clear();
      for (int i = 0; i < first; ++i) state.pedalStages.push_back({io.template Get<int32_t>()});
      return;
    }
    const int count = io.template Get<int32_t>();
    if (count < 0 || count > kMostStages) return;
    zarvine::FxChainStages lists;
    for (int i = 0; i < count; ++i) {
      auto& list = lists.emplace_back();
      const int64_t pedals = io.template Get<int32_t>(),
                    left = io.Left() / int64_t(sizeof(int32_t));
      for (int64_t p = 0; p < std::min(pedals, left); ++p)
        list.push_back(io.template Get<int32_t>());
    }
    if (first == kPedalLanesMarker) lists = StagesOfLanes(lists);
    state.pedalStages = std::move(lists);
  }
  static zarvine::FxChainStages StagesOfLanes(const zarvine::FxChainStages& lanes) {
    zarvine::FxChainStages stages;
    for (const auto& lane : lanes) {
      if (stages.size() < lane.size()) stages.resize(lane.size());
      for (size_t i = 0; i < lane.size(); ++i) stages[i].push_back(lane[i]);
    }
    return stages;
  }

  Io& io;
  SavedState& state;
};

}  // namespace

void EncodeState(const SavedState& state, ByteChunk& chunk) {
  Writer writer(chunk);
  Layout(writer, const_cast<SavedState&>(state)).Go();  // a writer changes nothing
}

int DecodeState(const ByteChunk& chunk, int position, SavedState& state) {
  Reader reader({chunk.Data(), size_t(chunk.Size())}, position);
  const bool isInstruments =
      reader.Left() >= 4 && std::memcmp(chunk.Data() + position, "ZVST", 4) == 0;
  if (isInstruments || reader.Left() < int64_t(sizeof state.params)) return -1;
  Layout(reader, state).Go();
  return reader.Ok() ? int(reader.Position()) : chunk.Size();
}

}  // namespace fxedition
