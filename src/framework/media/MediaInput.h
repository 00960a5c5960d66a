#pragma once

#include <string>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

namespace iplug {

bool IsFilm(const AVStream& stream);  // moving pictures, no cover of a song

// An audio or video file as FFmpeg reads it, for the decoders of this folder. Only the file itself
// is read: what it names (playlists, references to other files or addresses) is never opened.
class MediaInput {
 public:
  // Films can list what of their streams is played. Ignored, the streams are open only to be asked.
  enum class Edits { kFollowed, kIgnored };

  // `error` becomes a sentence when the file can't be opened.
  MediaInput(const std::string& path, std::string& error, Edits edits = Edits::kFollowed);
  ~MediaInput();
  MediaInput(const MediaInput&) = delete;
  MediaInput& operator=(const MediaInput&) = delete;

  AVFormatContext* Format() const { return mFormat; }  // null: it could not be opened
  bool HasFilm() const { return mHasFilm; }
  // The disk has failed, not the format.
  bool FailedToRead() const { return mBytes && mBytes->error < 0; }

  // The next packet of any stream. False at the end, and where nothing but damage follows.
  bool Read(AVPacket* packet);
  // Gives the decoder the next piece of its stream and, after the last one, the sign that it has
  // all. False when there is nothing more to give.
  bool Feed(AVCodecContext* decoder, int stream);

  // An open decoder of a stream, to be freed by the caller; null when there is none for it.
  AVCodecContext* OpenDecoder(int stream, int threads = 1) const;

 private:
  bool OpenStreams(Edits edits);
  static int ReadBytes(void* input, uint8_t* bytes, int count);
  static int64_t SeekBytes(void* input, int64_t offset, int origin);

  int mFile = -1;
  bool mHasFilm = false;
  int64_t mBytesInVain = 0;  // since the last packet or, in films, the last that aren't blank
  AVIOContext* mBytes = nullptr;
  AVFormatContext* mFormat = nullptr;
  AVPacket* mPacket = av_packet_alloc();
};

}  // namespace iplug
