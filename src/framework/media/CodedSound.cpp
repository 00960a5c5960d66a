#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <limits>
#include <utility>

#include "framework/media/MediaInput.h"
#include "framework/media/SoundSource.h"

namespace iplug {

namespace {

constexpr double kShortestHole = 0.018;  // seconds; time stamps are less exact than that
// Seconds, where a file doesn't tell its length. A film's pictures go on meanwhile.
constexpr int kLongestHole = 60, kLongestPauseInFilm = 1800;
constexpr int64_t kSilenceAtOnce = 1 << 16;  // frames
constexpr int kFewestBytes = 50;  // in a file for each second; who tells less has wrong times
constexpr int kMovieClocks[] = {600, 1000};  // steps a second, in which films tell lengths

// Any arrangement of samples becomes interleaved floats: (value - zero) * scale. What is no number
// would stay in filters for good.
template <typename Sample>
void Convert(const AVFrame& frame, int channels, std::vector<float>& samples, double scale,
             double zero = 0) {
  const bool planar = av_sample_fmt_is_planar(AVSampleFormat(frame.format));
  const size_t step = planar ? 1 : size_t(channels);
  for (size_t c = 0; c < size_t(channels); ++c) {
    const auto* from = reinterpret_cast<const Sample*>(frame.extended_data[planar ? c : 0]);
    if (!planar) from += c;
    float* to = samples.data() + c;
    for (int i = 0; i < frame.nb_samples; ++i, from += step, to += channels) {
      const float value = float((double(*from) - zero) * scale);
      *to = std::isfinite(value) ? value : 0;
    }
  }
}

bool Convert(const AVFrame& frame, int channels, std::vector<float>& samples) {
  samples.resize(size_t(frame.nb_samples) * size_t(channels));
  switch (av_get_packed_sample_fmt(AVSampleFormat(frame.format))) {
    case AV_SAMPLE_FMT_U8:
      Convert<uint8_t>(frame, channels, samples, 1 / 128.0, 128);
      return true;
    case AV_SAMPLE_FMT_S16:
      Convert<int16_t>(frame, channels, samples, 1 / 32768.0);
      return true;
    case AV_SAMPLE_FMT_S32:  // 24 bits too, in the upper three bytes
      Convert<int32_t>(frame, channels, samples, 1 / 2147483648.0);
      return true;
    case AV_SAMPLE_FMT_S64:
      Convert<int64_t>(frame, channels, samples, 1 / 9223372036854775808.0);
      return true;
    case AV_SAMPLE_FMT_FLT:
      Convert<float>(frame, channels, samples, 1);
      return true;
    case AV_SAMPLE_FMT_DBL:
      Convert<double>(frame, channels, samples, 1);
      return true;
    default:
      return false;
  }
}

// How many frames a film's stream has. Its list of edits, which tells what of the stream is heard,
// counts in the coarse steps of the film's clock; the stream's own length is exact.
int64_t CountFrames(const std::string& path, const AVStream& stream, int rate) {
  const auto framesIn = [&](int64_t time) {
    return av_rescale_q(time, stream.time_base, {1, rate});
  };
  const int64_t told = framesIn(stream.duration);
  std::string error;
  const MediaInput whole(path, error, MediaInput::Edits::kIgnored);
  if (!whole.Format() || int(whole.Format()->nb_streams) <= stream.index) return told;
  const AVIndexEntry* first = avformat_index_get_entry(const_cast<AVStream*>(&stream), 0);
  const int64_t before = first ? std::max<int64_t>(-first->timestamp, 0) : 0;  // not heard
  const int64_t exact = framesIn(whole.Format()->streams[stream.index]->duration - before);
  for (const int clock : kMovieClocks) {
    const double step = double(rate) / clock;
    const bool isWhole = std::llround(std::round(double(told) / step) * step) == told;
    if (isWhole && std::abs(double(exact - told)) <= step) return exact;
  }
  return told;
}

class CodedSound final : public SoundSource {
 public:
  CodedSound(const std::string& path, std::string& error) : mInput(path, error) {
    AVFormatContext* format = mInput.Format();
    if (!format) return;
    error = "It holds no sound that can be read.";
    for (unsigned i = 0; i < format->nb_streams; ++i) {
      AVStream* stream = format->streams[i];
      if (mIndex < 0 && stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO) {
        mIndex = int(i);
      } else {
        stream->discard = AVDISCARD_ALL;
      }
    }
    if (mIndex < 0) return;
    mDecoder = mInput.OpenDecoder(mIndex);
    // Only decoded sound tells the true rate and channels of some formats.
    if (!mDecoder || !DecodeNext(error)) return;
    rate = mFrame->sample_rate;
    channels = mFrame->ch_layout.nb_channels;
    error.clear();
    ReadLength(path);
  }
  ~CodedSound() override {
    avcodec_free_context(&mDecoder);
    av_frame_free(&mFrame);
  }

