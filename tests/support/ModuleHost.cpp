#include "support/ModuleHost.h"

#include <algorithm>

#include "support/Vst2Host.h"
#include "support/Vst3Host.h"

using iplug::IMidiMsg;

std::unique_ptr<ModuleHost> ModuleHost::Make(Format format, double sampleRate,
                                             const std::string& module) {
  if (format == Format::Vst2) return std::make_unique<Vst2Host>(sampleRate, module);
  return std::make_unique<Vst3Host>(sampleRate, module);
}

void ModuleHost::Note(int key, int velocity, int64_t at, int64_t length) {
  if (length > 0) Midi(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0), at + length);
  Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, key, velocity), at);
}

void ModuleHost::Midi(IMidiMsg message, int64_t at) { mMidi.insert({mPosition + at, message}); }

void ModuleHost::Automate(int param, double normalised, int64_t at) {
  mMoves.insert({mPosition + at, {0, param, normalised}});
}

Sound ModuleHost::Render(int frames, const std::vector<int>& blocks) {
  const std::vector<float> silence(static_cast<size_t>(frames));
  std::vector<std::vector<float>> channels(static_cast<size_t>(mOutputs), silence);
  std::vector<std::vector<float>> inputs(static_cast<size_t>(mInputs), silence);
  for (size_t c = 0; c < std::min(inputs.size(), mInput.channels.size()); ++c) {
    const std::vector<double>& sound = mInput.channels[c];
    std::copy_n(sound.begin(), std::min(sound.size(), size_t(frames)), inputs[c].begin());
  }
  mInput = {};
  size_t next = 0;
  for (int start = 0; start < frames;) {
    Block block;
    block.frames = std::min(blocks[next++ % blocks.size()], frames - start);
    const int64_t end = mPosition + block.frames;
    for (; !mMidi.empty() && mMidi.begin()->first < end; mMidi.erase(mMidi.begin())) {
      block.midi.push_back(mMidi.begin()->second);
      block.midi.back().offset = int32_t(mMidi.begin()->first - mPosition);
    }
    for (; !mMoves.empty() && mMoves.begin()->first < end; mMoves.erase(mMoves.begin())) {
      block.moves.push_back(mMoves.begin()->second);
      block.moves.back().frame = int(mMoves.begin()->first - mPosition);
    }
    for (auto& channel : inputs) block.inputs.push_back(channel.data() + start);
    for (auto& channel : channels) block.outputs.push_back(channel.data() + start);
    Play(block);
    mPosition = end;
    start += block.frames;
  }
  Sound sound;
  sound.rate = mSampleRate;
  for (const auto& channel : channels) sound.channels.emplace_back(channel.begin(), channel.end());
  return sound;
}
