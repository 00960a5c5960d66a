#include "framework/media/MediaInput.h"

#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "framework/os/Files.h"

namespace iplug {

namespace {

// What people have as sounds and videos. Each further reader would be one more for damaged files to
// find a fault in, and several of them would follow names in the file to other files.
constexpr char kContainers[] =
    "aac,ac3,aiff,amr,asf,au,avi,caf,flac,flv,m4v,matroska,mov,mp3,mpeg,mpegts,ogg,w64,wav,webm,wv";

constexpr int kPieceSize = 32768;          // bytes read at a time
constexpr int64_t kMostSamples = 1 << 20;  // of one packet; more is a damaged header
// FFmpeg keeps all in which it looks for the next packet, and ends the program when that is too
// much.
constexpr int64_t kMostBytesInVain = 1 << 27;

constexpr int kProbedPackets = 4;  // some 16 KB

bool IsBlank(const uint8_t* bytes, size_t count) {
  return std::memcmp(bytes, bytes + 1, count - 1) == 0;
}

int RefuseOtherFiles(AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
  return AVERROR(EPERM);
}

}  // namespace

bool IsFilm(const AVStream& stream) {
  return stream.codecpar->codec_type == AVMEDIA_TYPE_VIDEO &&
         !(stream.disposition & AV_DISPOSITION_ATTACHED_PIC);  // a song's cover
}

int MediaInput::ReadBytes(void* input, uint8_t* bytes, int count) {
  MediaInput& self = *static_cast<MediaInput*>(input);
  if (self.mBytesInVain > kMostBytesInVain) return AVERROR_EOF;
  ssize_t got;
  do {
    got = read(self.mFile, bytes, size_t(count));
  } while (got < 0 && errno == EINTR);
  if (got > 0) self.mBytesInVain += got;
  // Any number of pictures can stand between two sounds, and all are passed at once.
  if (got > 0 && self.mHasFilm && !IsBlank(bytes, size_t(got))) self.mBytesInVain = 0;
  return got < 0 ? AVERROR(errno) : got == 0 ? AVERROR_EOF : int(got);
}

int64_t MediaInput::SeekBytes(void* input, int64_t offset, int origin) {
  const int file = static_cast<MediaInput*>(input)->mFile;
  if (origin & AVSEEK_SIZE) {
    const off_t here = lseek(file, 0, SEEK_CUR), end = lseek(file, 0, SEEK_END);
    lseek(file, here, SEEK_SET);
    return end;
  }
  const off_t reached = lseek(file, offset, origin & ~AVSEEK_FORCE);
  return reached < 0 ? AVERROR(errno) : reached;
}

MediaInput::MediaInput(const std::string& path, std::string& error, Edits edits) {
  mFile = OpenPlainFile(path, error);
  if (mFile < 0) return;
  if (OpenStreams(edits)) return;
  avformat_close_input(&mFormat);
  error = FailedToRead() ? "It can't be read." : "It holds no sound or video that can be read.";
}

bool MediaInput::OpenStreams(Edits edits) {
  av_log_set_level(AV_LOG_QUIET);  // damaged files are told in our own words
  auto* buffer = static_cast<uint8_t*>(av_malloc(kPieceSize));
  mBytes = avio_alloc_context(buffer, kPieceSize, 0, this, ReadBytes, nullptr, SeekBytes);
  mFormat = avformat_alloc_context();
  if (!mBytes || !mFormat) return false;
  mFormat->pb = mBytes;
  mFormat->io_open = RefuseOtherFiles;
  mFormat->format_whitelist = av_strdup(kContainers);
  // Compressed sound inside a WAV is told by its start. To search all of it takes as long as to
  // decode it.
  mFormat->max_probe_packets = kProbedPackets;
  AVDictionary* options = nullptr;
  const bool isIgnored = edits == Edits::kIgnored;
  if (isIgnored) av_dict_set(&options, "ignore_editlist", "1", 0);
  const bool isOpen = avformat_open_input(&mFormat, "", nullptr, &options) >= 0;  // or frees it
  av_dict_free(&options);
  if (!isOpen || (!isIgnored && avformat_find_stream_info(mFormat, nullptr) < 0)) return false;
  for (unsigned i = 0; i < mFormat->nb_streams; ++i) mHasFilm |= IsFilm(*mFormat->streams[i]);
  return true;
}

MediaInput::~MediaInput() {
  av_packet_free(&mPacket);
  avformat_close_input(&mFormat);
  if (mBytes) av_freep(&mBytes->buffer);
  avio_context_free(&mBytes);
  if (mFile >= 0) close(mFile);
}

bool MediaInput::Read(AVPacket* packet) {
  mBytesInVain = 0;
  return av_read_frame(mFormat, packet) >= 0;
}

bool MediaInput::Feed(AVCodecContext* decoder, int stream) {
  while (Read(mPacket)) {
    const bool isWanted = mPacket->stream_index == stream;
    if (isWanted) avcodec_send_packet(decoder, mPacket);  // players skip what is damaged, too
    av_packet_unref(mPacket);
    if (isWanted) return true;
  }
  return !FailedToRead() && avcodec_send_packet(decoder, nullptr) == 0;  // refused the second time
}

AVCodecContext* MediaInput::OpenDecoder(int stream, int threads) const {
  const AVStream* source = mFormat->streams[stream];
  const AVCodec* codec = avcodec_find_decoder(source->codecpar->codec_id);
  if (!codec) return nullptr;
  AVCodecContext* decoder = avcodec_alloc_context3(codec);
  if (!decoder) return nullptr;
  decoder->max_samples = kMostSamples;
  decoder->pkt_timebase = source->time_base;
  decoder->thread_count = threads;
  if (avcodec_parameters_to_context(decoder, source->codecpar) < 0 ||
      avcodec_open2(decoder, codec, nullptr) < 0) {
    avcodec_free_context(&decoder);
  }
  return decoder;
}

}  // namespace iplug
