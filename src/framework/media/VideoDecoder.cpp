#include "framework/media/VideoDecoder.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <tuple>

#include "framework/media/MediaInput.h"
#include "framework/os/Memory.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/parseutils.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}

namespace iplug {

namespace {

constexpr int kLargestSide = 8192;
constexpr size_t kBytesPerPixel = 12;  // of the few pictures that are in memory at once
constexpr int kFirstHdHeight = 720;    // whose colours follow another norm where none is named

double Seconds(int64_t time, AVRational base) {
  return time == AV_NOPTS_VALUE ? 0 : double(time) * av_q2d(base);
}

const uint8_t* DisplayMatrix(const AVStream& stream) {
#if LIBAVFORMAT_VERSION_MAJOR < 61
  return av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
#else
  const AVCodecParameters& codec = *stream.codecpar;
  const AVPacketSideData* found = av_packet_side_data_get(
      codec.coded_side_data, codec.nb_coded_side_data, AV_PKT_DATA_DISPLAYMATRIX);
  return found ? found->data : nullptr;
#endif
}

int UprightRotation(const AVStream& stream) {
  const uint8_t* matrix = DisplayMatrix(stream);
  if (!matrix) return 0;
  const double degrees = -av_display_rotation_get(reinterpret_cast<const int32_t*>(matrix));
  if (!std::isfinite(degrees)) return 0;
  return (int(std::lround(degrees / 90)) % 4 + 4) % 4 * 90;
}

// 0: unknown, or another one every moment. Captures of a screen have pictures only while something
// moves, so that their average says nothing, unless it is high.
double FrameRate(AVFormatContext* format, AVStream& video) {
  constexpr double kUsual = 30, kFastest = 60, kTolerance = 0.1;
  const auto value = [](AVRational rate) {
    return rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0;
  };
  const double grid = value(video.r_frame_rate);  // on which all pictures lie; often a mere clock
  const double average = value(video.avg_frame_rate);
  const AVFieldOrder fields = video.codecpar->field_order;  // some count twice as many as pictures
  const bool isInterlaced = fields != AV_FIELD_UNKNOWN && fields != AV_FIELD_PROGRESSIVE;
  const bool varies =
      !isInterlaced && grid > 0 && average > 0 && std::abs(average / grid - 1) > kTolerance;
  if (!varies) return value(av_guess_frame_rate(format, &video, nullptr));
  const double fastest = grid <= kFastest ? grid : average;
  return fastest > kUsual ? fastest : 0;
}

// How much wider than high the stored pixels are shown.
double PixelAspect(AVFormatContext* format, AVStream& video) {
  constexpr double kWidest = 4;  // beyond it the file is damaged
  const AVRational aspect = av_guess_sample_aspect_ratio(format, &video, nullptr);
  const double ratio = aspect.num > 0 && aspect.den > 0 ? av_q2d(aspect) : 1;
  return ratio >= 1 / kWidest && ratio <= kWidest ? ratio : 1;
}

// Some containers tell the length of a stream only as a text, or instead of it where it ends.
double Length(const AVStream& stream, double longest) {
  if (stream.duration > 0) return Seconds(stream.duration, stream.time_base);
  const AVDictionaryEntry* text = av_dict_get(stream.metadata, "DURATION", nullptr, 0);
  int64_t microseconds = 0;
  if (!text || av_parse_time(&microseconds, text->value, 1) < 0) return 0;
  return std::max(0.0, std::min(double(microseconds) / AV_TIME_BASE, longest));
}

// FFmpeg looks for the first sound only in the first seconds. Later it says that there is sound
// from the start to the end, or nothing.
bool MayStartLate(const AVFormatContext& format, const AVStream& stream) {
  if (stream.start_time == AV_NOPTS_VALUE) return true;
  const bool hasIndex = std::strstr(format.iformat->name, "mp4");
  return !hasIndex && stream.duration > 0 &&
         stream.duration == av_rescale_q(format.duration, AV_TIME_BASE_Q, stream.time_base);
}

// The time stamp of a stream's first packet, in seconds.
double FindStart(const std::string& path, int stream) {
  std::string ignored;
  MediaInput input(path, ignored);
  AVFormatContext* format = input.Format();
  if (!format || int(format->nb_streams) <= stream) return 0;
  for (unsigned i = 0; i < format->nb_streams; ++i) {
    if (int(i) != stream) format->streams[i]->discard = AVDISCARD_ALL;
  }
  AVPacket* packet = av_packet_alloc();
  bool isFound = false;
  while (packet && !isFound && input.Read(packet)) {
    isFound = packet->stream_index == stream;
    if (!isFound) av_packet_unref(packet);
  }
  const double start = isFound ? Seconds(packet->pts, format->streams[stream]->time_base) : 0;
  av_packet_free(&packet);
  return start;
}

// Seconds until the last picture or sound is over: films that a browser recorded don't tell it.
struct Ends {
  double file = 0, sound = 0;
};

Ends ReadToTheEnd(const std::string& path) {
  std::string ignored;
  MediaInput input(path, ignored);
  AVPacket* packet = av_packet_alloc();
  Ends ends;
  while (input.Format() && packet && input.Read(packet)) {
    const AVStream& stream = *input.Format()->streams[packet->stream_index];
    const double end = Seconds(packet->pts, stream.time_base) +
                       double(std::max<int64_t>(packet->duration, 0)) * av_q2d(stream.time_base);
    ends.file = std::max(ends.file, end);
    if (stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO) ends.sound = std::max(ends.sound, end);
    av_packet_unref(packet);
  }
  av_packet_free(&packet);
  return ends;
}

}  // namespace

bool HasPictures(const std::string& path) {
  std::string ignored;
  return MediaInput(path, ignored).HasFilm();
}

struct VideoDecoder::Stream {
  explicit Stream(const std::string& path, std::string& error) : input(path, error) {}
  ~Stream() {
    sws_freeContext(toRgba);
    avcodec_free_context(&decoder);
    av_frame_free(&frame);
    av_frame_free(&ahead);
  }

