#include <sndfile.h>
#include <unistd.h>

#include <array>
#include <string_view>

#include "framework/media/SoundSource.h"
#include "framework/os/Files.h"

namespace iplug {

namespace {

constexpr size_t kFramesAtOnce = 16384;
constexpr off_t kLargestPage = 65307;  // of an OGG file, in bytes

// Several sounds in a row, as recorded radio has them, of which only the first would be read.
bool IsChain(int file) {
  constexpr size_t kSerial = 14, kSerialBytes = 4;  // in a page's header
  std::string first(kSerial + kSerialBytes, '\0'), last(size_t(kLargestPage), '\0');
  const off_t end = lseek(file, 0, SEEK_END);
  if (pread(file, first.data(), first.size(), 0) != ssize_t(first.size())) return false;
  const ssize_t got = pread(file, last.data(), last.size(), std::max<off_t>(end - kLargestPage, 0));
  last.resize(size_t(std::max<ssize_t>(got, 0)));
  const size_t page = last.rfind("OggS");
  return page != std::string::npos && page + first.size() <= last.size() &&
         first.compare(kSerial, kSerialBytes, last, page + kSerial, kSerialBytes) != 0;
}

// By its first bytes: the library would try dozens of formats on any file.
bool MayBeRead(int file) {
  std::array<char, 4> start{};
  if (pread(file, start.data(), start.size(), 0) != ssize_t(start.size())) return false;
  const std::string_view name(start.data(), start.size());
  return name == "RIFF" || name == "RF64" || (name == "OggS" && !IsChain(file));
}

bool IsExact(const SF_INFO& info) {
  switch (info.format & SF_FORMAT_SUBMASK) {
    case SF_FORMAT_PCM_U8:
    case SF_FORMAT_PCM_16:
    case SF_FORMAT_PCM_24:
    case SF_FORMAT_PCM_32:
    case SF_FORMAT_FLOAT:
    case SF_FORMAT_DOUBLE:
    case SF_FORMAT_VORBIS:
    case SF_FORMAT_OPUS:
      return info.frames > 0;  // none: the program that wrote it ended too soon to tell them
    default:
      return false;
  }
}

class SampledSound final : public SoundSource {
 public:
  explicit SampledSound(int descriptor) : mDescriptor(descriptor) {
    SF_INFO info{};
    lseek(descriptor, 0, SEEK_SET);
    mFile = sf_open_fd(descriptor, SFM_READ, &info, SF_FALSE);
    if (!mFile || !IsExact(info)) return;
    channels = info.channels;
    rate = info.samplerate;
    frames = info.frames;
  }
  ~SampledSound() override {
    if (mFile) sf_close(mFile);
    close(mDescriptor);
  }

  bool Read(std::vector<float>& samples, std::string& error) override {
    samples.resize(kFramesAtOnce * size_t(channels));
    const sf_count_t got = sf_readf_float(mFile, samples.data(), sf_count_t(kFramesAtOnce));
    samples.resize(size_t(std::max<sf_count_t>(got, 0)) * size_t(channels));
    if (sf_error(mFile) == SF_ERR_SYSTEM) error = "It could not be read to its end.";
    return !samples.empty();
  }

 private:
  const int mDescriptor;
  SNDFILE* mFile = nullptr;
};

}  // namespace

std::unique_ptr<SoundSource> OpenSampledSound(const std::string& path) {
  std::string error;
  const int file = OpenPlainFile(path, error);
  if (file < 0) return nullptr;
  if (!MayBeRead(file)) {
    close(file);
    return nullptr;
  }
  auto sound = std::make_unique<SampledSound>(file);
  return sound->channels > 0 && sound->rate > 0 ? std::move(sound) : nullptr;
}

}  // namespace iplug
