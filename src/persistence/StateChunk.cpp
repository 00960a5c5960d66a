#include "persistence/StateChunk.h"

#include <limits>

#include "persistence/StateLayout.h"

namespace zarvine {

namespace {

using iplug::ByteChunk;

constexpr int32_t kHeaderSize = 44;
constexpr int32_t kVersion = 1;  // older programs refuse a higher one
constexpr int32_t kFormat = 1;
constexpr int32_t kRevision = 8;  // grows with what is added

constexpr int32_t kOscBlockEndMarker = 4919;
constexpr int32_t kShapeCurveMarker = 49393;
constexpr int32_t kOscSourceLinkMarker = 42165;
constexpr int32_t kArpRandomMarker = 41684;
constexpr int32_t kExtraSlotMarker = 41701;
constexpr int32_t kArpLinkMarker = 41408;
constexpr int32_t kOscFlagMarker = 41905;
constexpr int32_t kFlipFlopLinkMarker = 65456;
constexpr int32_t kLocalTuningMarker = 42192;

// Four letters, the first one in the highest byte.
constexpr int32_t Tag(const char (&letters)[5]) {
  return letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3];
}
constexpr int32_t kTagPresetPath = Tag("PRST");
constexpr int32_t kTagSamplePaths = Tag("SPLP");
constexpr int32_t kTagMirrorFlags = Tag("WRVS");
constexpr int32_t kTagLfoNoiseSeed = Tag("LNSD");
constexpr int32_t kTagRoutingSums = Tag("SUMS");
constexpr int32_t kTagBlendValues = Tag("SBLD");
constexpr int32_t kTagVideoMedia = Tag("VIDM");
constexpr int32_t kTagImageMedia = Tag("IMGM");
constexpr int32_t kTagSwing = Tag("SWNG");
constexpr int32_t kTagBreathLinks = Tag("BC02");
constexpr int32_t kTagOscLinks = Tag("OSCO");
constexpr int32_t kTagScaleChord = Tag("SKCH");
constexpr int32_t kTagVideoTileLevels = Tag("VWSS");
constexpr int32_t kTagArpStepLinks = Tag("ASTP");
constexpr int32_t kTagOneKeyFlip = Tag("HKFL");
constexpr int32_t kTagFurtherLinks = Tag("LNK2");
constexpr int32_t kTagModified = Tag("MODF");

// What states of the effects edition have in other places: links of its arpeggiators (3 outputs
// onto 8 macros and 150 parameters, each a depth and an owner), and a marker before the stages.
constexpr int kEffectsArpLinks = 3 * (8 + 150) * int(sizeof(double) + sizeof(int32_t));
constexpr int32_t kEffectsStagesMarker = 2967129;

// What a section that the end of the data cuts does to the state.
enum class Cut {
  kRefuses,  // it can't be read
  kEnds,     // it has what came before, and of the section what was there
};

struct SectionMark {
  StateSection section;
  int32_t opener;
  Cut cut = Cut::kRefuses;
};

// In the order in which they are stored. The arrangement stands where its entry does.
constexpr SectionMark kMarkedSections[] = {
    {kSectionShapeCurves, kShapeCurveMarker},
    {kSectionGlobalArpLinks, kOscSourceLinkMarker},
    {kSectionPresetPath, kTagPresetPath},
    {kSectionArpRandom, kArpRandomMarker},
    {kSectionExtraSlots, kExtraSlotMarker},
    {kSectionArpLink, kArpLinkMarker},
    {kSectionNoteHighlight, kOscFlagMarker},
    {kSectionFlipFlopLinks, kFlipFlopLinkMarker},
    {kSectionTune, kLocalTuningMarker},
    {kSectionSamplePaths, kTagSamplePaths},
    {kSectionMirrors, kTagMirrorFlags},
    {kSectionLfoNoiseSeeds, kTagLfoNoiseSeed},
    {kSectionRoutingSums, kTagRoutingSums},
    {kSectionSpectralBlends, kTagBlendValues, Cut::kEnds},
    {kSectionVideos, kTagVideoMedia, Cut::kEnds},
    {kSectionImages, kTagImageMedia, Cut::kEnds},
    {kSectionSwing, kTagSwing, Cut::kEnds},
    {kSectionBreathLinks, kTagBreathLinks, Cut::kEnds},
    {kSectionOscLinks, kTagOscLinks},
    {kSectionScaleAndChord, kTagScaleChord, Cut::kEnds},
    {kSectionProject, 0},
    {kSectionWaveformGains, kTagVideoTileLevels, Cut::kEnds},
    {kSectionArpStepLinks, kTagArpStepLinks, Cut::kEnds},
    {kSectionOneKeyFlip, kTagOneKeyFlip, Cut::kEnds},
    {kSectionFurtherLinks, kTagFurtherLinks, Cut::kEnds},
    {kSectionModified, kTagModified, Cut::kEnds},
};

void PutHeader(ByteChunk& chunk) {
  chunk.Append("ZVST", 4);
  for (int32_t value : {kVersion, kHeaderSize, kFormat, kRevision, int32_t(kOscillators),
                        int32_t(kBlockSlots), int32_t(kParameters), int32_t(kFirstGlobalParam),
                        int32_t(kGlobalParams), int32_t(kModulationSlots - kBlockSlots)}) {
    chunk.Put(value);
  }
}

int32_t OpenerOf(StateSection section) {
  if (section == kSectionOscillatorsEnd) return kOscBlockEndMarker;
  for (const SectionMark& mark : kMarkedSections) {
    if (mark.section == section) return mark.opener;
  }
  return 0;
}

// The state's way out of the bytes.
class Decoder {
 public:
  Decoder(const ByteChunk& chunk, DecodedState& decoded)
      : mChunk(chunk),
        mDecoded(decoded),
        mState(decoded.state),
        mHeader(decoded.header),
        mIn({chunk.Data(), size_t(chunk.Size())}, decoded.header),
        mLayout(mIn, decoded.state) {}

