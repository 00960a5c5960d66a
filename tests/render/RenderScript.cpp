/*
 * Turns the lines of a text script into settings and actions for an offline render of the
 * instrument or its effects edition. ReadScript looks up a command for each line, whose reader
 * takes the fields at once and either sets a value or appends a function to `events` or
 * `arrangement`. Those functions run later, in Prepare, when there is a host and a plugin; some of
 * them only schedule work for a frame. SaveState and WriteParameters write out what the plugin
 * then holds. Faults with files are thrown as ScriptError with the line that named the file.
 */
#include "render/RenderScript.h"

#include <algorithm>
#include <filesystem>
#include <limits>
#include <map>

#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "media/AudioFileDecoder.h"
#include "media/OscillatorMedia.h"
#include "media/VideoMedia.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/PresetText.h"
#include "plugin/Transport.h"
#include "plugin/arrangement/AutomationLane.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "plugin/arrangement/ProjectSnapshot.h"

using Fields = ScriptFields;
using iplug::IMidiMsg;
using zarvine::AutomationLane;
using zarvine::DecodeAudioFile;
using zarvine::DecodedAudio;
using zarvine::ProjectSnapshot;
using zarvine::SeqItem;
using zarvine::Zarvine;

namespace {

// Valid only where the host holds the instrument. The commands that use it are marked
// `ofInstrument`, and ReadRenderLine refuses them for the effects edition.
Zarvine& SynthOf(TestHost& host) { return static_cast<Zarvine&>(host.Plugin()); }

constexpr int64_t kAnyFrame = std::numeric_limits<int32_t>::max();  // 12 hours at 48 kHz

// The frame of a closing "at FRAME"; without it the event holds from the start.
int64_t OptionalAt(Fields& fields) {
  // Has to be read after the command's other fields, since an ended line means frame 0 here.
  if (fields.AtEnd()) return 0;
  const std::string_view word = fields.Word("at");
  if (word != "at") fields.Fail("\"at\" expected instead of " + std::string(word));
  return fields.Whole("the frame", 0, kAnyFrame);
}

float Beat(Fields& fields, const char* name) {
  constexpr double kLast = zarvine::ProjectLimits::kLongestProject;
  const double beat = fields.Number(name);
  if (beat < 0 || beat > kLast) {
    fields.Fail(std::string(name) + " must lie within 0 and " + std::to_string(int(kLast)));
  }
  return float(beat);
}

void Edition(Fields& fields, RenderScript& script) {
  // Other commands depend on the edition while they are read: Parameter takes its range from it,
  // and ReadRenderLine decides by it which commands exist. A later switch would leave earlier
  // lines checked against the wrong plugin.
  if (script.begun) fields.Fail("edition must be the first command");
  const std::string_view which = fields.Word("effects");
  if (which != "effects") fields.Fail("effects expected instead of " + std::string(which));
  script.effects = true;
}

void Channels(Fields& fields, RenderScript& script) {
  const std::string_view which = fields.Word("master or all");
  if (which != "master" && which != "all") {
    fields.Fail("master or all expected instead of " + std::string(which));
  }
  script.allChannels = which == "all";
}

void Tempo(Fields& fields, RenderScript& script) {
  const double tempo = fields.Number("the tempo");
  const int64_t at = OptionalAt(fields);
  // The outer function runs in Prepare, the inner one at frame `at`. The inner one keeps a
  // reference to the host, which therefore has to outlive the schedule, while tempo and frame are
  // copied.
  script.events.push_back([=](TestHost& host) {
    host.Schedule(at, [=, &host] {
      // Creates the time information only if there is none, so that a second tempo changes just
      // this field and keeps the rest.
      if (!host.time) host.time.emplace();
      host.time->tempo = tempo;
    });
  });
}

void Parameter(Fields& fields, RenderScript& script, bool normalised) {
  const int count = script.effects ? int(fxedition::kParameters) : int(zarvine::kParameters);
  const int param = int(fields.Whole("the parameter", 0, count - 1));
  const double value = fields.Number("the value");
  const int64_t at = OptionalAt(fields);
  script.events.push_back([=](TestHost& host) {
    // The range that Normalize needs belongs to the plugin's parameter, which isn't at hand while
    // the script is read. A value from `normalized` goes through as it is.
    const iplug::IParam& changed = *host.Plugin().GetParam(param);
    host.Automate(param, normalised ? value : changed.Normalize(value), at);
  });
}

// Tells why a sound can't be read.
[[noreturn]] void FailToRead(const ScriptFile& file) {
  DecodedAudio audio;
  std::string error;
  // Decodes the file once more just for the message, because the callers have learnt only that it
  // failed.
  DecodeAudioFile(file.path, audio, &error);
  throw ScriptError{file.line, "no readable sound: " + file.path + ". " + error};
}

void PlaySample(int oscillator, TestHost& host, const Zarvine& synth) {
  const int waveform = zarvine::ParamIndex::Block(oscillator, zarvine::kSlotWaveform);
  host.Automate(waveform, synth.GetParam(waveform)->Normalize(zarvine::kWaveSample));
}

void Sample(Fields& fields, RenderScript& script) {
  const int oscillator = int(fields.Whole("the oscillator", 0, zarvine::kOscillators - 1));
  const ScriptFile file = fields.File();
  script.events.push_back([=](TestHost& host) {
    Zarvine& synth = SynthOf(host);
    if (!synth.LoadOscillatorSample(oscillator, file.path)) FailToRead(file);
    PlaySample(oscillator, host, synth);
  });
}

// Beside the sample that is there, without the file that would remember it.
void Video(Fields& fields, RenderScript& script) {
  const int oscillator = int(fields.Whole("the oscillator", 0, zarvine::kOscillators - 1));
  const ScriptFile file = fields.File();
  script.events.push_back([=](TestHost& host) {
    Zarvine& synth = SynthOf(host);
    std::string error;
    // The reader is made only to see whether the file can be opened as a video, and is dropped at
    // once.
    if (!ZarvineVideoMedia::CreateReader(file.path, error, 0, false)) {
      throw ScriptError{file.line, "no readable video: " + file.path + ". " + error};
    }
    zarvine::OscillatorMediaSlot& media = synth.media[size_t(oscillator)];
    // An oscillator without a sample gets the video's own sound. The result isn't looked at, so a
    // video without readable sound still goes on.
    if (media.Get()->samplePath.empty()) synth.LoadOscillatorSample(oscillator, file.path);
    media.Update([&](zarvine::OscillatorMedia& changed) { changed.videoPath = file.path; });
    PlaySample(oscillator, host, synth);
  });
}

void Midi(Fields& fields, RenderScript& script) {
  const int64_t at = fields.Whole("the frame", 0, kAnyFrame);
  const int status = int(fields.Whole("the status", 0x80, 0xEF));
  const int data1 = int(fields.Whole("the first data byte", 0, 127));
  // Messages such as program change have one data byte, so the second may be left out and is 0.
  const int data2 = fields.AtEnd() ? 0 : int(fields.Whole("the second data byte", 0, 127));
  script.events.push_back([=](TestHost& host) {
    // The status byte is split into kind and channel: 0x93 gives 0x90 and channel 3, counted from
    // 0.
    host.Midi(IMidiMsg::Make(uint8_t(status & 0xF0), status & 0x0F, data1, data2), at);
  });
}

void Note(Fields& fields, RenderScript& script) {
  const int64_t at = fields.Whole("the frame", 0, kAnyFrame);
  const int key = int(fields.Whole("the key", 0, 127));
  const int velocity = int(fields.Whole("the velocity", 0, 127));
  const int64_t length = fields.Whole("the length", 1, kAnyFrame);
  script.events.push_back([=](TestHost& host) { host.Note(key, velocity, at, length); });
}

// ---- The arrangement

int Track(Fields& fields) { return int(fields.Whole("the track", 0, zarvine::kGlobalTrack)); }

void Score(Fields& fields, RenderScript& script) {
  const size_t track = size_t(Track(fields));
  zarvine::SeqNote note;
  note.start = Beat(fields, "the beat");
  note.length = Beat(fields, "the length");
  note.pitch = int(fields.Whole("the key", 0, 127));
  note.velocity = int(fields.Whole("the velocity", 1, 127));
  script.arrangement.push_back([=](ProjectSnapshot& project) {
    std::vector<SeqItem>& items = project.tracks[track].items;
    // A track's notes all go into its first item, including one that the project brought along,
    // and their beats count from that item's start. The item grows with them: a note at 3 of
    // length 2 makes it at least 5 long.
    if (items.empty()) items.emplace_back();
    items[0].notes.push_back(note);
    items[0].length = std::max(items[0].length, note.start + note.length);
  });
}

void Automate(Fields& fields, RenderScript& script) {
  const size_t track = size_t(Track(fields));
  const int target =
      int(fields.Whole("the target", zarvine::kModWheelTarget, zarvine::kParameters - 1));
  const float beat = Beat(fields, "the beat");
  const float value = float(std::clamp(fields.Number("the value"), 0.0, 1.0));
  script.arrangement.push_back([=](ProjectSnapshot& project) {
    std::vector<AutomationLane>& lanes = project.tracks[track].lanes;
    // Lines with the same target share one lane, as a project with two lanes for one target is
    // refused when it is read.
    auto lane = std::find_if(lanes.begin(), lanes.end(),
                             [&](const AutomationLane& known) { return known.target == target; });
    if (lane == lanes.end()) {
      // Adding may move the lanes in memory, so the iterator is taken anew from the result.
      lane = lanes.emplace(lanes.end());
      lane->target = target;
    }
    lane->points.push_back({beat, value});
  });
}

void Clip(Fields& fields, RenderScript& script) {
  SeqItem clip;
  clip.start = Beat(fields, "the beat");
  clip.length = Beat(fields, "the length");
  // The file is also kept apart from the clip, with its line, so that Prepare can load it early
  // and name the right line if that fails.
  script.clips.push_back(fields.File());
  clip.filePath = script.clips.back().path;
  script.arrangement.push_back([clip](ProjectSnapshot& project) {
    // Clips go to the second audio track. The first is left alone, but has to exist for the index
    // to be valid.
    if (project.audioTracks.size() < 2) project.audioTracks.resize(2);
    project.audioTracks[1].clips.push_back(clip);
  });
}

void Loop(Fields& fields, RenderScript& script) {
  const float start = Beat(fields, "the start"), end = Beat(fields, "the end");
  script.arrangement.push_back([=](ProjectSnapshot& project) {
    project.loopStart = start;
    project.loopEnd = end;
  });
}

void Play(Fields& fields, RenderScript& script) {
  // The beat is optional, and what comes next decides: `play 4 at 100` starts from beat 4, `play
  // at 100` from beat 0.
  const double beat = fields.AtNumber() ? Beat(fields, "the beat") : 0;
  const int64_t at = OptionalAt(fields);
  script.events.push_back([=](TestHost& host) {
    Zarvine& synth = SynthOf(host);
    host.Schedule(at, [=, &synth] { synth.SetSequencerPlaying(true, beat); });
  });
}

void Stop(Fields& fields, RenderScript& script) {
  const int64_t at = OptionalAt(fields);
  script.events.push_back([=](TestHost& host) {
    Zarvine& synth = SynthOf(host);
    // The position is read when the frame is reached, so the sequencer stops where it has got to
    // and not where it stood during Prepare.
    host.Schedule(at, [&synth] { synth.SetSequencerPlaying(false, synth.transport.position); });
  });
}

// Lengthens the project until the loop, items, clips and automation points fit, and doesn't
// shorten it. With length 8, a clip at 6 that lasts 4 gives 10.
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

// `channels` 2 also for a file that has one: it feeds both sides.
Sound ReadInput(const ScriptFile& file, double rate, int channels) {
  DecodedAudio audio;
  if (!DecodeAudioFile(file.path, audio)) FailToRead(file);
  // Samples are passed on as they are, without conversion, so another rate would change pitch and
  // duration.
  if (audio.sampleRate != rate) {
    throw ScriptError{file.line, "its rate of " + std::to_string(int(audio.sampleRate)) +
                                     " is not the script's: " + file.path};
  }
  const size_t stored = size_t(audio.channels);
  Sound sound;
  // At least `channels` come out, and two at most from a file with more. With `channels` 1 a mono
  // file gives one and a stereo file two; with 2 a mono file gives its only channel twice, because
  // `source` stops at the last one stored.
  for (size_t c = 0; c < std::max(size_t(channels), std::min<size_t>(stored, 2)); ++c) {
    auto& channel = sound.channels.emplace_back(size_t(audio.Frames()));
    const size_t source = std::min(c, stored - 1);
    for (size_t i = 0; i < channel.size(); ++i) channel[i] = audio.samples[i * stored + source];
  }
  return sound;
}

// Stands at the same line as in the script, so that a fault tells the right one.
void Preset(Fields& fields, RenderScript& script) {
  // The line breaks so far tell where the text ends. A first preset line at 5 gets 4 breaks before
  // it; a next one at 7 gets 7 - 1 - 4 = 2 more.
  const auto lines = std::count(script.preset.begin(), script.preset.end(), '\n');
  script.preset.append(size_t(fields.Line() - 1 - lines), '\n');
  script.preset += fields.Rest("a line of a preset");
}

struct Command {
  std::function<void(Fields&, RenderScript&)> read;
  bool ofInstrument = false;  // alone
};

// Built on the first call and then shared. The keys are views of string literals, which last as
// long as the program.
const std::map<std::string_view, Command>& Commands() {
  static const std::map<std::string_view, Command> commands = {
      {"edition", {Edition}},
      {"rate",
       {[](Fields& f, RenderScript& s) { s.rate = double(f.Whole("the rate", 1, 1'000'000)); }}},
      {"block",
       {[](Fields& f, RenderScript& s) { s.block = int(f.Whole("the size", 1, 1 << 20)); }}},
      {"frames",
       {[](Fields& f, RenderScript& s) { s.frames = f.Whole("the length", 1, kAnyFrame); }}},
      {"channels", {Channels}},
      {"out", {[](Fields& f, RenderScript& s) { s.out = f.File(); }}},
      {"load", {[](Fields& f, RenderScript& s) { s.load = f.File(); }}},
      {"save", {[](Fields& f, RenderScript& s) { s.save = f.File(); }}},
      {"input", {[](Fields& f, RenderScript& s) { s.input = f.File(); }}},
      {"parameters", {[](Fields& f, RenderScript& s) { s.parameters = f.File(); }}},
      {"tempo", {Tempo}},
      {"param", {[](Fields& f, RenderScript& s) { Parameter(f, s, false); }}},
      {"normalized", {[](Fields& f, RenderScript& s) { Parameter(f, s, true); }}},
      {"midi", {Midi}},
      {"note", {Note}},
      {"preset", {Preset, true}},
      {"sample", {Sample, true}},
      {"video", {Video, true}},
      {"song", {[](Fields& f, RenderScript& s) { s.song = f.File(); }, true}},
      {"score", {Score, true}},
      {"automate", {Automate, true}},
      {"clip", {Clip, true}},
      {"loop", {Loop, true}},
      {"play", {Play, true}},
      {"stop", {Stop, true}},
  };
  return commands;
}

}  // namespace

