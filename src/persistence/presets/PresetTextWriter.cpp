// Writes a saved state as a preset's text.
#include <algorithm>
#include <map>

#include "dsp/ScaleSnap.h"
#include "engine/fx/PedalBoard.h"
#include "engine/fx/PedalNames.h"
#include "framework/os/Text.h"
#include "persistence/presets/PresetNames.h"
#include "persistence/presets/PresetText.h"
#include "persistence/presets/SongText.h"
#include "plugin/ModLinks.h"

namespace zarvine {

namespace {

// Pedals writes these parameters as send and sum lines, so Parameter must leave them out. A
// pedal's sends are taken to lie next to each other, one per oscillator. A negative index for a
// missing sum parameter matches nothing.
bool IsRouting(int param) {
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const int first = ParamIndex::RoutingMatrixParam(node, 0);
    if (param >= first && param < first + kOscillators) return true;
    if (param == ParamIndex::RoutingSumParam(node)) return true;
  }
  return false;
}

// Gathers in mText the lines that PresetReader needs to turn a fresh instrument into this state.
// Parameters are compared with their defaults, most other things with mStart.
class PresetWriter {
 public:
  explicit PresetWriter(const SavedState& state) : mState(state), mStart(StartState()) {
    for (int param = 0; param < kParameters; ++param) {
      mNames.Param(param).Set(state.params[size_t(param)]);  // NaN: the default
    }
  }

  std::string Write() {
    // The oscillators write the parameters of their blocks, so the loop below starts at the first
    // global one.
    for (int o = 0; o < kOscillators; ++o) Oscillator(o);
    for (int param = kFirstGlobalParam; param < kParameters; ++param) Parameter(param);
    for (size_t m = 0; m < kMacros; ++m) {
      if (mState.macroNames[m] != mStart->macroNames[m]) {
        Line("macro " + std::to_string(m + 1) + " " + mState.macroNames[m]);
      }
    }
    Links();
    Pedals();
    Keys();
    return mText + WriteSongText(mState.project, mNames);
  }

 private:
  void Line(const std::string& line) { mText += line + "\n"; }
  // A difference too small to show counts as none: the text would be the default's and be read
  // back as such.
  bool IsDefault(int param) {
    const iplug::IParam& known = mNames.Param(param);
    const double value = known.Value(), start = known.Default();
    return value == start || mNames.ValueText(param, value) == mNames.ValueText(param, start);
  }

  void Parameter(int param) {
    // Without a name the reader couldn't find the parameter again.
    if (mNames.ParamName(param).empty() || IsDefault(param) || IsRouting(param)) return;
    Line(mNames.ParamName(param) + " = " + mNames.ValueText(param, mNames.Param(param).Value()));
  }

  void Oscillator(int o) {
    const SavedOscillator& oscillator = mState.oscillators[size_t(o)];
    const std::string number = std::to_string(o + 1);
    for (int slot = 0; slot < kBlockSlots; ++slot) {
      const auto steps = std::find_if(std::begin(kStepKinds), std::end(kStepKinds),
                                      [&](const StepKind& kind) { return kind.slot == slot; });
      if (steps == std::end(kStepKinds)) {
        Parameter(ParamIndex::Block(o, slot));
      } else {
        Steps(o, *steps);
        // Steps has written the whole group, so the loop jumps behind it. With 16 steps, a group
        // from slot 40 sets slot to 55 and the loop goes on at 56.
        slot += kArpSteps - 1;
      }
    }
    for (int lfo = -1; lfo < kLfos; ++lfo) {
      // StartState gives each wave the same points, so the first one serves for all comparisons.
      const SavedShape &shape = oscillator.shapes[size_t(lfo + 1)],
                       &fresh = mStart->oscillators[0].shapes[0];
      if (shape.points != fresh.points) {
        std::string points;
        for (const ShapePoint& point : shape.points) {
          points += (points.empty() ? "" : ", ") + iplug::FormatG(point.x) + " " +
                    iplug::FormatG(point.y);
          // A bend of 0 is left out, even before S: "0.5 1 S" is read correctly, as the reader
          // takes a bend only where a number stands.
          if (point.curve != 0) points += " " + iplug::FormatG(point.curve);
          if (point.sCurve) points += " S";
        }
        Line("shape " + ShapeName(o, lfo) + " = " + points);
      }
      if (shape.mirror) Line("mirror " + ShapeName(o, lfo));
      // The oscillator's own wave, lfo -1, has no such flag, and the index would be out of range.
      if (lfo >= 0 && oscillator.lfoNoiseSeed[size_t(lfo)]) Line("random " + ShapeName(o, lfo));
    }
    const OscillatorMedia& media = oscillator.media;
    // The reader refuses a sample whose oscillator doesn't play one, so a path left over from
    // another waveform is not written.
    if (mState.PlaysSample(o) && !media.samplePath.empty()) {
      Line("sample " + number + " " + media.samplePath);
    }
    if (!media.imagePath.empty()) Line("picture " + number + " " + media.imagePath);
    if (!media.videoPath.empty()) {
      Line("video " + number + " " + iplug::FormatG(media.videoTrimStart) + " " +
           iplug::FormatG(media.videoTrimEnd) + " " + media.videoPath);
    }
    if (oscillator.arpLink >= 0) {
      Line("arp " + number + " > " + std::to_string(oscillator.arpLink + 1));
    }
    if (oscillator.showsFxPage) Line("page " + number + " FX");
    if (oscillator.showsVocoderPage) Line("page " + number + " vocoder");
    if (oscillator.noteHighlight) Line("page " + number + " notes");
  }

