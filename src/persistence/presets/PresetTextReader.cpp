// Reads a preset's text into a saved state.
#include <algorithm>
#include <cmath>
#include <set>
#include <sstream>

#include "dsp/ScaleSnap.h"
#include "engine/ModSources.h"
#include "engine/fx/PedalBoard.h"
#include "framework/os/ScriptFields.h"
#include "framework/os/Text.h"
#include "persistence/presets/PresetNames.h"
#include "persistence/presets/PresetText.h"
#include "persistence/presets/SongText.h"
#include "plugin/ModLinks.h"

namespace zarvine {

using iplug::ScriptFields;

namespace {

// Most commands change the saved state as soon as their line is read. Parameter values wait in
// mValues until the last line, because what one value's text means can depend on another parameter
// that stands further down.
class PresetReader {
 public:
  // The names take over the state's values first, so that parameters the text leaves out keep
  // theirs and a rate is read against the switches that really apply. mNames is declared ahead of
  // mSong, which gets a reference to it.
  explicit PresetReader(SavedState& state) : mState(state), mSong(state.project, mNames) {
    for (int param = 0; param < kParameters; ++param) {
      mNames.Param(param).Set(state.params[size_t(param)]);  // NaN: the default
    }
  }

  void Read(std::string_view text) {
    std::istringstream lines{std::string(text)};
    iplug::ReadScriptLines(lines, [this](std::string_view first, ScriptFields& fields) {
      // Commands begin with a small letter and everything else counts as a parameter: "Cutoff 1 =
      // 1800 Hz" goes to Parameter, "steps Pitch 1 = 0" to Steps. A parameter whose name began
      // with a small letter couldn't be reached.
      const bool isName = !(first[0] >= 'a' && first[0] <= 'z');  // of a parameter
      if (isName) return Parameter(first, fields);
      // The sound's own commands come first, then the arrangement's. ReadLine answers false for a
      // word it doesn't know, and then nobody does.
      const auto command = Commands().find(first);
      if (command != Commands().end()) return (this->*command->second)(fields);
      if (!mSong.ReadLine(first, fields)) fields.Fail("unknown: " + std::string(first));
    });
    SetParameters();
    // Checked after SetParameters, since the line that sets the waveform may stand below the
    // sample's. The stored line number makes the message point at the sample.
    for (const auto& [oscillator, line] : mSampleLines) {
      if (!mState.PlaysSample(oscillator)) {
        line.Fail("Waveform " + std::to_string(oscillator + 1) + " isn't Sample");
      }
    }
  }

 private:
  using Command = void (PresetReader::*)(ScriptFields&);
  static const std::map<std::string_view, Command>& Commands() {
    using Reader = PresetReader;
    // Built at the first call and shared by all readers. The keys are views of literals, so they
    // stay valid as long as the map.
    static const std::map<std::string_view, Command> commands = {
        {"steps", &Reader::Steps},   {"macro", &Reader::Macro},   {"link", &Reader::Link},
        {"pedals", &Reader::Pedals}, {"send", &Reader::Send},     {"sum", &Reader::Sum},
        {"shape", &Reader::Shape},   {"mirror", &Reader::Mirror}, {"random", &Reader::Random},
        {"sample", &Reader::Sample}, {"picture", &Reader::Image}, {"video", &Reader::Video},
        {"arp", &Reader::ArpLink},   {"scale", &Reader::Scale},   {"chord", &Reader::Chord},
        {"page", &Reader::Page},
    };
    return commands;
  }

  // "A > B = C" gives A, then C, and so on.
  static std::string Until(ScriptFields& fields, std::string& rest, std::string_view mark) {
    // With the mark " > ", "Macro 1 > Cutoff 1 = 0.4" gives "Macro 1" and leaves "Cutoff 1 = 0.4"
    // in rest for the next call. The part before the mark is copied out, as rest is overwritten
    // right after.
    const size_t at = rest.find(mark);
    if (at == std::string::npos) fields.Fail(std::string(iplug::Trimmed(mark)) + " is missing");
    const std::string before(iplug::Trimmed(std::string_view(rest).substr(0, at)));
    rest = iplug::Trimmed(std::string_view(rest).substr(at + mark.size()));
    return before;
  }

