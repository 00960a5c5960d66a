#include "framework/shell/StandaloneAudio.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>

#include "framework/core/Clock.h"

namespace iplug {

namespace {

constexpr int kVoiceRate = 24000;  // Hz; what headsets offer while their microphone is in use
constexpr auto kFadePoll = std::chrono::milliseconds(10);
constexpr int kFadePolls = 50;  // a device that has stopped calling is given up after 500 ms
// Devices keep some buffers waiting. Closing drops them, so silence has to push the fade out first.
constexpr int kBuffersWaiting = 4;
constexpr int kLongestBuffer = 8192;   // frames that devices ask for at once
constexpr double kLongestLatency = 1;  // second; an input that is older has stopped
// A device that has refused many rates refuses the others, too, and some take half a second for
// each.
constexpr int64_t kLongestSearch = 1'000'000'000;  // ns

bool Contains(const std::vector<int>& rates, int rate) {
  return std::find(rates.begin(), rates.end(), rate) != rates.end();
}

// Rates to try one after the other, each once.
struct RateList {
  std::vector<int> rates;
  void Add(int rate) {
    if (rate > 0 && !Contains(rates, rate)) rates.push_back(rate);
  }
  void AddSupported(const AudioDevice& device) {  // the highest first
    std::for_each(device.rates.rbegin(), device.rates.rend(), [this](int rate) { Add(rate); });
  }
};

// `sharedInput` is the input that runs in the main stream, if any.
std::vector<int> MainStreamRates(const AudioDevice& output, const AudioDevice* sharedInput,
                                 bool sameDevice, int wanted) {
  RateList list;
  if (sameDevice) list.Add(kVoiceRate);
  list.Add(wanted);
  list.Add(kVoiceRate);
  list.Add(48000);
  list.Add(44100);
  list.Add(output.preferredRate);
  list.Add(output.currentRate);
  if (sharedInput) {
    list.Add(sharedInput->preferredRate);
    list.Add(sharedInput->currentRate);
  }
  list.AddSupported(output);
  if (sharedInput) list.AddSupported(*sharedInput);

  const auto refuses = [](const AudioDevice& device, int rate) {
    return !device.rates.empty() && !Contains(device.rates, rate);
  };
  std::erase_if(list.rates, [&](int rate) {
    return refuses(output, rate) ||
           (sharedInput && sharedInput->inputs > 0 && refuses(*sharedInput, rate));
  });
  if (list.rates.empty() && wanted > 0) return {wanted};
  return list.rates;
}

std::vector<int> BufferSizes(int wanted) {
  std::vector<int> sizes;
  if (wanted > 0) sizes.push_back(wanted);
  for (int size : {1024, 2048, 4096}) {
    if (size > wanted) sizes.push_back(size);
  }
  return sizes;
}

struct StreamFormat {
  int rate;
  SampleFormat samples;
  int frames;  // of a buffer
};

// In the order in which they are tried.
std::vector<StreamFormat> ListFormats(const std::vector<int>& rates, bool hasInput,
                                      int wantedFrames) {
  std::vector<StreamFormat> formats;
  for (int rate : rates) {
    for (SampleFormat samples : {SampleFormat::Float32, SampleFormat::Float64}) {
      if (samples == SampleFormat::Float32 && !(hasInput && rate <= kVoiceRate)) continue;
      for (int frames : BufferSizes(wantedFrames)) formats.push_back({rate, samples, frames});
    }
  }
  return formats;
}

}  // namespace

StandaloneAudio::StandaloneAudio(PluginBase& plugin, MidiInputs& midi, MakeAudioBackend makeBackend)
    : plugin(plugin),
      midi(midi),
      makeBackend(std::move(makeBackend)),
      pluginInputs(plugin.Config().ChannelCount(true)),
      pluginOutputs(plugin.Config().ChannelCount(false)),
      blocks(plugin),
      inputScratch(size_t(pluginInputs) * kLongestBuffer) {}

bool StandaloneAudio::UseDriver(const std::string& name) {
  if (mainDevice && driver == name) return true;
  StopAudio();
  driver = name;
  mainDevice = makeBackend(name);
  devices.clear();
  return mainDevice != nullptr;
}

const std::vector<AudioDevice>& StandaloneAudio::Devices() {
  devices = mainDevice ? mainDevice->Devices() : std::vector<AudioDevice>();
  return devices;
}

bool StandaloneAudio::StartAudio(std::optional<int> inputDevice, int outputDevice, int sampleRate,
                                 int bufferFrames, bool followsDefault) {
  StopAudio();
  const auto find = [&](int id) {
    const auto found = std::find_if(devices.begin(), devices.end(),
                                    [id](const AudioDevice& device) { return device.id == id; });
    return found == devices.end() ? nullptr : &*found;
  };
  const AudioDevice* output = find(outputDevice);
  const AudioDevice* input = inputDevice ? find(*inputDevice) : nullptr;
  if (!output || output->outputs < 1 || (inputDevice && !input)) return false;

  Streams streams;
  streams.output = {output->id, std::min(pluginOutputs, output->outputs), followsDefault};
  streams.separateInput = input && input->id != output->id && !mainDevice->JoinsDevices();
  if (streams.separateInput) streams.inputName = input->name;
  const AudioDevice* sharedInput = streams.separateInput ? nullptr : input;
  if (sharedInput) streams.input = {input->id, std::min(pluginInputs, input->inputs)};
  streams.hasInput = sharedInput && streams.input.channels > 0;
  const bool sameDevice = input && (!streams.separateInput || input->name == output->name);

  const std::vector<int> rates = MainStreamRates(*output, sharedInput, sameDevice, sampleRate);
  const int64_t end = Now() + kLongestSearch;
  for (const auto& [rate, samples, frames] : ListFormats(rates, input != nullptr, bufferFrames)) {
    if (OpenMainStream(streams, rate, samples, frames)) {
      const bool hasAll =
          !streams.separateInput ||
          OpenInputOnlyStream(streams.inputName, streamSampleRate, streamBufferFrames);
      if (!hasAll) StopAudio();
      plugin.SetMicInputState(hasAll && (streams.hasInput || streams.separateInput));
      return hasAll;
    }
    if (Now() > end) return false;
  }
  return false;
}

bool StandaloneAudio::OpenMainStream(const Streams& streams, int sampleRate, SampleFormat format,
                                     int bufferFrames) {
  firstBufferPending = true;
  buffersAfterFade = 0;
  audioEnding = audioDone = false;
  streamSampleRate = sampleRate;
  streamIsFloat32 = format == SampleFormat::Float32;
  outputGain.Begin(sampleRate);
  streamOutputChannels = streams.output.channels;
  streamInputChannels = streams.hasInput ? streams.input.channels : 0;
  const auto callback = [this](void* output, const void* input, int frames) {
    OnStreamBuffer(output, input, frames);
  };
  if (mainDevice->Open(&streams.output, streams.hasInput ? &streams.input : nullptr, format,
                       sampleRate, bufferFrames, callback)) {
    streamBufferFrames = bufferFrames;
    blocks.Reset(sampleRate);
    if (mainDevice->Start()) return true;
  }
  if (mainDevice->IsOpen()) mainDevice->Close();
  return false;
}

bool StandaloneAudio::OpenInputOnlyStream(const std::string& deviceName, int sampleRate,
                                          int bufferFrames) {
  CloseInputOnlyStream();
  inputStreamDevice = makeBackend(driver);
  if (!inputStreamDevice) return false;
  const std::vector<AudioDevice> inputs = inputStreamDevice->Devices();
  const auto device = std::find_if(inputs.begin(), inputs.end(), [&](const AudioDevice& d) {
    return d.name == deviceName && d.inputs > 0;
  });
  if (device == inputs.end() || pluginInputs == 0) return false;
  const AudioBackend::Side side = {device->id, std::min(device->inputs, pluginInputs)};

  RateList list;
  for (int rate :
       {sampleRate, device->currentRate, device->preferredRate, kVoiceRate, 48000, 44100}) {
    list.Add(rate);
  }
  list.AddSupported(*device);
  for (int rate : list.rates) {
    for (SampleFormat format : {SampleFormat::Float32, SampleFormat::Float64}) {
      InputRing* ring =
          rings.emplace_back(std::make_unique<InputRing>(pluginInputs, side.channels, rate, format))
              .get();
      const auto callback = [ring, device = inputStreamDevice.get()](void*, const void* input,
                                                                     int frames) {
        ring->Write(input, frames, device->Latency());
      };
      int frames = bufferFrames;
      if (inputStreamDevice->Open(nullptr, &side, format, rate, frames, callback)) {
        activeRing = ring;
        if (inputStreamDevice->Start()) return true;
        activeRing = nullptr;
      }
      if (inputStreamDevice->IsOpen()) inputStreamDevice->Close();
    }
  }
  return false;
}

void StandaloneAudio::CloseInputOnlyStream() {
  activeRing = nullptr;
  if (!inputStreamDevice) return;
  if (inputStreamDevice->IsOpen()) inputStreamDevice->Close();
  inputStreamDevice.reset();
}

void StandaloneAudio::StopAudio() {
  plugin.SetMicInputState(false);
  CloseInputOnlyStream();
  if (mainDevice && mainDevice->IsOpen()) {
    if (mainDevice->IsRunning()) {
      audioEnding = true;
      for (int poll = 0; !audioDone && poll < kFadePolls; ++poll) {
        std::this_thread::sleep_for(kFadePoll);
      }
    }
    mainDevice->Close();
  }
  audioEnding = false;
  rings.clear();
}

// ---- The main stream's thread ----

void StandaloneAudio::OnStreamBuffer(void* output, const void* input, int frames) {
  const bool fadeIn = firstBufferPending, fadeOut = audioEnding;
  const size_t sampleBytes = streamIsFloat32 ? sizeof(float) : sizeof(double);
  std::fill_n(static_cast<char*>(output), size_t(frames * streamOutputChannels) * sampleBytes,
              '\0');
  if (buffersAfterFade > 0) {
    if (buffersAfterFade++ == kBuffersWaiting) audioDone = true;
    return;
  }

  streamBufferFrames = frames;
  const InputRing* ring = activeRing;
  const double latency = mainDevice->Latency() + (ring ? ring->Age() : 0);
  plugin.SetInputLatency(latency < kLongestLatency ? std::max(latency, 0.0) : 0);
  for (const IMidiMsg& message : midi.Take(frames, streamSampleRate)) blocks.Add(message);
  if (streamIsFloat32) {
    Render(static_cast<float*>(output), static_cast<const float*>(input), frames);
    Finish(static_cast<float*>(output), frames, fadeIn, fadeOut);
  } else {
    Render(static_cast<double*>(output), static_cast<const double*>(input), frames);
    Finish(static_cast<double*>(output), frames, fadeIn, fadeOut);
  }
  firstBufferPending = false;
  if (fadeOut) buffersAfterFade = 1;
}

template <typename Sample>
void StandaloneAudio::Render(Sample* output, const Sample* input, int frames) {
  const auto outputOf = [&](int channel) {
    return channel < streamOutputChannels ? output + channel * frames : nullptr;
  };
  if (InputRing* ring = activeRing; ring && frames <= kLongestBuffer) {
    ring->Read(inputScratch.data(), frames, streamSampleRate);
    const auto inputOf = [&](int channel) { return &inputScratch[size_t(channel * frames)]; };
    blocks.Run(frames, nullptr, inputOf, outputOf);
  } else {
    const auto inputOf = [&](int channel) {
      const int source = channel < streamInputChannels ? channel : 0;  // mono feeds both sides
      return input && streamInputChannels > 0 ? input + source * frames : nullptr;
    };
    blocks.Run(frames, nullptr, inputOf, outputOf);
  }
}

template <typename Sample>
void StandaloneAudio::Finish(Sample* output, int frames, bool fadeIn, bool fadeOut) {
  for (int j = 0; j < frames; ++j) {
    double peak = 0;
    for (int i = 0; i < streamOutputChannels; ++i) {
      peak = std::max(peak, std::abs(double(output[i * frames + j])));
    }
    const double fade = fadeOut ? double(frames - j - 1) / frames : fadeIn ? double(j) / frames : 1;
    const double gain = fade * outputGain.Follow(peak);
    for (int i = 0; i < streamOutputChannels; ++i) {
      Sample& sample = output[i * frames + j];
      sample = Sample(double(sample) * gain);
    }
  }
}

}  // namespace iplug