bool ReadRenderLine(std::string_view name, ScriptFields& fields, RenderScript& script) {
  const auto command = Commands().find(name);
  // An unknown name isn't a fault here: the caller decides what to do with it, and ReadScript
  // makes it one.
  if (command == Commands().end()) return false;
  if (script.effects && command->second.ofInstrument) {
    fields.Fail("the effects edition has no " + std::string(name));
  }
  command->second.read(fields, script);
  // Set only after the command has been read, since Edition itself checks it. A second `edition`
  // is refused for the same reason.
  script.begun = true;
  return true;
}

RenderScript ReadScript(std::istream& text) {
  RenderScript script;
  ReadScriptLines(text, [&](std::string_view name, ScriptFields& fields) {
    if (!ReadRenderLine(name, fields, script)) {
      fields.Fail("unknown command: " + std::string(name));
    }
  });
  // A script with a song may leave out the length. The fault belongs to no single line, hence 0.
  if (script.frames == 0 && script.song.path.empty()) throw ScriptError{0, "frames is missing"};
  return script;
}

namespace {

bool IsPreset(const std::string& path) { return path.ends_with(".fxp"); }
bool IsText(const std::string& path) { return path.ends_with(".txt"); }

void LoadState(const ScriptFile& file, iplug::PluginBase& plugin,
               const std::function<bool(const std::string&)>& loadPreset) {
  if (file.path.empty()) return;
  std::string state;
  // An .fxp file goes through the preset library of the plugin; any other ending is taken for a
  // state as the host keeps it.
  const bool loaded = IsPreset(file.path) ? loadPreset(file.path)
                                          : iplug::ReadWholeFile(file.path, state) &&
                                                plugin.HostLoadState(state.data(), state.size());
  if (!loaded) throw ScriptError{file.line, "no readable state: " + file.path};
}

// The instrument's state, as `change` has left it.
void ChangeState(Zarvine& synth, const std::function<void(zarvine::SavedState&)>& change) {
  // Takes the state out, changes its decoded form and puts it back. Loading comes last, so if
  // `change` throws, the synth keeps what it had.
  iplug::ByteChunk before, after;
  synth.SerializeState(before);
  const auto decoded = zarvine::DecodeState(before);
  change(decoded->state);
  zarvine::EncodeState(decoded->state, after);
  synth.UnserializeState(after, 0);
}

void LoadText(const ScriptFile& file, Zarvine& synth) {
  std::string text;
  if (!iplug::ReadWholeFile(file.path, text)) {
    throw ScriptError{file.line, "can't be read: " + file.path};
  }
  ChangeState(synth, [&](zarvine::SavedState& state) {
    // The file describes a whole sound, so it starts from the start state and not from what the
    // synth holds. The script's own `preset` lines, in Prepare, change the current state instead.
    state = *zarvine::StartState();
    try {
      zarvine::ReadPresetText(text, state);
    } catch (const ScriptError& error) {
      // The error's line counts within the text file. It moves into the message, and the line of
      // the script takes its place.
      throw ScriptError{file.line,
                        file.path + ", line " + std::to_string(error.line) + ": " + error.text};
    }
  });
}

bool SaveText(const std::string& path, iplug::PluginBase& plugin) {
  iplug::ByteChunk state;
  return plugin.SerializeState(state) &&
         iplug::WriteWholeFile(path, zarvine::WritePresetText(zarvine::DecodeState(state)->state));
}

}  // namespace