  int ParamNamed(const std::string& name, const ScriptFields& fields) const {
    const int param = mNames.FindParam(name);
    if (param < 0) fields.Fail("no parameter is called " + name);
    return param;
  }
  // Counts from 1 in the text and from 0 in the state: "2" gives 1.
  static int Oscillator(ScriptFields& fields) {
    return int(fields.Whole("the oscillator", 1, kOscillators)) - 1;
  }
  SavedOscillator& OscillatorOf(ScriptFields& fields) {
    return mState.oscillators[size_t(Oscillator(fields))];
  }
  static FxNodeId Pedal(const std::string& name, const ScriptFields& fields) {
    const FxNodeId node = FindPedal(name);
    if (node < 0) fields.Fail("no pedal is called " + name);
    return node;
  }

  // The first word was split off to find the command, so it is joined again: "Cutoff" and "1 =
  // 1800 Hz" give the name "Cutoff 1" and the value "1800 Hz".
  void Parameter(std::string_view first, ScriptFields& fields) {
    std::string rest = std::string(first) + " " + fields.Rest("= and a value");
    const std::string name = Until(fields, rest, " =");
    Note(ParamNamed(name, fields), rest, fields);
  }
  // Keeps the value with its line for SetParameters. Steps and Send pass through here too, so a
  // parameter set by its own line and again by one of those fails as well.
  void Note(int param, std::string text, const ScriptFields& fields) {
    if (!mSet.insert(param).second) fields.Fail(mNames.ParamName(param) + " is set twice");
    mValues.push_back({param, fields.Line(), std::move(text)});
  }
  void Steps(ScriptFields& fields) {
    std::string rest = fields.Rest("the kind");
    const std::string text = Until(fields, rest, "=");
    // Splits at the last blank, as a kind such as "Arp Joint" has one itself. Without a blank the
    // whole text is the kind and the number is empty, which becomes oscillator -1 below and fails.
    const size_t blank = std::min(text.rfind(' '), text.size());
    const auto kind =
        std::find_if(std::begin(kStepKinds), std::end(kStepKinds),
                     [&](const StepKind& k) { return k.name == text.substr(0, blank); });
    const int oscillator = iplug::ParseInt(std::string_view(text).substr(blank)).value_or(0) - 1;
    if (kind == std::end(kStepKinds) || !IsOscillator(oscillator)) {
      fields.Fail("no steps are called " + text);
    }
    std::istringstream values(rest);
    int step = 0;
    for (std::string value; values >> value; ++step) {
      // Stops before the index runs past this kind's slots into those of other parameters. Fewer
      // values are fine: the remaining steps aren't touched.
      if (step >= kArpSteps) fields.Fail("more than 16 steps");
      Note(ParamIndex::Block(oscillator, kind->slot + step), value, fields);
    }
  }
  // Switches and choices first: they decide what the text of a rate means.
  void SetParameters() {
    // The first pass sets what isn't of type Double, the second the Doubles. Each value goes into
    // mNames at once, so that ReadValue sees the switches already set.
    for (const bool ofNumbers : {false, true}) {
      for (const auto& [param, line, text] : mValues) {
        iplug::IParam& known = mNames.Param(param);
        if ((known.Kind() == iplug::IParam::Type::Double) != ofNumbers) continue;
        // The empty fields carry nothing but the line number, for the message if the text can't be
        // read. The state then gets what the parameter holds after Set, not the number as read.
        known.Set(mNames.ReadValue(param, text, ScriptFields("", line)));
        mState.params[size_t(param)] = known.Value();
      }
    }
    // Whoever else reads the preset doesn't know the defaults.
    for (int param = 0; param < kParameters; ++param) {
      double& value = mState.params[size_t(param)];
      if (std::isnan(value)) value = mNames.Param(param).Value();
    }
  }

  void Macro(ScriptFields& fields) {
    const auto macro = size_t(fields.Whole("the macro", 1, kMacros)) - 1;
    mState.macroNames[macro] = fields.Rest("the name");
  }
  // Both names end at their marks, source first. The depth gets fields of its own, so that AtEnd
  // can refuse anything that follows the number.
  void Link(ScriptFields& fields) {
    std::string rest = fields.Rest("the source");
    const std::string from = Until(fields, rest, " > "), to = Until(fields, rest, " =");
    const int source = FindModSourceId(from), param = ParamNamed(to, fields);
    if (source == kNoSource) fields.Fail("no source is called " + from);
    if (!CanLink(source, param)) fields.Fail(from + " can't move " + to);
    ScriptFields depth(rest, fields.Line());
    const double value = depth.Number("the depth");
    if (!depth.AtEnd() || value < -1 || value > 1) fields.Fail("the depth lies within -1 and 1");
    mState.LinksByParam().SetDepth(source, param, value);
  }