  // Makes the conversion fit pictures like this one.
  bool FitConversion(const AVFrame* frame, int width, int height) {
    const Conversion wanted{frame->width,       frame->height, frame->format, frame->colorspace,
                            frame->color_range, width,         height};
    if (toRgba && wanted == conversion) return true;
    conversion = wanted;
    sws_freeContext(toRgba);
    // Single pixels would break thin lines; at its own size there is nothing to choose.
    const bool isScaled = frame->width != width || frame->height != height;
    toRgba =
        sws_getContext(frame->width, frame->height, AVPixelFormat(frame->format), width, height,
                       AV_PIX_FMT_RGBA, isScaled ? SWS_AREA : SWS_POINT, nullptr, nullptr, nullptr);
    if (!toRgba) return false;
    const bool isHd = frame->height >= kFirstHdHeight;
    const int norm = frame->colorspace != AVCOL_SPC_UNSPECIFIED ? int(frame->colorspace)
                     : isHd                                     ? SWS_CS_ITU709
                                                                : SWS_CS_ITU601;
    const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(frame->format));
    const bool isFull = frame->color_range == AVCOL_RANGE_JPEG ||
                        (format && std::string_view(format->name).starts_with("yuvj"));
    sws_setColorspaceDetails(toRgba, sws_getCoefficients(norm), isFull,
                             sws_getCoefficients(SWS_CS_DEFAULT), 1, 0, 1 << 16, 1 << 16);
    return true;
  }

  using Conversion = std::tuple<int, int, int, int, int, int, int>;