  bool Read(std::vector<float>& samples, std::string& error) override {
    while (mPosition < mEnd && (mHasFrame || DecodeNext(error))) {
      if (FillHole(samples)) return true;
      mHasFrame = false;
      // A file may change its mind, mostly where it is damaged; such a piece can't be joined.
      if (mFrame->sample_rate != rate || mFrame->ch_layout.nb_channels != channels) continue;
      if (!Convert(*mFrame, channels, samples)) continue;
      const int64_t count = std::min<int64_t>(mFrame->nb_samples, mEnd - mPosition);
      samples.resize(size_t(count) * size_t(channels));
      mPosition += count;
      return true;
    }
    return false;
  }

 private:
  void ReadLength(const std::string& path) {
    mSilenceLeft = int64_t(kLongestHole) * rate;
    const AVFormatContext& format = *mInput.Format();
    const AVStream& stream = *format.streams[mIndex];
    if (stream.duration > 0) {
      frames = av_rescale_q(stream.duration, stream.time_base, {1, rate});
    } else if (format.duration > 0) {
      frames = av_rescale(format.duration, rate, AV_TIME_BASE);
    }
    std::error_code unknown;
    const uintmax_t size = std::filesystem::file_size(path, unknown);
    if (!unknown) mSilenceLeft += int64_t(size / kFewestBytes) * rate;
    // The last piece of others is as long as they say.
    const bool isFilm = std::strstr(format.iformat->name, "mp4");
    if (isFilm && stream.duration > 0) mEnd = frames = CountFrames(path, stream, rate);
  }

  // Leaves the next sound in the frame. What can't be decoded is skipped, as players do.
  bool DecodeNext(std::string& error) {
    for (;;) {
      const int result = avcodec_receive_frame(mDecoder, mFrame);
      if (result == 0 && mFrame->nb_samples > 0 && mFrame->sample_rate > 0 &&
          mFrame->ch_layout.nb_channels > 0) {
        return mHasFrame = true;
      }
      if (result == AVERROR_EOF) return false;
      if (result == AVERROR(EAGAIN) && !mInput.Feed(mDecoder, mIndex)) {
        if (mInput.FailedToRead()) error = "It could not be read to its end.";
        return false;
      }
    }
  }

  // The rest would be out of step with a film's pictures. Time stamps that jump past the end of the
  // file are wrong.
  bool FillHole(std::vector<float>& samples) {
    const int64_t stamp = mFrame->best_effort_timestamp;
    if (stamp == AV_NOPTS_VALUE) return false;
    const AVRational base = mInput.Format()->streams[mIndex]->time_base;
    if (mStart == AV_NOPTS_VALUE) mStart = stamp;
    const int64_t begin = av_rescale_q(stamp - mStart, base, {1, rate});
    const int64_t shortest = int64_t(kShortestHole * rate);
    const int64_t missing = begin - mPosition;
    const int longest = mInput.HasFilm() ? kLongestPauseInFilm : kLongestHole;
    const int64_t end = frames > 0 ? frames : mPosition + int64_t(longest) * rate;
    const bool isHole = begin - mExpected > shortest && missing > shortest && begin < end &&
                        missing <= mSilenceLeft;
    if (!isHole) {
      mExpected = begin + mFrame->nb_samples;
      return false;
    }
    const int64_t count = std::min(missing, kSilenceAtOnce);
    samples.assign(size_t(count) * size_t(channels), 0.0f);
    mPosition += count;
    mSilenceLeft -= count;
    return true;
  }

  MediaInput mInput;
  int mIndex = -1;
  AVCodecContext* mDecoder = nullptr;
  AVFrame* mFrame = av_frame_alloc();
  bool mHasFrame = false;  // decoded and not handed out yet
  int64_t mStart = AV_NOPTS_VALUE;
  // In frames from the first one on.
  int64_t mPosition = 0, mExpected = 0;
  int64_t mSilenceLeft = 0;  // that its holes may still have
  int64_t mEnd = std::numeric_limits<int64_t>::max();
};

}  // namespace

std::unique_ptr<SoundSource> OpenCodedSound(const std::string& path, std::string& error) {
  auto sound = std::make_unique<CodedSound>(path, error);
  return sound->channels > 0 ? std::move(sound) : nullptr;
}

}  // namespace iplug
