#include "framework/media/AudioDecoder.h"

#include <cmath>
#include <limits>

#include "framework/media/MediaInput.h"

namespace iplug {

struct AudioDecoder::Stream {
  explicit Stream(const std::string& path, std::string& error) : input(path, error) {}
  ~Stream() {
    avcodec_free_context(&decoder);
    av_frame_free(&frame);
  }

  MediaInput input;
  int index = -1;
  AVCodecContext* decoder = nullptr;
  AVFrame* frame = av_frame_alloc();
  bool hasFrame = false;  // decoded and not handed out yet
};

namespace {

constexpr char kNoSound[] = "It holds no sound that can be read.";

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

}  // namespace

AudioDecoder::AudioDecoder(const std::string& path)
    : mStream(std::make_unique<Stream>(path, mError)) {
  const AVFormatContext* format = mStream->input.Format();
  if (!format) return;
  mError = kNoSound;
  for (unsigned i = 0; i < format->nb_streams; ++i) {
    AVStream* stream = format->streams[i];
    if (mStream->index < 0 && stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO) {
      mStream->index = int(i);
    } else {
      stream->discard = AVDISCARD_ALL;
    }
  }
  if (mStream->index < 0) return;
  mStream->decoder = mStream->input.OpenDecoder(mStream->index);
  // Only decoded sound tells the true rate and channels of some formats.
  if (!mStream->decoder || !DecodeNext()) return;
  mRate = mStream->frame->sample_rate;
  mChannels = mStream->frame->ch_layout.nb_channels;
  mError.clear();
}

AudioDecoder::~AudioDecoder() = default;

bool AudioDecoder::Read(std::vector<float>& samples) {
  samples.clear();
  while (Ok() && (mStream->hasFrame || DecodeNext())) {
    const AVFrame& frame = *mStream->frame;
    mStream->hasFrame = false;
    // A file may change its mind, mostly where it is damaged; such a piece can't be joined.
    if (frame.sample_rate != mRate || frame.ch_layout.nb_channels != mChannels) continue;
    mFrames += frame.nb_samples;
    if (mFrames > std::numeric_limits<int>::max()) {
      mError = "It is too long.";
      return false;
    }
    if (Convert(frame, mChannels, samples)) return true;
  }
  return false;
}

// Leaves the next sound in `frame`. What can't be decoded is skipped, as players do.
bool AudioDecoder::DecodeNext() {
  for (;;) {
    const int result = avcodec_receive_frame(mStream->decoder, mStream->frame);
    if (result == 0 && mStream->frame->nb_samples > 0 && mStream->frame->sample_rate > 0 &&
        mStream->frame->ch_layout.nb_channels > 0) {
      return mStream->hasFrame = true;
    }
    if (result == AVERROR_EOF) return false;
    if (result == AVERROR(EAGAIN) && !mStream->input.Feed(mStream->decoder, mStream->index)) {
      if (mStream->input.FailedToRead()) mError = "It could not be read to its end.";
      return false;
    }
  }
}

}  // namespace iplug