  // False: damaged.
  bool Decode() {
    ReadParams();
    Read(kSectionOscillators);
    if (mIn.Left() >= 4 && mIn.PassIf(kOscBlockEndMarker)) {
      mDecoded.sections[kSectionOscillatorsEnd] = {int(mIn.Position()) - 4, int(mIn.Position())};
      Read(kSectionPages);
    }
    // Old states may end after any of these.
    const bool isEffects = mHeader.IsOfEffectsEdition();
    for (int s = kSectionPerformanceLinks; s <= kSectionStages && mIn.Left() > 0; ++s) {
      if (isEffects && s == kSectionGlobalMacroLinks) mIn.Skip(kEffectsArpLinks);
      if (isEffects && s == kSectionStages && !mIn.PassIf(kEffectsStagesMarker)) break;
      Read(StateSection(s));
    }
    if (isEffects) EnterAllPedals();
    if (!mIn.Ok()) return false;
    for (const SectionMark& mark : kMarkedSections) {
      if (mark.section == kSectionProject ? !ReadProject() : !ReadMarked(mark)) return false;
    }
    mDecoded.end = int(mIn.Position());
    return true;
  }

 private:
  void ReadParams() {
    const int begin = int(mIn.Position());
    std::vector<double> stored(size_t(mHeader.paramCount));
    for (double& value : stored) mIn.Param(value);
    mDecoded.sections[kSectionParams] = {begin, int(mIn.Position())};

    const auto take = [&](int param, int index) {
      if (index < mHeader.paramCount) mState.params[size_t(param)] = stored[size_t(index)];
    };
    for (FxNodeId node = 10; node < kFxNodes; ++node) {
      mState.params[size_t(ParamIndex::RoutingSumParam(node))] = 0;
    }
    for (int o = 0; o < kOscillators; ++o) {
      for (int slot = 0; slot < std::min(mHeader.paramsPerOscillator, int(kBlockSlots)); ++slot) {
        take(ParamIndex::Block(o, slot), mHeader.paramsPerOscillator * o + slot);
      }
      double& crushMix = mState.params[size_t(ParamIndex::Block(o, kSlotCrushMix))];
      if (crushMix < 0) crushMix = 100;  // from before it was a parameter
    }
    for (int g = 0; g < std::min(mHeader.globalParamCount, kGlobalParams); ++g) {
      take(kFirstGlobalParam + g, mHeader.firstGlobalParam + g);
    }
    // These always had the numbers that they have now.
    for (int param = ParamIndex::PerOscSpectralBlend(0); param < kParameters; ++param) {
      if (param == kParamMasterSwing || param >= mHeader.paramCount) continue;
      if (std::isfinite(stored[size_t(param)])) take(param, param);
    }
  }

  // In the effects edition the sum of all blocks goes through all pedals.
  void EnterAllPedals() {
    for (const auto& stage : mState.stages) {
      for (FxNodeId node : stage) {
        if (node < int(mState.sums.size())) mState.sums[size_t(node)] = true;
        for (int o = 0; o < kOscillators; ++o) {
          mState.params[size_t(ParamIndex::RoutingMatrixParam(node, o))] = 1;
        }
      }
    }
  }

  void Read(StateSection section) {
    const int begin = int(mIn.Position());
    mLayout.Go(section);
    if (mIn.Ok()) mDecoded.sections[section] = {begin, int(mIn.Position())};
  }

