#include "framework/media/Mp4Encoder.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <thread>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

namespace iplug {

namespace {

constexpr int64_t kSoundBitRate = 192'000;
constexpr int kFallbackRate = 48000;  // where AAC doesn't know the rate
constexpr int kSecondsPerKeyPicture = 2;
constexpr unsigned kMostThreads = 6;  // that encode pictures; more wait for one another
constexpr int kSilenceAtOnce = 4096;  // frames

int64_t PictureBitRate(int width, int height) {
  return std::max<int64_t>(2'000'000, int64_t(width) * height * 6);
}

// The rates that a codec knows, with a 0 at their end. Null: any.
const int* KnownRates(const AVCodec& codec) {
#if LIBAVCODEC_VERSION_INT < AV_VERSION_INT(61, 13, 100)
  return codec.supported_samplerates;
#else
  const void* rates = nullptr;
  avcodec_get_supported_config(nullptr, &codec, AV_CODEC_CONFIG_SAMPLE_RATE, 0, &rates, nullptr);
  return static_cast<const int*>(rates);
#endif
}

int EncodedRate(const AVCodec& codec, int rate) {
  const int* const rates = KnownRates(codec);
  for (const int* known = rates; known && *known; ++known) {
    if (*known == rate) return rate;
  }
  return rates ? kFallbackRate : rate;
}

}  // namespace

struct Mp4Encoder::Streams {
  struct Stream {
    AVStream* stream = nullptr;
    AVCodecContext* encoder = nullptr;
    AVFrame* frame = av_frame_alloc();
    AVPacket* packet = av_packet_alloc();

    ~Stream() {
      av_packet_free(&packet);
      avcodec_free_context(&encoder);
      av_frame_free(&frame);
    }
    bool Open(AVFormatContext* file, const AVCodec* codec) {
      if (file->oformat->flags & AVFMT_GLOBALHEADER) encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
      stream = avformat_new_stream(file, nullptr);
      if (!stream || !frame || !packet || avcodec_open2(encoder, codec, nullptr) < 0) return false;
      stream->time_base = encoder->time_base;
      return avcodec_parameters_from_context(stream->codecpar, encoder) >= 0;
    }
  };

  ~Streams() {
    swr_free(&toPlanes);
    if (file) avio_closep(&file->pb);
    avformat_free_context(file);
  }

  // Without a frame the stream ends.
  bool Encode(Stream& to, const AVFrame* frame) {
    if (avcodec_send_frame(to.encoder, frame) < 0) return false;
    AVPacket* packet = to.packet;
    for (;;) {
      const int result = avcodec_receive_packet(to.encoder, packet);
      if (result == AVERROR(EAGAIN) || result == AVERROR_EOF) break;
      if (result < 0) return false;
      if (&to == &pictures) packet->duration = 1;  // the encoder leaves it open
      av_packet_rescale_ts(packet, to.encoder->time_base, to.stream->time_base);
      packet->stream_index = to.stream->index;
      const std::lock_guard lock(fileLock);
      if (av_interleaved_write_frame(file, packet) < 0) return false;
    }
    const std::lock_guard lock(fileLock);
    return file->pb->error >= 0;
  }

  AVFormatContext* file = nullptr;
  std::mutex fileLock;  // while it is written to
  Stream pictures, sound;
  SwrContext* toPlanes = nullptr;
  int filled = 0;       // frames in `sound.frame`, which the encoder wants full
  int64_t encoded = 0;  // frames of sound before it
};

Mp4Encoder::Mp4Encoder(const std::string& path, const Format& format)
    : mFormat(format), mStreams(std::make_unique<Streams>()) {
  av_log_set_level(AV_LOG_QUIET);
  mOpen = avformat_alloc_output_context2(&mStreams->file, nullptr, "mp4", nullptr) >= 0 &&
          OpenPictures() && OpenSound() && OpenFile(path);
}

Mp4Encoder::~Mp4Encoder() = default;

bool Mp4Encoder::OpenPictures() {
  const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_H264);
  if (!codec) {
    mError = "The installed FFmpeg library can't write H.264 video.";
    return false;
  }
  mError = "The system could not configure the H.264 video stream.";
  Streams::Stream& pictures = mStreams->pictures;
  pictures.encoder = avcodec_alloc_context3(codec);
  if (!pictures.encoder) return false;
  AVCodecContext& encoder = *pictures.encoder;
  encoder.width = mFormat.width;
  encoder.height = mFormat.height;
  encoder.time_base = {1, mFormat.frameRate};
  encoder.framerate = {mFormat.frameRate, 1};
  encoder.gop_size = kSecondsPerKeyPicture * mFormat.frameRate;
  encoder.bit_rate = PictureBitRate(mFormat.width, mFormat.height);
  encoder.sample_aspect_ratio = {1, 1};
  encoder.pix_fmt = AV_PIX_FMT_YUV420P;
  encoder.colorspace = AVCOL_SPC_BT709;
  encoder.color_primaries = AVCOL_PRI_BT709;
  encoder.color_trc = AVCOL_TRC_BT709;
  encoder.color_range = AVCOL_RANGE_MPEG;
  encoder.chroma_sample_location = AVCHROMA_LOC_CENTER;
  encoder.thread_count = int(std::clamp(std::thread::hardware_concurrency(), 1u, kMostThreads));
  // At this bit rate slower presets look the same and take twice the time. Not all encoders know
  // it.
  av_opt_set(encoder.priv_data, "preset", "superfast", 0);
  if (!pictures.Open(mStreams->file, codec)) return false;