  // Up to the last one that differs.
  void Steps(int o, const StepKind& kind) {
    // values grows with each step and line copies it at those that differ. With a default of 0,
    // the steps 0 12 0 7 0 0 give " 0 12 0 7": the zeros in between stay, because the reader
    // counts positions.
    std::string values, line;
    for (int step = 0; step < kArpSteps; ++step) {
      const int param = ParamIndex::Block(o, kind.slot + step);
      const iplug::IParam& known = mNames.Param(param);
      const bool isSwitch = known.Kind() == iplug::IParam::Type::Bool;
      // Numbers go without their unit, as the reader would take a word after a blank for the next
      // step.
      values += " " + (isSwitch ? known.Display() : iplug::FormatG(known.Value()));
      if (!IsDefault(param)) line = values;
    }
    if (!line.empty()) {
      Line("steps " + std::string(kind.name) + " " + std::to_string(o + 1) + " =" + line);
    }
  }

  void Links() {
    auto copy = std::make_unique<SavedState>(mState);  // the tables are made to be changed
    for (const ModLink& link : copy->LinksByParam().All()) {
      // The reader fails at a link that CanLink refuses, so writing one would make the whole text
      // unreadable.
      if (!CanLink(link.source, link.param)) continue;
      Line("link " + ModSourceName(link.source) + " > " + mNames.ParamName(link.param) + " = " +
           iplug::FormatG(link.depth));
    }
  }

  void Pedals() {
    // The order is written whole or not at all. Without any stage the line is just "pedals", which
    // is read as none.
    if (mState.stages != mStart->stages) {
      std::string stages;
      for (const auto& stage : mState.stages) {
        if (!stages.empty()) stages += " >";
        for (FxNodeId node : stage) stages += " " + PedalName(node);
      }
      Line("pedals" + stages);
    }
    for (FxNodeId node = 0; node < kFxNodes; ++node) {
      // Oscillators with the same amount share a line: 1 and 2 at 0.5 become "send 1 2 > Chorus =
      // 0.5".
      std::map<double, std::string> oscillators;  // by how much of them enters
      for (int o = 0; o < kOscillators; ++o) {
        const int param = ParamIndex::RoutingMatrixParam(node, o);
        if (IsDefault(param)) continue;
        oscillators[mNames.Param(param).Value()] += " " + std::to_string(o + 1);
      }
      for (const auto& [send, list] : oscillators) {
        Line("send" + list + " > " + PedalName(node) + " = " + iplug::FormatG(send));
      }
      const int sum = ParamIndex::RoutingSumParam(node);
      // The same split as in the reader's Sum: a negative index means that the flag lies in the
      // state.
      if (sum < 0 ? !mState.sums[size_t(node)] : !mNames.Param(sum).Bool()) {
        Line("sum " + PedalName(node) + " = off");
      }
    }
  }

  void Keys() {
    // Root and scale share a line, so both are written when one of them differs.
    if (mState.scale != 0 || mState.scaleRoot != 0) {
      Line("scale " + std::to_string(mState.scaleRoot) + " " +
           kScaleTable[std::clamp(mState.scale, 0, kScales - 1)].name);
    }
    std::string chord;
    for (int interval : mState.chord) chord += " " + std::to_string(interval);
    if (!chord.empty()) Line("chord" + chord);
    if (mState.chordPlayback) Line("chord playback");
    if (mState.oneKeyFlip) Line("chord flip");
  }

  // Not a copy: the state has to outlive the writer.
  const SavedState& mState;
  const std::unique_ptr<SavedState> mStart;
  PresetNames mNames;
  std::string mText;
};

}  // namespace

// A text holds just what differs from this, so a change here alters how texts written earlier will
// sound, and which lines the writer leaves out.
std::unique_ptr<SavedState> StartState() {
  auto state = std::make_unique<SavedState>();
  for (SavedOscillator& oscillator : state->oscillators) {
    for (SavedShape& shape : oscillator.shapes) shape.points = CustomShape().points;
  }
  for (size_t m = 0; m < kMacros; ++m) state->macroNames[m] = "Macro " + std::to_string(m + 1);
  state->stages = kInitialFxStages;
  state->sums.fill(true);
  return state;
}

std::string WritePresetText(const SavedState& state) { return PresetWriter(state).Write(); }

}  // namespace zarvine