void Prepare(const RenderScript& script, TestHost& host, fxedition::ZarvineFX& effects) {
  LoadState(script.load, effects,
            [&](const std::string& path) { return effects.presetLibrary->LoadPresetFile(path); });
  if (!script.input.path.empty()) {
    Sound input = ReadInput(script.input, script.rate, 1);
    // A mono file stays mono for the effects, so the host is connected with one input and two
    // outputs. This has to be looked at before the sound is moved away.
    if (input.channels.size() == 1) host.Connect(1, 2);
    host.Input(std::move(input));
  }
  for (const auto& event : script.events) event(host);
}

// The project is taken by value, so the arrangement changes a copy of its own.
void Prepare(const RenderScript& script, TestHost& host, Zarvine& synth, ProjectSnapshot project) {
  if (IsText(script.load.path)) {
    LoadText(script.load, synth);
  } else {
    LoadState(script.load, synth,
              [&](const std::string& path) { return synth.presetLibrary.LoadPresetFile(path); });
  }
  // Comes after loading, so that these lines alter the loaded state and aren't replaced by it.
  if (!script.preset.empty()) {
    ChangeState(synth,
                [&](zarvine::SavedState& state) { zarvine::ReadPresetText(script.preset, state); });
  }
  if (!script.input.path.empty()) host.Input(ReadInput(script.input, script.rate, 2));
  // The clips are loaded before the project that uses them is handed over, and an unreadable one
  // ends the run here.
  for (const ScriptFile& clip : script.clips) {
    if (!synth.GetClipSample(clip.path)) FailToRead(clip);
  }
  for (const auto& add : script.arrangement) add(project);
  // Without arrangement commands nothing is submitted, not even the project that was passed in.
  if (!script.arrangement.empty()) {
    FitLength(project);
    synth.SubmitProject(std::move(project), 0);
  }
  // Run last and in the script's order, so that they act on the loaded state and the submitted
  // project.
  for (const auto& event : script.events) event(host);
}