  MediaInput input;
  int index = -1;
  AVCodecContext* decoder = nullptr;
  AVFrame* frame = av_frame_alloc();
  AVFrame* ahead = av_frame_alloc();  // the picture after it, decoded already
  bool hasAhead = false;
  double aheadTime = -1;
  SwsContext* toRgba = nullptr;
  Conversion conversion{};
  double start = 0;  // time stamp of the file's first moment, in seconds
};

VideoDecoder::VideoDecoder(const std::string& path, int threads)
    : mStream(std::make_unique<Stream>(path, mError)) {
  const AVFormatContext* format = mStream->input.Format();
  if (!format) return;
  mError = "The selected file does not contain a readable video track.";
  for (unsigned i = 0; i < format->nb_streams; ++i) {
    AVStream* stream = format->streams[i];
    if (mStream->index < 0 && IsFilm(*stream)) {
      mStream->index = int(i);
    } else {
      stream->discard = AVDISCARD_ALL;
    }
  }
  if (mStream->index < 0) return;
  const AVCodecParameters& video = *format->streams[mStream->index]->codecpar;
  if (std::min(video.width, video.height) < 1 ||
      std::max(video.width, video.height) > kLargestSide) {
    mError = "The selected video has invalid frame dimensions.";
    return;
  }
  if (size_t(video.width) * size_t(video.height) * kBytesPerPixel > FreeMemoryAndSwap()) {
    mError = kVideoLacksMemory;
    return;
  }
  mStream->decoder = mStream->input.OpenDecoder(mStream->index, threads);
  if (!mStream->decoder) return;
  mStream->decoder->max_pixels = int64_t(kLargestSide) * kLargestSide;
  mStream->start = Seconds(format->start_time, AV_TIME_BASE_Q);
  if (!DecodeAhead()) return;
  mError.clear();
  ReadInfo(path);
  // Cuts of broadcasts begin late, and WebM tells the end of the film where others tell its length.
  const bool tellsEnd = mStream->start > 0.1 && std::strstr(format->iformat->name, "webm");
  if (mInfo.duration > 0 && !tellsEnd) return;
  const Ends ends = ReadToTheEnd(path);
  mInfo.duration = std::max(0.0, ends.file - mStream->start);
  if (mInfo.hasSound) mInfo.soundLength = ends.sound - mStream->start - mInfo.soundStart;
}

VideoDecoder::~VideoDecoder() = default;

void VideoDecoder::ReadInfo(const std::string& path) {
  AVFormatContext* format = mStream->input.Format();
  AVStream* video = format->streams[mStream->index];
  mInfo.width = video->codecpar->width;
  mInfo.height = video->codecpar->height;
  mInfo.rotation = UprightRotation(*video);
  mInfo.pixelAspect = PixelAspect(format, *video);
  mInfo.frameRate = FrameRate(format, *video);
  mInfo.duration = std::max(0.0, Seconds(format->duration, AV_TIME_BASE_Q));
  mInfo.pictureStart = std::max(0.0, mStream->aheadTime);
  for (unsigned i = 0; i < format->nb_streams && !mInfo.hasSound; ++i) {
    const AVStream& stream = *format->streams[i];
    if (stream.codecpar->codec_type != AVMEDIA_TYPE_AUDIO) continue;
    mInfo.hasSound = true;
    const double told = Seconds(stream.start_time, stream.time_base);
    const double start = MayStartLate(*format, stream) ? FindStart(path, int(i)) : told;
    mInfo.soundStart = std::max(0.0, start - mStream->start);
    mInfo.soundLength = start > told ? 0 : Length(stream, mInfo.duration - mInfo.soundStart);
  }
}

