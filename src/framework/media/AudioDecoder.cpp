/*
 * Hands out a file's samples piece by piece from whichever source opens it: OpenSampledSound is
 * tried first, then OpenCodedSound, which also gets mError to fill in.
 */
#include "framework/media/AudioDecoder.h"

#include <cmath>
#include <limits>

#include "framework/media/SoundSource.h"

namespace iplug {

AudioDecoder::AudioDecoder(const std::string& path) : mSource(OpenSampledSound(path)) {
  if (!mSource) mSource = OpenCodedSound(path, mError);
}

AudioDecoder::~AudioDecoder() = default;

int AudioDecoder::Channels() const { return mSource ? mSource->channels : 0; }
int AudioDecoder::Rate() const { return mSource ? mSource->rate : 0; }
int64_t AudioDecoder::ToldFrames() const { return mSource ? mSource->frames : 0; }

bool AudioDecoder::Read(std::vector<float>& samples) {
  samples.clear();
  if (!mSource || !mSource->Read(samples, mError)) return false;
  mFrames += int64_t(samples.size()) / mSource->channels;
  // Keeps the count of frames within an int, which is about 13.5 hours at 44100 Hz. The piece that
  // passes it is refused.
  if (mFrames > std::numeric_limits<int>::max()) {
    mError = "It is too long.";
    return false;
  }
  // What is no number would stay in filters for good.
  for (float& sample : samples) sample = std::isfinite(sample) ? sample : 0;
  return true;
}

}  // namespace iplug
