#include "plugin/MissedControls.h"

#include "engine/MidiControllers.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

constexpr int kPedal = 5;

// Those of a channel, from 0 on; -1: the message moves none.
int PlaceOf(const IMidiMsg& message) {
  if (message.Kind() == IMidiMsg::kPitchBend) return 0;
  if (message.Kind() == IMidiMsg::kChannelPressure) return 1;
  if (message.Kind() != IMidiMsg::kController) return -1;
  switch (message.data1) {
    case kModWheel:
      return 2;
    case kBreath:
      return 3;
    case kTimbre:
      return 4;
    case kSustainPedal:
    case kAllSoundOff:  // these lift it, too
    case kResetControllers:
    case kAllNotesOff:
      return kPedal;
  }
  return -1;
}

}  // namespace

void MissedControls::Keep(IMidiMsg message) {
  const int place = PlaceOf(message);
  if (place < 0) return;
  message.offset = 0;
  const int channel = place == kPedal ? 0 : message.Channel();  // all channels share one
  const size_t index = size_t(channel * kControls + place);
  mLast[index] = message;
  mMoved.Mark(int(index));
}

}  // namespace zarvine