  // Replaces the whole order. "Chorus > Delay Reverb 2" goes like this: ">" closes the stage with
  // Chorus, "Reverb" ends the name Delay, "2" joins Reverb, and the last endStage stores Delay and
  // Reverb 2 side by side.
  void Pedals(ScriptFields& fields) {
    mState.stages.clear();
    std::vector<FxNodeId> stage;
    // Spans all stages, so a pedal can't stand in two of them either.
    std::set<FxNodeId> taken;
    std::string name;
    // A name is complete when the next one, a ">" or the end of the line follows, because a number
    // may still belong to it. With no name begun it does nothing.
    const auto end = [&] {  // of a name
      if (name.empty()) return;
      const FxNodeId node = Pedal(name, fields);
      if (!taken.insert(node).second) fields.Fail(name + " stands there twice");
      stage.push_back(node);
      name.clear();
    };
    // Fails for "Chorus >" or two marks in a row, which would leave a stage empty. The clear gives
    // the moved vector a known state before it is filled again.
    const auto endStage = [&] {
      end();
      if (stage.empty()) fields.Fail("a stage without a pedal");
      mState.stages.push_back(std::move(stage));
      stage.clear();
    };
    // Has to come before the loop, as the endStage after it would refuse the empty stage.
    if (fields.AtEnd()) return;  // none at all
    while (!fields.AtEnd()) {
      const std::string word(fields.Word("a pedal"));
      if (word == ">") {
        endStage();
      } else if (iplug::ParseInt(word)) {
        name += " " + word;
      } else {
        end();
        name = word;
      }
    }
    endStage();
  }
  // For "1 2 > Chorus = 0.5" the loop takes 0 and 1, the first Until must find nothing before ">",
  // and the second gives Chorus. Both oscillators then note "0.5". Naming one twice fails in Note.
  void Send(ScriptFields& fields) {
    std::vector<int> oscillators;
    while (fields.AtNumber()) oscillators.push_back(Oscillator(fields));
    std::string rest = fields.Rest(">");
    if (oscillators.empty() || !Until(fields, rest, ">").empty())
      fields.Fail("send 1 2 > PEDAL = 1");
    const FxNodeId node = Pedal(Until(fields, rest, "="), fields);
    for (int o : oscillators) Note(ParamIndex::RoutingMatrixParam(node, o), rest, fields);
  }
  void Sum(ScriptFields& fields) {
    std::string rest = fields.Rest("the pedal");
    const FxNodeId node = Pedal(Until(fields, rest, "="), fields);
    // Some pedals have a parameter for this and some, with a negative index, just a flag in the
    // state. Of several lines for such a flag the last one counts.
    const int param = ParamIndex::RoutingSumParam(node);
    if (param >= 0) return Note(param, rest, fields);
    if (rest != "on" && rest != "off") fields.Fail("on or off expected instead of " + rest);
    mState.sums[size_t(node)] = rest == "on";
  }

  // Compares with the names that ShapeName builds, the ones the writer uses. Index 0 holds the
  // oscillator's own wave, as lfo -1, and LFO n follows at n + 1. Nothing is returned after Fail,
  // which has to throw.
  SavedShape& ShapeNamed(const std::string& name, const ScriptFields& fields) {
    for (int o = 0; o < kOscillators; ++o) {
      for (int lfo = -1; lfo < kLfos; ++lfo) {
        if (ShapeName(o, lfo) == name) return mState.oscillators[size_t(o)].shapes[size_t(lfo + 1)];
      }
    }
    fields.Fail("no wave is called " + name);
  }
  void Shape(ScriptFields& fields) {
    std::string rest = fields.Rest("the wave");
    SavedShape& shape = ShapeNamed(Until(fields, rest, "="), fields);
    shape.points.clear();
    iplug::ReadList(rest, fields.Line(), [&](ScriptFields& point) {
      // Braces make x be read before y; the arguments of a plain function call would have no fixed
      // order.
      ShapePoint read{point.Number("x"), point.Number("y")};
      if (point.AtNumber()) read.curve = point.Number("the bend");
      if (!point.AtEnd()) read.sCurve = point.Word("S") == "S";
      // An equal x is allowed, so two points can stand above each other and the wave can jump.
      const bool isAfter = shape.points.empty() || shape.points.back().x <= read.x;
      if (read.x < 0 || read.x > 1 || !isAfter) fields.Fail("x rises from 0 to 1");
      if (std::max(std::abs(read.y), std::abs(read.curve)) > 1) {
        fields.Fail("y and bend lie within -1 and 1");
      }
      shape.points.push_back(read);
    });
  }
  void Mirror(ScriptFields& fields) { ShapeNamed(fields.Rest("the wave"), fields).mirror = true; }
  void Random(ScriptFields& fields) {
    const std::string name = fields.Rest("the LFO");
    const ModSource source = FindModSource(FindModSourceId(name));
    // An oscillator's own sources may include others than LFOs; those have rows from kLfos on and
    // are refused.
    if (!source.IsOwn() || source.row >= kLfos) fields.Fail("no LFO is called " + name);
    mState.oscillators[size_t(source.oscillator)].lfoNoiseSeed[size_t(source.row)] = true;
  }

