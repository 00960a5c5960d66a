/*
 * Writes a range of a film into a new file, together with sound that the caller supplies.
 * TrimVideoRange checks the range, reduces the sound to two channels at most and opens reader and
 * writer; CopyVideoRange then works out which place of the film each new picture shows and leaves
 * the copying to CopyFilm. The length of the sound decides how long the new film is. After a
 * failed copy the writer is aborted before its file is deleted.
 */
#include "media/VideoTrim.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace zarvine {

namespace {

constexpr FilmTexts kTexts{.cancelled = "Video trimming was cancelled.",
                           .read = "Could not decode a frame while trimming.",
                           .picture = "Could not write a trimmed video frame.",
                           .sound = "Could not write the trimmed video audio.",
                           .pictureEnd = "Could not finish the trimmed video frames.",
                           .soundEnd = "Could not finish the trimmed video audio.",
                           .end = "Could not finalize the trimmed video.",
                           .stuck = "The video trimmer made no progress for 30 seconds."};

// A film has one or two channels; further ones are left out.
VideoTrim WithTwoChannels(const VideoTrim& trim) {
  VideoTrim cut{trim.start, trim.end, {}, 2, trim.sampleRate};
  // The division drops an incomplete last frame. With 6 channels, samples 0, 1, 6 and 7 are the
  // first four that are kept.
  const size_t channels = size_t(trim.channels), frames = trim.sound.size() / channels;
  for (size_t i = 0; i < frames; ++i) {
    cut.sound.push_back(trim.sound[i * channels]);
    cut.sound.push_back(trim.sound[i * channels + 1]);
  }
  return cut;
}

bool Fail(std::string& error, const char* reason) {
  // A reason that is already there comes from closer to the failure and stays.
  if (error.empty()) error = reason;
  return false;
}

}  // namespace

bool CopyVideoRange(ZarvineVideoMedia::Reader& reader, ZarvineVideoMedia::Writer& writer,
                    int frameRate, const VideoTrim& trim, const FilmWatch& watch,
                    std::string& error) {
  const double length = double(trim.sound.size()) / trim.channels / trim.sampleRate;  // seconds
  const double lastTime = std::max(0.0, length - 0.5 / frameRate);
  // Sound of 1.01 seconds at 30 pictures a second needs 31 pictures, as 30.3 is rounded up. The
  // last would fall at 1.0, beyond lastTime = 0.9933, and takes that instead, half a picture
  // before the end.
  const FilmPlan plan{.pictures = std::max<int64_t>(1, int64_t(std::ceil(frameRate * length))),
                      .placeOf =
                          [&](int64_t picture) {
                            const double time = std::min(double(picture) / frameRate, lastTime);
                            // The range is spread evenly over the sound, whatever its own length:
                            // with 0.2 to 0.6, the middle of the sound shows 0.4.
                            return trim.start + (trim.end - trim.start) * time / length;
                          },
                      .sound = trim.sound,
                      .channels = trim.channels};
  return CopyFilm(reader, writer, plan, kTexts, watch, error);
}

bool TrimVideoRange(const std::string& source, const std::string& output, const VideoTrim& trim,
                    const FilmWatch& watch, std::string& error) {
  error.clear();
  watch.progress = 0;
  // The negated comparisons turn away NaN too. At least one whole frame of sound has to be there,
  // as CopyVideoRange divides by its length.
  const bool isEmpty = !(trim.start < trim.end) || trim.channels < 1 || !(trim.sampleRate > 0) ||
                       trim.sound.size() < size_t(trim.channels);
  if (isEmpty) return Fail(error, "The selected video range is empty.");
  // Only after the check, as WithTwoChannels divides by the number of channels.
  if (trim.channels > 2) return TrimVideoRange(source, output, WithTwoChannels(trim), watch, error);

  const auto reader = ZarvineVideoMedia::CreateReader(source, error, 0, true);
  if (!reader || !(reader->Info().duration > 0) || reader->Info().width <= 0) {
    return Fail(error, "Could not open the video for trimming.");
  }
  const ZarvineVideoMedia::VideoInfo& info = reader->Info();
  if (!std::isfinite(MapClipTime(info, trim.start)) ||
      !std::isfinite(MapClipTime(info, trim.end))) {
    return Fail(error, "The selected video range has an invalid duration.");
  }
  const int frameRate = FilmRate(info.frameRate);
  const auto writer = ZarvineVideoMedia::CreateWriter(output, info.width, info.height, frameRate,
                                                      trim.sampleRate, trim.channels, error);
  if (!writer) return Fail(error, "Could not create the trimmed video file.");
  if (CopyVideoRange(*reader, *writer, frameRate, trim, watch, error)) {
    watch.progress = 1;
    return true;
  }
  writer->Abort();
  std::error_code ignored;
  // A failed removal goes unreported, so `error` keeps the reason why the copy failed.
  std::filesystem::remove(output, ignored);
  watch.progress = 0;
  return false;
}

}  // namespace zarvine