  AVFrame& frame = *pictures.frame;
  frame.format = encoder.pix_fmt;
  frame.width = mFormat.width;
  frame.height = mFormat.height;
  return av_frame_get_buffer(&frame, 0) >= 0;
}

bool Mp4Encoder::OpenSound() {
  const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_AAC);
  if (!codec) {
    mError = "The installed FFmpeg library can't write AAC sound.";
    return false;
  }
  mError = "The system could not configure the AAC audio stream.";
  Streams::Stream& sound = mStreams->sound;
  sound.encoder = avcodec_alloc_context3(codec);
  if (!sound.encoder) return false;
  AVCodecContext& encoder = *sound.encoder;
  encoder.sample_fmt = AV_SAMPLE_FMT_FLTP;
  encoder.sample_rate = EncodedRate(*codec, mFormat.sampleRate);
  encoder.time_base = {1, encoder.sample_rate};
  encoder.bit_rate = kSoundBitRate;
  av_channel_layout_default(&encoder.ch_layout, mFormat.channels);
  if (!sound.Open(mStreams->file, codec)) return false;

  AVFrame& frame = *sound.frame;
  frame.format = encoder.sample_fmt;
  frame.sample_rate = encoder.sample_rate;
  frame.nb_samples = encoder.frame_size;
  return av_channel_layout_copy(&frame.ch_layout, &encoder.ch_layout) >= 0 &&
         av_frame_get_buffer(&frame, 0) >= 0 &&
         swr_alloc_set_opts2(&mStreams->toPlanes, &encoder.ch_layout, encoder.sample_fmt,
                             encoder.sample_rate, &encoder.ch_layout, AV_SAMPLE_FMT_FLT,
                             mFormat.sampleRate, 0, nullptr) >= 0 &&
         swr_init(mStreams->toPlanes) >= 0;
}

bool Mp4Encoder::OpenFile(const std::string& path) {
  // Without "file:" a colon in the name would make a protocol of what stands before it.
  if (avio_open(&mStreams->file->pb, ("file:" + path).c_str(), AVIO_FLAG_WRITE) < 0) {
    mError = "The system could not create the sampled-video file.";
    return false;
  }
  if (avformat_write_header(mStreams->file, nullptr) < 0) {
    mError =
        "The system could not start the sampled-video encoder. Check the destination and available "
        "disk space.";
    return false;
  }
  mError.clear();
  return true;
}

bool Mp4Encoder::AddPicture(int64_t index, const std::function<void(const Planes&)>& paint) {
  // The encoder may still hold the memory of the last one.
  AVFrame& frame = *mStreams->pictures.frame;
  if (!mOpen || av_frame_make_writable(&frame) < 0) return false;
  paint({{frame.data[0], frame.data[1], frame.data[2]},
         {frame.linesize[0], frame.linesize[1], frame.linesize[2]}});
  frame.pts = index;
  return mStreams->Encode(mStreams->pictures, &frame);
}

bool Mp4Encoder::AddSound(const float* samples, int frames, int64_t first) {
  if (!mOpen) return false;
  while (mSoundEnd < first) {
    const int gap = int(std::min<int64_t>(first - mSoundEnd, kSilenceAtOnce));
    mSamples.assign(size_t(gap * mFormat.channels), 0.0f);
    if (!EncodeSound(mSamples.data(), gap)) return false;
    mSoundEnd += gap;
  }
  mSamples.resize(size_t(frames) * size_t(mFormat.channels));
  std::transform(samples, samples + mSamples.size(), mSamples.begin(), [](float sample) {
    return std::isfinite(sample) ? std::clamp(sample, -1.0f, 1.0f) : 0.0f;
  });
  mSoundEnd += frames;
  return EncodeSound(mSamples.data(), frames);
}

// Null: the sound is over.
bool Mp4Encoder::EncodeSound(const float* samples, int frames) {
  Streams::Stream& sound = mStreams->sound;
  AVFrame& frame = *sound.frame;
  const int full = sound.encoder->frame_size;
  for (;;) {
    if (mStreams->filled == 0 && av_frame_make_writable(&frame) < 0) return false;
    uint8_t* to[2] = {};
    for (int c = 0; c < mFormat.channels; ++c) {
      to[c] = frame.data[c] + size_t(mStreams->filled) * sizeof(float);
    }
    const auto* from = reinterpret_cast<const uint8_t*>(samples);
    const int made = swr_convert(mStreams->toPlanes, to, full - mStreams->filled,
                                 samples ? &from : nullptr, frames);
    if (made < 0) return false;
    frames = 0;  // the converter keeps what didn't fit
    mStreams->filled += made;
    const bool isLast = !samples && made == 0 && mStreams->filled > 0;
    if (mStreams->filled < full && !isLast) {
      if (made == 0) return true;
      continue;
    }
    frame.nb_samples = mStreams->filled;
    frame.pts = mStreams->encoded;
    mStreams->encoded += mStreams->filled;
    mStreams->filled = 0;
    if (!mStreams->Encode(sound, &frame)) return false;
    if (isLast) return true;
  }
}

bool Mp4Encoder::Finish() {
  if (!mOpen) return false;
  mOpen = false;
  AVFormatContext* file = mStreams->file;
  const bool isWhole = EncodeSound(nullptr, 0) && mStreams->Encode(mStreams->sound, nullptr) &&
                       mStreams->Encode(mStreams->pictures, nullptr) &&
                       av_write_trailer(file) >= 0 && file->pb->error >= 0;
  return avio_closep(&file->pb) >= 0 && isWhole;
}

}  // namespace iplug