bool VideoDecoder::Seek(double time) {
  if (!Ok()) return false;
  const AVRational base = mStream->input.Format()->streams[mStream->index]->time_base;
  // Files are searched by the time of decoding. The picture that is found there may be shown later
  // than the one that is wanted.
  for (double back = 0;; back = back * 4 + 0.5) {
    const double target = std::max(time - back, 0.0);
    const auto stamp = int64_t(std::floor((target + mStream->start) / av_q2d(base)));
    AVFormatContext* format = mStream->input.Format();
    if (av_seek_frame(format, mStream->index, stamp, AVSEEK_FLAG_BACKWARD) < 0 &&
        av_seek_frame(format, mStream->index, stamp, 0) < 0) {  // there is nothing before it
      return false;
    }
    avcodec_flush_buffers(mStream->decoder);
    mStream->aheadTime = mTime = mEnd = -1;
    const bool found = DecodeAhead();
    if ((found && mStream->aheadTime <= time) || target == 0) return found;
  }
}

VideoDecoder::Result VideoDecoder::Next() {
  if (!Ok() || !mStream->hasAhead) return mError.empty() ? Result::kEnd : Result::kError;
  std::swap(mStream->frame, mStream->ahead);
  mTime = mStream->aheadTime;
  mEnd =
      DecodeAhead() ? std::max(mStream->aheadTime, mTime) : std::numeric_limits<double>::infinity();
  return Result::kPicture;
}

bool VideoDecoder::DecodeAhead() {
  AVFrame* frame = mStream->ahead;
  mStream->hasAhead = false;
  for (int result; (result = avcodec_receive_frame(mStream->decoder, frame)) != 0;) {
    // What can't be decoded is skipped, as players do.
    if (result == AVERROR_EOF) return false;
    if (!mStream->input.Feed(mStream->decoder, mStream->index)) {
      if (mStream->input.FailedToRead()) mError = "The video file could not be read to its end.";
      return false;
    }
  }
  const int64_t stamp = frame->best_effort_timestamp;
  const double step = 1 / (mInfo.frameRate > 0 ? mInfo.frameRate : 30);
  const AVRational base = mStream->input.Format()->streams[mStream->index]->time_base;
  mStream->aheadTime = stamp == AV_NOPTS_VALUE ? std::max(mStream->aheadTime, -step) + step
                                               : Seconds(stamp, base) - mStream->start;
  return mStream->hasAhead = true;
}

VideoDecoder::Picture VideoDecoder::Keep() const {
  AVFrame* copy = av_frame_clone(mStream->frame);  // of the reference, not of the pixels
  if (!copy) return nullptr;
  return Picture(copy, [](const AVFrame* frame) {
    auto* owned = const_cast<AVFrame*>(frame);
    av_frame_free(&owned);
  });
}

bool VideoDecoder::Convert(const Picture& picture, int width, int height,
                           std::vector<uint8_t>& pixels) {
  if (!picture || !picture->data[0] || !mStream->FitConversion(picture.get(), width, height)) {
    return false;
  }
  // The converter writes whole groups of pixels, past the end of a row.
  constexpr int kGroup = 64;  // bytes
  const int row = width * 4;
  const bool fits = row % kGroup == 0;
  int stride = fits ? row : (row / kGroup + 2) * kGroup;
  pixels.resize(size_t(row) * size_t(height));
  if (!fits) mWideRows.resize(size_t(stride) * size_t(height));
  uint8_t* to = fits ? pixels.data() : mWideRows.data();
  if (sws_scale(mStream->toRgba, picture->data, picture->linesize, 0, picture->height, &to,
                &stride) <= 0) {
    return false;
  }
  for (int y = 0; !fits && y < height; ++y) {
    std::memcpy(pixels.data() + size_t(y) * size_t(row), to + size_t(y) * size_t(stride),
                size_t(row));
  }
  const AVPixFmtDescriptor* format = av_pix_fmt_desc_get(AVPixelFormat(picture->format));
  if (format && format->flags & AV_PIX_FMT_FLAG_ALPHA) {  // nothing shines through
    for (size_t alpha = 3; alpha < pixels.size(); alpha += 4) pixels[alpha] = 255;
  }
  return true;
}

}  // namespace iplug