void SaveState(const ScriptFile& file, iplug::PluginBase& plugin) {
  iplug::ByteChunk preset;
  std::vector<uint8_t> state;
  // The ending picks the form: .txt as text, .fxp as a preset named after the file, so that
  // lead.fxp is called "lead", and the rest as the host's state. In each, `&&` keeps a file from
  // being written when the state can't be had.
  const bool saved =
      IsText(file.path) ? SaveText(file.path, plugin)
      : IsPreset(file.path)
          ? plugin.SerializeState(preset) &&
                iplug::WriteFxpFile(file.path, std::filesystem::path(file.path).stem().string(),
                                    preset)
          : plugin.HostSaveState(state) &&
                iplug::WriteWholeFile(file.path,
                                      {reinterpret_cast<const char*>(state.data()), state.size()});
  if (!saved) throw ScriptError{file.line, "can't be written: " + file.path};
}

void WriteParameters(const ScriptFile& file, const iplug::PluginBase& plugin) {
  std::string lines;
  for (int i = 0; i < plugin.ParamCount(); ++i) {
    const iplug::IParam& param = *plugin.GetParam(i);
    // One line for each parameter, separated by tabs: index, name, label and the value as the
    // plugin displays it at this moment.
    lines += std::to_string(i) + "\t" + param.Name() + "\t" + param.Label() + "\t" +
             param.Display() + "\n";
  }
  if (!iplug::WriteWholeFile(file.path, lines)) {
    throw ScriptError{file.line, "can't be written: " + file.path};
  }
}