  void Sample(ScriptFields& fields) {
    const int oscillator = Oscillator(fields);
    mState.oscillators[size_t(oscillator)].media.samplePath = fields.Rest("the file");
    mSampleLines.push_back({oscillator, ScriptFields("", fields.Line())});
  }
  void Image(ScriptFields& fields) {
    OscillatorMedia& media = OscillatorOf(fields).media;
    media.imagePath = fields.Rest("the file");
  }
  // The numbers come first because the path takes the rest of the line, blanks included.
  void Video(ScriptFields& fields) {
    OscillatorMedia& media = OscillatorOf(fields).media;
    media.videoTrimStart = fields.Number("the start");
    media.videoTrimEnd = fields.Number("the end");
    media.videoPath = fields.Rest("the file");
  }

  void ArpLink(ScriptFields& fields) {
    const int follower = Oscillator(fields);
    if (fields.Word(">") != ">") fields.Fail("arp 2 > 1: oscillator 2 follows 1");
    const int leader = Oscillator(fields);
    if (leader == follower) fields.Fail("it can't follow itself");
    // "arp 2 > 1" stores 0 in the second oscillator: the follower keeps the index of its leader.
    mState.oscillators[size_t(follower)].arpLink = leader;
  }
  void Scale(ScriptFields& fields) {
    mState.scaleRoot = int(fields.Whole("the root", 0, 11));
    const std::string name = fields.Rest("the scale");
    int scale = 0;
    while (scale < kScales && name != kScaleTable[scale].name) ++scale;
    if (scale == kScales) fields.Fail("no scale is called " + name);
    mState.scale = scale;
  }
  void Chord(ScriptFields& fields) {
    // A number starts a new chord that replaces the old one, while a word turns on one switch and
    // leaves the notes alone.
    if (!fields.AtNumber()) {
      const std::string_view what = fields.Word("notes, playback or flip");
      if (what != "playback" && what != "flip") fields.Fail("notes, playback or flip expected");
      (what == "playback" ? mState.chordPlayback : mState.oneKeyFlip) = true;
      return;
    }
    mState.chord.clear();
    while (!fields.AtEnd()) {
      // No two of kKeys keys lie further apart than kKeys - 1, in either direction.
      mState.chord.push_back(int(fields.Whole("the interval", 1 - kKeys, kKeys - 1)));
    }
  }
  // Each line turns on one flag and clears none, so a block can have several page lines.
  void Page(ScriptFields& fields) {
    SavedOscillator& oscillator = OscillatorOf(fields);
    const std::string_view page = fields.Word("FX, vocoder or notes");
    if (page != "FX" && page != "vocoder" && page != "notes") {
      fields.Fail("FX, vocoder or notes expected");
    }
    (page == "FX"        ? oscillator.showsFxPage
     : page == "vocoder" ? oscillator.showsVocoderPage
                         : oscillator.noteHighlight) = true;
  }

  struct Value {
    int param, line;
    std::string text;
  };

  SavedState& mState;
  PresetNames mNames;
  SongReader mSong;
  std::vector<Value> mValues;
  std::set<int> mSet;
  // Oscillators with a sample line, checked at the end of Read.
  std::vector<std::pair<int, ScriptFields>> mSampleLines;
};

}  // namespace

// Lines take effect as they are read, so after an exception the state may hold part of the text.
void ReadPresetText(std::string_view text, SavedState& state) { PresetReader(state).Read(text); }

}  // namespace zarvine
