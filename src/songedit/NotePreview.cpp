#include "songedit/NotePreview.h"

#include <algorithm>

#include "framework/core/Clock.h"
#include "plugin/HeldKeys.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

constexpr int64_t kLength = 180'000'000;  // ns that a preview sounds by itself

}  // namespace

void NotePreview::Play(int trackMask, int pitch, int velocity) {
  Release();
  mMask = trackMask & 0xff;
  mPitch = std::clamp(pitch, 0, 127);
  mEnd = iplug::Now() + kLength;
  Send(std::clamp(velocity, 1, 127));
}

void NotePreview::Release() {
  Send(0);
  mMask = 0;
}

void NotePreview::Send(int velocity) const {
  if (!mMask || mPlugin.offlineRender.active) return;  // it would be heard in the file
  const auto kind = velocity > 0 ? iplug::IMidiMsg::kNoteOn : iplug::IMidiMsg::kNoteOff;
  const auto message = iplug::IMidiMsg::Make(kind, 0, mPitch, velocity);
  std::lock_guard lock(mPlugin.engineMutex);
  if (velocity > 0) mPlugin.SettleAutomation();
  for (int oscillator = 0; mMask >> oscillator; ++oscillator) {
    if (mMask >> oscillator & 1) {
      mPlugin.heldKeys.PlayFor(HeldKeys::kPreview, oscillator, message, {.sourceKey = mPitch});
    }
  }
}

void NotePreview::Tick() {
  if (mMask && iplug::Now() >= mEnd) Release();
}

}  // namespace zarvine
