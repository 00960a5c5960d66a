#include "render/RenderScript.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <map>

#include "plugin/arrangement/ProjectLimits.h"

using iplug::IMidiMsg;
using zarvine::AutomationLane;
using zarvine::ProjectSnapshot;
using zarvine::SeqItem;
using zarvine::Zarvine;

namespace {

constexpr int64_t kAnyFrame = std::numeric_limits<int32_t>::max();  // 12 hours at 48 kHz

// The fields of one line, taken from left to right.
class Fields {
 public:
  Fields(std::string_view text, int line) : mRest(text), mLine(line) {}

  [[noreturn]] void Fail(const std::string& text) const { throw ScriptError{mLine, text}; }

  std::string_view Word(const char* name) {
    const std::string_view word = Next();
    if (word.empty()) Fail(std::string(name) + " is missing");
    return word;
  }

  double Number(const char* name) {
    const std::string_view word = Word(name);
    double value = 0;
    const auto end = std::from_chars(word.begin(), word.end(), value);
    if (end.ec != std::errc() || end.ptr != word.end() || !std::isfinite(value)) {
      Fail(std::string(name) + " is no number: " + std::string(word));
    }
    return value;
  }

  float Beat(const char* name) {
    constexpr double kLast = zarvine::ProjectLimits::kLongestProject;
    const double beat = Number(name);
    if (beat < 0 || beat > kLast) {
      Fail(std::string(name) + " must lie within 0 and " + std::to_string(int(kLast)));
    }
    return float(beat);
  }

  // Decimal, or hexadecimal after 0x.
  int64_t Whole(const char* name, int64_t min, int64_t max) {
    const std::string_view word = Word(name);
    const bool hexadecimal = word.starts_with("0x") || word.starts_with("0X");
    const std::string_view digits = word.substr(hexadecimal ? 2 : 0);
    int64_t value = 0;
    const auto end = std::from_chars(digits.begin(), digits.end(), value, hexadecimal ? 16 : 10);
    if (end.ec == std::errc::invalid_argument || end.ptr != digits.end()) {
      Fail(std::string(name) + " is no whole number: " + std::string(word));
    }
    if (end.ec != std::errc() || value < min || value > max) {
      Fail(std::string(name) + " must lie within " + std::to_string(min) + " and " +
           std::to_string(max) + ": " + std::string(word));
    }
    return value;
  }

  // The frame of a closing "at FRAME"; without it the event holds from the start.
  int64_t OptionalAt() {
    if (AtEnd()) return 0;
    const std::string_view word = Next();
    if (word != "at") Fail("\"at\" expected instead of " + std::string(word));
    return Whole("the frame", 0, kAnyFrame);
  }

  ScriptFile File() {
    const ScriptFile file{std::string(mRest), mLine};
    if (file.path.empty()) Fail("the file is missing");
    mRest = {};
    return file;
  }

  bool AtEnd() const { return mRest.empty(); }
  bool AtNumber() const { return !AtEnd() && !mRest.starts_with("at"); }

 private:
  static constexpr const char* kBlanks = " \t\r";

  std::string_view Next() {
    const size_t end = std::min(mRest.find_first_of(kBlanks), mRest.size());
    const std::string_view word = mRest.substr(0, end);
    mRest.remove_prefix(std::min(mRest.find_first_not_of(kBlanks, end), mRest.size()));
    return word;
  }

  std::string_view mRest;
  const int mLine;
};

void Channels(Fields& fields, RenderScript& script) {
  const std::string_view which = fields.Word("master or all");
  if (which != "master" && which != "all") {
    fields.Fail("master or all expected instead of " + std::string(which));
  }
  script.allChannels = which == "all";
}

void Tempo(Fields& fields, RenderScript& script) {
  const double tempo = fields.Number("the tempo");
  const int64_t at = fields.OptionalAt();
  script.events.push_back([=](TestHost& host, Zarvine&) {
    host.Schedule(at, [=, &host] {
      if (!host.time) host.time.emplace();
      host.time->tempo = tempo;
    });
  });
}

void Parameter(Fields& fields, RenderScript& script, bool normalised) {
  const int param = int(fields.Whole("the parameter", 0, zarvine::kParameters - 1));
  const double value = fields.Number("the value");
  const int64_t at = fields.OptionalAt();
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    host.Automate(param, normalised ? value : synth.GetParam(param)->Normalize(value), at);
  });
}

void Midi(Fields& fields, RenderScript& script) {
  const int64_t at = fields.Whole("the frame", 0, kAnyFrame);
  const int status = int(fields.Whole("the status", 0x80, 0xEF));
  const int data1 = int(fields.Whole("the first data byte", 0, 127));
  const int data2 = fields.AtEnd() ? 0 : int(fields.Whole("the second data byte", 0, 127));
  script.events.push_back([=](TestHost& host, Zarvine&) {
    host.Midi(IMidiMsg::Make(uint8_t(status & 0xF0), status & 0x0F, data1, data2), at);
  });
}

void Note(Fields& fields, RenderScript& script) {
  const int64_t at = fields.Whole("the frame", 0, kAnyFrame);
  const int key = int(fields.Whole("the key", 0, 127));
  const int velocity = int(fields.Whole("the velocity", 0, 127));
  const int64_t length = fields.Whole("the length", 1, kAnyFrame);
  script.events.push_back([=](TestHost& host, Zarvine&) { host.Note(key, velocity, at, length); });
}

// ---- The arrangement

