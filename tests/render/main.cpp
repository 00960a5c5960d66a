// Plays a script of parameters, MIDI and files through the real instrument, or through the effects
// edition, without window or device, and writes its sound:
//
//   build/tests/render [SCRIPT]      without a file the script comes from standard input
//
// RenderScript.h lists the commands. Ends with one line of JSON that tells how it went.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <future>
#include <iostream>

#include "framework/media/WavFile.h"
#include "framework/os/Folders.h"
#include "framework/os/Text.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "media/RenderCommands.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "render/RenderScript.h"
#include "support/TestHost.h"

namespace {

using iplug::WavWriter;
using zarvine::Zarvine;

constexpr int kMasterChannels = 2;
constexpr int kBlocksInMemory = 64;  // sound goes to the file in pieces of this many blocks

// Peak and level of the master.
struct Loudness {
  double peak = 0, squares = 0;
  int64_t samples = 0;

  void Add(const Sound& sound) {
    for (int c = 0; c < kMasterChannels; ++c) {
      for (double sample : sound.channels[size_t(c)]) {
        peak = std::max(peak, std::abs(sample));
        squares += sample * sample;
      }
      samples += sound.Frames();
    }
  }
  double Rms() const { return std::sqrt(squares / double(samples)); }
};

// JSON knows no infinity and no NaN.
std::string Json(double value) {
  char text[32];
  std::snprintf(text, sizeof text, "%.6g", value);
  return std::isfinite(value) ? text : "null";
}

// The arrangement as a file, as the window's command renders it.
void RenderSong(const ScriptFile& file, TestHost& host, Zarvine& synth) {
  host.ApplyDue();
  const zarvine::ProjectSnapshot& project = synth.project;
  const zarvine::BeatRange range =
      zarvine::ChooseRenderRange({project.loopStart, project.loopEnd}, project.length);
  std::promise<bool> end;
  zarvine::OfflineRenderJob job;
  job.startBeat = float(range.start);
  job.endBeat = float(range.end);
  job.path = file.path;
  job.withVideo = iplug::ToLowerAscii(file.path).ends_with(".mp4");
  job.completion = [&](bool succeeded) { end.set_value(succeeded); };
  const auto start = std::chrono::steady_clock::now();
  synth.StartOfflineRender(job);
  if (!end.get_future().get()) {
    const std::string& error = synth.offlineRender.error;
    throw ScriptError{file.line,
                      "can't be written: " + file.path + (error.empty() ? "" : ". " + error)};
  }
  const std::chrono::duration<double> work = std::chrono::steady_clock::now() - start;
  const double seconds = range.Length() * 60 / project.tempo;
  std::cout << "{\"song\": " << Json(seconds) << ", \"work\": " << Json(work.count())
            << ", \"speed\": " << Json(seconds / work.count()) << "}\n";
}

int SoundingVoices(const fxedition::ZarvineFX& effects) {
  int count = 0;
  for (const auto& engine : effects.engines) {
    engine->ForEachActiveVoice([&](iplug::SynthVoice& voice) { count += voice.GetBusy(); });
  }
  return count;
}

void Play(const RenderScript& script, TestHost& host, const std::function<int()>& soundingVoices) {
  const int channels = script.allChannels ? host.Plugin().ConnectedOutputs() : kMasterChannels;
  std::optional<WavWriter> out;
  if (!script.out.path.empty()) {
    out.emplace(script.out.path, int(script.rate), channels, WavWriter::Format::Float32);
    if (!out->Ok()) throw ScriptError{script.out.line, "can't be written: " + script.out.path};
  }

  Loudness master;
  const int64_t piece = int64_t(script.block) * kBlocksInMemory;
  for (int64_t done = 0; done < script.frames; done += piece) {
    Sound sound = host.Render(int(std::min(piece, script.frames - done)));
    master.Add(sound);
    sound.channels.resize(size_t(channels));
    if (out) {
      const std::vector<float> samples = sound.Interleaved();
      out->Write(samples.data(), uint64_t(sound.Frames()));
    }
  }
  if (out && !out->Close()) {
    throw ScriptError{script.out.line, "could not be written whole: " + script.out.path};
  }
  if (!script.save.path.empty()) SaveState(script.save, host.Plugin());
  if (!script.parameters.path.empty()) WriteParameters(script.parameters, host.Plugin());

  const double seconds = double(script.frames) / script.rate;
  const double work = host.BlockWork().seconds;
  std::cout << "{\"frames\": " << script.frames << ", \"seconds\": " << Json(seconds)
            << ", \"work\": " << Json(work) << ", \"speed\": " << Json(seconds / work)
            << ", \"peak\": " << Json(master.peak) << ", \"rms\": " << Json(master.Rms())
            << ", \"voices\": " << soundingVoices()
            << ", \"allocations\": " << host.BlockWork().allocations << "}\n";
}

void Render(const RenderScript& script) {
  TestHost host(iplug::Deliverable::Vst3, script.rate, script.block);
  if (script.effects) {
    auto& effects = host.Make<fxedition::ZarvineFX>();
    Prepare(script, host, effects);
    return Play(script, host, [&] { return SoundingVoices(effects); });
  }
  auto& synth = host.Make<Zarvine>();
  Prepare(script, host, synth);
  if (!script.song.path.empty()) RenderSong(script.song, host, synth);
  if (script.frames > 0) Play(script, host, [&] { return synth.SoundingVoices(); });
}

}  // namespace

int main(int argc, char** argv) {
  // Its own files beside the program: what the user has set or saved must not change the sound.
  const std::string data = iplug::ModuleFolder() + "/data";
  setenv("XDG_DATA_HOME", data.c_str(), 1);
  setenv("XDG_DATA_DIRS", data.c_str(), 1);

  try {
    if (argc > 2) throw ScriptError{0, "one script at most: render [SCRIPT]"};
    std::ifstream file;
    if (argc > 1) file.open(argv[1]);
    if (!file) throw ScriptError{0, std::string("can't be read: ") + argv[1]};
    Render(ReadScript(argc > 1 ? file : std::cin));
    return 0;
  } catch (const ScriptError& error) {
    ReportScriptError("render", error);
  } catch (const std::exception& error) {
    std::cerr << "render: " << error.what() << "\n";
  }
  return 1;
}