  bool ReadMarked(const SectionMark& mark) {
    if (mark.section == kSectionArpRandom) ForgetArpRandom();
    const int64_t begin = mIn.Position();
    if (!mIn.PassIf(mark.opener)) {
      if (mark.section == kSectionSpectralBlends) ReadLastBlends();
      return true;
    }
    mLayout.Go(mark.section);
    if (mIn.Ok()) {
      mDecoded.sections[mark.section] = {int(begin), int(mIn.Position())};
      return true;
    }
    if (mark.cut == Cut::kRefuses) return false;
    if (mark.section == kSectionScaleAndChord) ForgetScaleAndChord();
    mIn.Seek(begin);
    return true;
  }

  bool ReadProject() {
    const int begin = int(mIn.Position());
    const int end = ProjectSnapshot::ReadChunk(mChunk, begin, mState.project);
    if (end < 0) return false;
    if (end > begin) mDecoded.sections[kSectionProject] = {begin, end};
    mIn.Seek(end);
    return true;
  }

  // Only their own section counts.
  void ForgetArpRandom() {
    for (int o = 0; o < kOscillators; ++o) {
      for (int i = 0; i < 4; ++i) {
        mState.params[size_t(ParamIndex::PerOscArpRandom(o, i))] =
            std::numeric_limits<double>::quiet_NaN();
      }
    }
  }
  void ForgetScaleAndChord() {
    mState.scaleRoot = mState.scale = 0;
    mState.chordPlayback = false;
    mState.chord.clear();
  }

  // Some versions stored them after everything else.
  void ReadLastBlends() {
    constexpr int kSize = 4 + kOscillators * int(sizeof(double));
    if (!mHeader.valid || mHeader.revision < 2 || mChunk.Size() < kSize) return;
    const int64_t before = mIn.Position();
    mIn.Seek(mChunk.Size() - kSize);
    if (!mIn.PassIf(kTagBlendValues)) return mIn.Seek(before);
    Read(kSectionSpectralBlends);
  }

  const ByteChunk& mChunk;
  DecodedState& mDecoded;
  SavedState& mState;
  const StateChunkHeaderRecord& mHeader;
  StateReader mIn;
  StateLayout<StateReader, SavedState> mLayout;
};

bool IsFromNewerProgram(const StateChunkHeaderRecord& header) {
  return header.revision > kRevision || header.paramsPerOscillator > kBlockSlots ||
         header.globalParamCount > kGlobalParams || header.paramCount > kParameters ||
         header.extraSlotCount > kModulationSlots - kBlockSlots;
}

}  // namespace

SavedState::SavedState() {
  params.fill(std::numeric_limits<double>::quiet_NaN());
  oscillatorSpeed.fill(1);
  trackSpeed.fill(1);
}

bool SavedState::PlaysSample(int oscillator) const {
  const double waveform = params[size_t(ParamIndex::Block(oscillator, kSlotWaveform))];
  return std::round(waveform) == double(kWaveSample);
}

LinkTables SavedState::LinksByParam() {
  LinkTables tables{{}, &links};
  for (size_t o = 0; o < kOscillators; ++o) tables.oscillators[o] = &oscillators[o].links;
  return tables;
}

void EncodeSection(StateSection section, const SavedState& state, ByteChunk& chunk) {
  if (section == kSectionProject) return ProjectSnapshot::WriteChunk(chunk, state.project);
  if (section == kSectionHeader) return PutHeader(chunk);
  if (const int32_t opener = OpenerOf(section)) chunk.Put(opener);
  StateWriter writer(chunk);
  if (section == kSectionParams) {
    for (double value : state.params) writer.Param(value);
  }
  StateLayout(writer, state).Go(section);
}

void EncodeState(const SavedState& state, ByteChunk& chunk) {
  for (int s = kSectionHeader; s < kStateSections; ++s) {
    if (s == kSectionModified && !state.modified) continue;
    EncodeSection(StateSection(s), state, chunk);
  }
}

std::unique_ptr<DecodedState> DecodeState(const ByteChunk& chunk, int position) {
  auto decoded = std::make_unique<DecodedState>();
  StateChunkHeaderRecord& header = decoded->header;
  if (ParseStateChunkHeader(chunk, position, header) == StateHeader::kNewer) {
    decoded->verdict = StateVerdict::kIncompatible;
  } else if (ReadStateChunkHeader(chunk, position, header)) {
    if (header.valid && (header.format != kFormat || header.oscillatorCount != kOscillators)) {
      decoded->verdict = StateVerdict::kIncompatible;
    } else if (Decoder(chunk, *decoded).Decode()) {
      decoded->verdict =
          IsFromNewerProgram(header) ? StateVerdict::kNewer : StateVerdict::kLoadable;
    }
  }
  return decoded;
}

}  // namespace zarvine
