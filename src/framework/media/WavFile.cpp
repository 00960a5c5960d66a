#include "framework/media/WavFile.h"

#include <fcntl.h>
#include <sndfile.h>
#include <unistd.h>

#include <algorithm>

namespace iplug {

namespace {

// A WAV file counts its bytes in 32 bits; what is left of them is ample for the header.
constexpr uint64_t kLargestData = 0xFFFFFFFFull - 4096;

SNDFILE* Handle(void* file) { return static_cast<SNDFILE*>(file); }

}  // namespace

WavWriter::WavWriter(const std::string& path, int rate, int channels, Format format)
    : mDescriptor(open(path.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)) {
  const bool isFloat = format == Format::Float32;
  SF_INFO info{};
  info.samplerate = rate;
  info.channels = channels;
  info.format = SF_FORMAT_WAV | (isFloat ? SF_FORMAT_FLOAT : SF_FORMAT_PCM_16);
  Open(&info, SFM_WRITE);
}

WavWriter::WavWriter(const std::string& path, uint64_t frames)
    : mDescriptor(open(path.c_str(), O_RDWR | O_CLOEXEC)) {
  SF_INFO info{};
  Open(&info, SFM_RDWR);
  mGood = mFile &&
          sf_seek(Handle(mFile), sf_count_t(frames), SEEK_SET | SFM_WRITE) == sf_count_t(frames);
  mRoom = mGood ? mRoom - std::min(mRoom, frames) : 0;
}

void WavWriter::Open(void* info, int mode) {
  if (mDescriptor < 0) return;
  SF_INFO& format = *static_cast<SF_INFO*>(info);
  mFile = sf_open_fd(mDescriptor, mode, &format, SF_FALSE);
  if (!mFile) {
    close(mDescriptor);
    mDescriptor = -1;
    return;
  }
  const bool isFloat = (format.format & SF_FORMAT_SUBMASK) == SF_FORMAT_FLOAT;
  mRoom = kLargestData / uint64_t(std::max(format.channels, 1) * (isFloat ? 4 : 2));
  // The chunk of peaks would carry the time of writing.
  sf_command(Handle(mFile), SFC_SET_ADD_PEAK_CHUNK, nullptr, SF_FALSE);
  sf_command(Handle(mFile), SFC_SET_CLIPPING, nullptr, SF_TRUE);  // else loud floats wrap around
}

WavWriter::~WavWriter() { Close(); }

template <typename Sample, typename WriteFrames>
uint64_t WavWriter::WriteWith(WriteFrames writeFrames, const Sample* samples, uint64_t frames) {
  if (!mFile) return 0;
  const uint64_t fitting = std::min(frames, mRoom);
  const sf_count_t written = writeFrames(Handle(mFile), samples, sf_count_t(fitting));
  const uint64_t taken = uint64_t(std::max<sf_count_t>(written, 0));
  mRoom -= taken;
  mGood = mGood && taken == frames;
  return taken;
}

uint64_t WavWriter::Write(const int16_t* samples, uint64_t frames) {
  return WriteWith(sf_writef_short, samples, frames);
}

uint64_t WavWriter::Write(const float* samples, uint64_t frames) {
  return WriteWith(sf_writef_float, samples, frames);
}

bool WavWriter::Close() {
  if (!mFile) return false;
  mGood = sf_close(Handle(mFile)) == 0 && mGood;
  mGood = close(mDescriptor) == 0 && mGood;
  mFile = nullptr;
  mDescriptor = -1;
  return mGood;
}

}  // namespace iplug
