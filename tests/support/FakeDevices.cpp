#include "support/FakeDevices.h"

#include <algorithm>
#include <utility>

using iplug::SampleFormat;

iplug::MakeAudioBackend FakeAudio::Factory() {
  return [this](const std::string& driver) -> std::unique_ptr<iplug::AudioBackend> {
    const bool isKnown = std::find(drivers.begin(), drivers.end(), driver) != drivers.end();
    return isKnown ? std::make_unique<Stream>(*this) : nullptr;
  };
}

FakeAudio::Stream* FakeAudio::Main() {
  for (Stream* stream : mStreams) {
    if (stream->IsRunning() && stream->How().output >= 0) return stream;
  }
  return nullptr;
}

FakeAudio::Stream* FakeAudio::InputOnly() {
  for (Stream* stream : mStreams) {
    if (stream->IsRunning() && stream->How().output < 0) return stream;
  }
  return nullptr;
}

FakeAudio::Stream::Stream(FakeAudio& audio) : mAudio(audio) { audio.mStreams.push_back(this); }

FakeAudio::Stream::~Stream() { std::erase(mAudio.mStreams, this); }

bool FakeAudio::Stream::Open(const Side* output, const Side* input, SampleFormat format, int rate,
                             int& frames, Callback callback) {
  mHow = {output ? output->device : -1,
          input ? input->device : -1,
          output ? output->channels : 0,
          input ? input->channels : 0,
          format,
          rate,
          frames};
  mAudio.attempts.push_back(mHow);
  for (const iplug::AudioDevice& device : mAudio.devices) {
    const bool isAsked = device.id == mHow.output || device.id == mHow.input;
    const auto& rates = device.rates;
    if (isAsked && std::find(rates.begin(), rates.end(), rate) == rates.end()) return false;
  }
  if (!mAudio.accepts(mHow)) return false;
  if (mAudio.grantedFrames > 0) frames = mAudio.grantedFrames;
  mCallback = std::move(callback);
  isGone = false;
  return mIsOpen = true;
}

FakeAudio::Stream::Channels FakeAudio::Stream::Run(int frames, const Channels& input) {
  return mHow.format == SampleFormat::Float32 ? RunAs<float>(frames, input)
                                              : RunAs<double>(frames, input);
}

template <typename Sample>
FakeAudio::Stream::Channels FakeAudio::Stream::RunAs(int frames, const Channels& input) {
  std::vector<Sample> out(static_cast<size_t>(mHow.outputChannels * frames), Sample(99));
  std::vector<Sample> in(static_cast<size_t>(mHow.inputChannels * frames));
  for (size_t c = 0; c < input.size(); ++c) {
    std::copy_n(input[c].begin(), frames, in.begin() + long(c) * frames);
  }
  mCallback(out.empty() ? nullptr : out.data(), in.empty() ? nullptr : in.data(), frames);
  Channels output;
  for (int c = 0; c < mHow.outputChannels; ++c) {
    output.emplace_back(out.begin() + c * frames, out.begin() + (c + 1) * frames);
  }
  return output;
}

class FakeMidi::Backend : public iplug::MidiBackend {
 public:
  explicit Backend(FakeMidi& midi) : mMidi(midi) {}
  std::vector<iplug::MidiInput> Inputs() override {
    std::vector<iplug::MidiInput> inputs;
    for (const std::string& name : mMidi.inputs) inputs.push_back({mMidi.IdOf(name), name});
    return inputs;
  }
  bool HasNews() override {
    std::vector<int> ids;
    for (const iplug::MidiInput& input : Inputs()) ids.push_back(input.id);
    return std::exchange(mKnown, ids) != ids;
  }
  bool Open(const iplug::MidiInput& input, Callback callback) override {
    mMidi.mOpen[input.id] = std::move(callback);
    return true;
  }
  void Close(int id) override { mMidi.mOpen.erase(id); }

 private:
  FakeMidi& mMidi;
  std::vector<int> mKnown;
};

std::unique_ptr<iplug::MidiBackend> FakeMidi::Make() { return std::make_unique<Backend>(*this); }

int FakeMidi::IdOf(const std::string& input) const {
  const auto plugged = mPluggings.find(input);
  const size_t times = plugged == mPluggings.end() ? 0 : size_t(plugged->second);
  return int(std::hash<std::string>()(input) + times);
}

void FakeMidi::Send(const std::string& input, std::vector<uint8_t> message) {
  const auto open = mOpen.find(IdOf(input));
  if (open != mOpen.end()) open->second(message.data(), message.size());
}
