#include "render/RenderScript.h"

#include <algorithm>
#include <filesystem>
#include <limits>
#include <map>

#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "media/AudioFileDecoder.h"
#include "media/OscillatorMedia.h"
#include "media/VideoMedia.h"
#include "persistence/presets/PresetLibrary.h"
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

constexpr int64_t kAnyFrame = std::numeric_limits<int32_t>::max();  // 12 hours at 48 kHz

// The frame of a closing "at FRAME"; without it the event holds from the start.
int64_t OptionalAt(Fields& fields) {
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
  script.events.push_back([=](TestHost& host, Zarvine&) {
    host.Schedule(at, [=, &host] {
      if (!host.time) host.time.emplace();
      host.time->tempo = tempo;
    });
  });
}

void Parameter(Fields& fields, RenderScript& script, bool normalised) {
  const int param = fields.Param();
  const double value = fields.Number("the value");
  const int64_t at = OptionalAt(fields);
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    host.Automate(param, normalised ? value : synth.GetParam(param)->Normalize(value), at);
  });
}

// Tells why a sound can't be read.
[[noreturn]] void FailToRead(const ScriptFile& file) {
  DecodedAudio audio;
  std::string error;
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
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    if (!synth.LoadOscillatorSample(oscillator, file.path)) FailToRead(file);
    PlaySample(oscillator, host, synth);
  });
}

// Beside the sample that is there, without the file that would remember it.
void Video(Fields& fields, RenderScript& script) {
  const int oscillator = int(fields.Whole("the oscillator", 0, zarvine::kOscillators - 1));
  const ScriptFile file = fields.File();
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    std::string error;
    if (!ZarvineVideoMedia::CreateReader(file.path, error, 0, false)) {
      throw ScriptError{file.line, "no readable video: " + file.path + ". " + error};
    }
    zarvine::OscillatorMediaSlot& media = synth.media[size_t(oscillator)];
    if (media.Get()->samplePath.empty()) synth.LoadOscillatorSample(oscillator, file.path);
    media.Update([&](zarvine::OscillatorMedia& changed) { changed.videoPath = file.path; });
    PlaySample(oscillator, host, synth);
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
    auto lane = std::find_if(lanes.begin(), lanes.end(),
                             [&](const AutomationLane& known) { return known.target == target; });
    if (lane == lanes.end()) {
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
  script.clips.push_back(fields.File());
  clip.filePath = script.clips.back().path;
  script.arrangement.push_back([clip](ProjectSnapshot& project) {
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
  const double beat = fields.AtNumber() ? Beat(fields, "the beat") : 0;
  const int64_t at = OptionalAt(fields);
  script.events.push_back([=](TestHost& host, Zarvine& synth) {
    host.Schedule(at, [=, &synth] { synth.SetSequencerPlaying(true, beat); });
  });
}

void Stop(Fields& fields, RenderScript& script) {
  const int64_t at = OptionalAt(fields);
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

Sound ReadInput(const ScriptFile& file, double rate) {
  DecodedAudio audio;
  if (!DecodeAudioFile(file.path, audio)) FailToRead(file);
  if (audio.sampleRate != rate) {
    throw ScriptError{file.line, "its rate of " + std::to_string(int(audio.sampleRate)) +
                                     " is not the script's: " + file.path};
  }
  const size_t channels = size_t(audio.channels);
  Sound sound;
  for (size_t c = 0; c < 2; ++c) {
    auto& channel = sound.channels.emplace_back(size_t(audio.Frames()));
    const size_t source = std::min(c, channels - 1);  // mono feeds both sides
    for (size_t i = 0; i < channel.size(); ++i) channel[i] = audio.samples[i * channels + source];
  }
  return sound;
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
      {"sample", Sample},
      {"video", Video},
      {"song", [](Fields& f, RenderScript& s) { s.song = f.File(); }},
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

}  // namespace

bool ReadRenderLine(std::string_view name, ScriptFields& fields, RenderScript& script) {
  const auto command = Commands().find(name);
  if (command == Commands().end()) return false;
  command->second(fields, script);
  return true;
}

RenderScript ReadScript(std::istream& text) {
  RenderScript script;
  ReadScriptLines(text, [&](std::string_view name, ScriptFields& fields) {
    if (!ReadRenderLine(name, fields, script)) {
      fields.Fail("unknown command: " + std::string(name));
    }
  });
  if (script.frames == 0 && script.song.path.empty()) throw ScriptError{0, "frames is missing"};
  return script;
}

namespace {

bool IsPreset(const std::string& path) { return path.ends_with(".fxp"); }

bool LoadState(const std::string& path, Zarvine& synth) {
  if (IsPreset(path)) return synth.presetLibrary.LoadPresetFile(path);
  std::string state;
  return iplug::ReadWholeFile(path, state) && synth.HostLoadState(state.data(), state.size());
}

}  // namespace

void Prepare(const RenderScript& script, TestHost& host, Zarvine& synth, ProjectSnapshot project) {
  if (!script.load.path.empty() && !LoadState(script.load.path, synth)) {
    throw ScriptError{script.load.line, "no readable state: " + script.load.path};
  }
  if (!script.input.path.empty()) host.Input(ReadInput(script.input, script.rate));
  for (const ScriptFile& clip : script.clips) {
    if (!synth.GetClipSample(clip.path)) FailToRead(clip);
  }
  for (const auto& add : script.arrangement) add(project);
  if (!script.arrangement.empty()) {
    FitLength(project);
    synth.SubmitProject(std::move(project), 0);
  }
  for (const auto& event : script.events) event(host, synth);
}

void SaveState(const ScriptFile& file, Zarvine& synth) {
  iplug::ByteChunk preset;
  std::vector<uint8_t> state;
  const bool saved =
      IsPreset(file.path)
          ? synth.SerializeState(preset) &&
                iplug::WritePresetFile(file.path, std::filesystem::path(file.path).stem().string(),
                                       preset)
          : synth.HostSaveState(state) &&
                iplug::WriteWholeFile(file.path,
                                      {reinterpret_cast<const char*>(state.data()), state.size()});
  if (!saved) throw ScriptError{file.line, "can't be written: " + file.path};
}