ProjectSnapshot& Project(RenderScript& script) {
  if (!script.project) script.project.emplace();
  return *script.project;
}

int Track(Fields& fields) { return int(fields.Whole("the track", 0, zarvine::kGlobalTrack)); }

void Score(Fields& fields, RenderScript& script) {
  std::vector<SeqItem>& items = Project(script).tracks[size_t(Track(fields))].items;
  if (items.empty()) items.emplace_back();
  zarvine::SeqNote note;
  note.start = fields.Beat("the beat");
  note.length = fields.Beat("the length");
  note.pitch = int(fields.Whole("the key", 0, 127));
  note.velocity = int(fields.Whole("the velocity", 1, 127));
  items[0].notes.push_back(note);
  items[0].length = std::max(items[0].length, note.start + note.length);
}

void Automate(Fields& fields, RenderScript& script) {
  std::vector<AutomationLane>& lanes = Project(script).tracks[size_t(Track(fields))].lanes;
  const int target =
      int(fields.Whole("the target", zarvine::kModWheelTarget, zarvine::kParameters - 1));
  auto lane = std::find_if(lanes.begin(), lanes.end(),
                           [&](const AutomationLane& known) { return known.target == target; });
  if (lane == lanes.end()) {
    lane = lanes.emplace(lanes.end());
    lane->target = target;
  }
  const float beat = fields.Beat("the beat");
  lane->points.push_back({beat, float(std::clamp(fields.Number("the value"), 0.0, 1.0))});
}

void Clip(Fields& fields, RenderScript& script) {
  auto& tracks = Project(script).audioTracks;
  tracks.resize(2);
  SeqItem& clip = tracks[1].clips.emplace_back();
  clip.start = fields.Beat("the beat");
  clip.length = fields.Beat("the length");
  script.clips.push_back(fields.File());
  clip.filePath = script.clips.back().path;
}

void Loop(Fields& fields, RenderScript& script) {
  Project(script).loopStart = fields.Beat("the start");
  Project(script).loopEnd = fields.Beat("the end");
}

void Play(Fields& fields, RenderScript& script) {
  const double beat = fields.AtNumber() ? fields.Beat("the beat") : 0;
  const int64_t at = fields.OptionalAt();
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    host.Schedule(at, [=, &synth] { synth.SetSequencerPlaying(true, beat); });
  });
}

void Stop(Fields& fields, RenderScript& script) {
  const int64_t at = fields.OptionalAt();
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    host.Schedule(at, [&synth] { synth.SetSequencerPlaying(false, synth.transport.position); });
  });
}

void FitLength(ProjectSnapshot& project) {
  float end = std::max(project.length, project.loopEnd);
  const auto include = [&](const std::vector<SeqItem>& items) {
    for (const SeqItem& item : items) end = std::max(end, item.start + item.length);
  };
  for (const auto& track : project.tracks) {
    include(track.items);
    for (const AutomationLane& lane : track.lanes) {
      for (const auto& point : lane.points) end = std::max(end, point.beat);
    }
  }
  for (const auto& track : project.audioTracks) include(track.clips);
  project.length = end;
}

using Command = std::function<void(Fields&, RenderScript&)>;

const std::map<std::string_view, Command>& Commands() {
  static const std::map<std::string_view, Command> commands = {
      {"rate",
       [](Fields& f, RenderScript& s) { s.rate = double(f.Whole("the rate", 1, 1'000'000)); }},
      {"block", [](Fields& f, RenderScript& s) { s.block = int(f.Whole("the size", 1, 1 << 20)); }},
      {"frames",
       [](Fields& f, RenderScript& s) { s.frames = f.Whole("the length", 1, kAnyFrame); }},
      {"channels", Channels},
      {"out", [](Fields& f, RenderScript& s) { s.out = f.File(); }},
      {"load", [](Fields& f, RenderScript& s) { s.load = f.File(); }},
      {"save", [](Fields& f, RenderScript& s) { s.save = f.File(); }},
      {"input", [](Fields& f, RenderScript& s) { s.input = f.File(); }},
      {"tempo", Tempo},
      {"param", [](Fields& f, RenderScript& s) { Parameter(f, s, false); }},
      {"normalized", [](Fields& f, RenderScript& s) { Parameter(f, s, true); }},
      {"midi", Midi},
      {"note", Note},
      {"score", Score},
      {"automate", Automate},
      {"clip", Clip},
      {"loop", Loop},
      {"play", Play},
      {"stop", Stop},
  };
  return commands;
}

std::string_view Trimmed(std::string_view line) {
  const size_t begin = std::min(line.find_first_not_of(" \t\r"), line.size());
  return line.substr(begin, line.find_last_not_of(" \t\r") + 1 - begin);
}

}  // namespace

RenderScript ReadScript(std::istream& text) {
  RenderScript script;
  int number = 0;
  for (std::string line; std::getline(text, line);) {
    Fields fields(Trimmed(line), ++number);
    if (fields.AtEnd() || Trimmed(line)[0] == '#') continue;
    const std::string_view name = fields.Word("the command");
    const auto command = Commands().find(name);
    if (command == Commands().end()) fields.Fail("unknown command: " + std::string(name));
    command->second(fields, script);
    if (!fields.AtEnd()) fields.Fail("more than " + std::string(name) + " takes");
  }
  if (script.frames == 0) throw ScriptError{0, "frames is missing"};
  if (script.project) FitLength(*script.project);
  return script;
}
