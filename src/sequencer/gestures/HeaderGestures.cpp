#include "sequencer/gestures/HeaderGestures.h"

#include <algorithm>

#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/ViewGestures.h"

namespace zarvine {

// ---- HeaderTap

Gesture::Next HeaderTap::Drag(float x, float y, const IMouseMod&) {
  return IsAway(x, y, 8) ? std::make_unique<Pan>(mView, mPress) : nullptr;
}

Gesture::Next HeaderTap::Idle() {
  if (mWasHeld || !IsHeld(kHeldOnButton)) return nullptr;
  mWasHeld = true;
  mEdit.SelectTrack(mTrack, false, true);
  mEdit.selectingTracks = true;
  mEdit.TellWindow();
  return nullptr;
}

void HeaderTap::Release(float, float, const IMouseMod&) {
  if (!mWasHeld) mEdit.SelectTrack(mTrack, mEdit.selectingTracks, false);
}

// ---- Levels

namespace {

int LevelParam(int track) {  // -1: an audio track has none
  if (track == kGlobalTrack) return kParamMasterVolume;
  return SeqModel::IsOscTrack(track) ? ParamIndex::Block(track, kSlotVolume) : -1;
}

}  // namespace

void BeginTrackLevel(ArrangementEditor& edit, int track) {
  const int param = LevelParam(track);
  if (param >= 0) edit.plugin.BeginInformHostOfParamChangeFromUI(param);
}

void SetTrackLevel(ArrangementEditor& edit, int track, float level) {
  if (!edit.IsTrack(track)) return;
  level = std::clamp(level, 0.0f, 1.0f);
  if (const int param = LevelParam(track); param >= 0) {
    edit.plugin.SendParameterValueFromUI(param, level);
  } else {
    edit.tracks[size_t(track)].gain = 2 * level;
    edit.CommitProject();  // it is heard at once
  }
  edit.TellWindow();
}

void EndTrackLevel(ArrangementEditor& edit, int track) {
  const int param = LevelParam(track);
  if (param >= 0) edit.plugin.EndInformHostOfParamChangeFromUI(param);
}

void ResetTrackLevel(ArrangementEditor& edit, int track) {
  const iplug::IParam* param = edit.plugin.GetParam(LevelParam(track));
  BeginTrackLevel(edit, track);
  SetTrackLevel(edit, track, param ? float(param->DefaultNormalized()) : 0.5f);
  EndTrackLevel(edit, track);
}

// A press beside the value takes the level there.
LevelDrag::LevelDrag(MidiSeqOverlay& view, const SeqPress& press, int track)
    : Gesture(view, press), mTrack(track), mBefore(TrackLevel(mEdit, track)) {
  mEdit.preview.Release();
  mEdit.ClearPointState();
  BeginTrackLevel(mEdit, track);
  const IRECT header = Layout().HeaderRect(track), bar = Layout().TrackMeterRect(header);
  if (!Layout().TrackLevelKnobRect(header, mBefore).Contains(press.x, press.y)) {
    mBefore = std::clamp((bar.B - press.y) / std::max(bar.Height(), 1.0f), 0.0f, 1.0f);
    SetTrackLevel(mEdit, track, mBefore);
  }
  Shown().levelTrack = track;
  mEdit.TellWindow();
}

Gesture::Next LevelDrag::Drag(float, float y, const IMouseMod& mod) {
  const SeqLayout& layout = Layout();
  const float height = std::max(layout.TrackBaseHeight() - layout.ScaleUI(14), layout.ScaleUI(20));
  const float speed = mod.S ? 0.2f : 1.0f;
  SetTrackLevel(mEdit, mTrack, mBefore + (mPress.y - y) / height * speed);
  return nullptr;
}

void LevelDrag::Cancel() { EndTrackLevel(mEdit, mTrack); }

// ---- ButtonTap

Gesture::Next ButtonTap::Drag(float x, float y, const IMouseMod&) {
  mIsOver |= !mButton.Contains(x, y);
  return nullptr;
}

Gesture::Next ButtonTap::Idle() {
  if (!mIsOver && mHold && IsHeld(kHeldOnButton)) {
    mIsOver = true;
    mHold();
  }
  return nullptr;
}

void ButtonTap::Release(float, float, const IMouseMod&) {
  if (!mIsOver) mTap();
}

}  // namespace zarvine
