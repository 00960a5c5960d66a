#include "fxedition/engine/ZarvineFXDSP.h"

#include <algorithm>
#include <cmath>

#include "engine/MidiControllers.h"
#include "engine/SlotStorage.h"
#include "fxedition/engine/Voice.h"

namespace fxedition {

using iplug::IMidiMsg;
using zarvine::CarrierBandBank;

namespace {

constexpr int kDefaultVoices = 8;
constexpr int kNoteClockEnd = 1 << 30;
constexpr double kWheelSeconds = 0.005;

// Whether the sound of a note leaps when this one takes a new value.
bool BreaksOff(int slot, double before, double value) {
  const double leap = std::abs(value - before);
  switch (slot) {
    case kSlotWaveform:
    case kSlotUnison:
    case kSlotSidechainFm:
    case kSlotSidechainAm:
    case kSlotVocoder:
    case kSlotFilterType:
    case kSlotFilterStyle:
    case kSlotFxOn:
    case kSlotFxType:
      return leap > 0;
    case kSlotVelSens:
    case kSlotFilterEnvAmount:
    case kSlotFilterSustain:
    case kSlotFxDrive:
    case kSlotFxBias:
    case kSlotFxTone:
    case kSlotFxMix:
      return leap > 0.05;
    case kSlotOctave:
      return leap > 1.5;
    case kSlotAntiAlias:
      return leap > 1000;  // Hz
    case kSlotGate:
      return leap > 6;  // dB
    default:
      return false;
  }
}

}  // namespace

// ---- Set-up

ZarvineFXDSP::ZarvineFXDSP() : mVoices(kVoices), mCarriers(kVoices * sizeof(CarrierBandBank)) {
  for (int i = 0; i < kDefaultVoices; ++i) AddVoice();
  allocator.addVoice = [this] { AddVoice(); };
  allocator.SetActiveVoiceCount(kDefaultVoices);
  vocoder.Resize(kPiece);
  mVocoder.SetCapacity(kPiece);
}

ZarvineFXDSP::~ZarvineFXDSP() = default;

void ZarvineFXDSP::AddVoice() {
  auto* carriers = static_cast<CarrierBandBank*>(mCarriers.Data());
  Voice& voice = mVoices.Add(*this, carriers[mVoices.Count()]);
  for (int l = 0; l < kLfos; ++l) {
    static_cast<FxLfoSettings&>(voice.lfos[l]) = mVoices[0].lfos[l];
  }
  allocator.AddVoice(&voice);
}

void ZarvineFXDSP::Reset(double newSampleRate) {
  sampleRate = newSampleRate;
  SetSampleRateAndBlockSize(sampleRate, kPiece);
  CutNotes();
  mWheel.JumpTo(performance[kModWheel]);
  wheel = performance[kModWheel];
  bend = performance[kPitchBend];
  mLevels = {params[kSlotVolume], params[kSlotSustain]};
  links.changed = true;
}

void ZarvineFXDSP::CutNotes() {
  queue.Clear();
  allocator.Reset();
  arpeggiator.Clear();
  for (Voice& voice : mVoices) voice.Silence();
  voicesActive = false;
  mCut.Clear();
  mChordGlide.Clear();
  pitches = {};
  lastFrequency = -1;
}

// ---- Parameters

void ZarvineFXDSP::SetParam(int index, double value) {
  switch (index) {
    case kParamMasterCutoff:
      masterCutoff = value;
      return;
    case kParamMasterResonance:
      masterResonance = value;
      return;
    case kParamPitchBendRange:
      pitchBendRange = value;
      return;
    case kParamModWheelRatio:
      modWheelRatio = value;
      return;
    case kParamPolyphony:
      for (int i = int(value); i < GetActiveVoiceCount(); ++i) {
        if (mVoices[i].GetBusy()) FadeOver();
        mVoices[i].Silence();
      }
      allocator.SetActiveVoiceCount(int(value));
      return;
  }
  if (index < 0 || index >= kBlockSlots) return;

  const int slot = index;
  const bool before = params.IsOn(slot);
  const double stored = zarvine::StoredSlotValue(slot, value);
  if (AreVoicesActive() && BreaksOff(slot, params[slot], stored)) FadeOver();
  params[slot] = stored;
  const bool isLfo = (slot >= kSlotLfo && slot < kSlotArpOn) ||
                     (slot >= kSlotLfoStartPhase && slot < kSlotSmartGlide);
  if (isLfo) return SetLfoParam(slot);
  switch (slot) {
    case kSlotLegato:
    case kSlotArpType:
      UpdatePolyMode();
      break;
    case kSlotArpOn:
      if (before != params.IsOn(slot)) SwitchArpeggiator();
      break;
    case kSlotVocBands:
      mVocoder.SetBandCount(params.Whole(slot));
      break;
    case kSlotSmartGlide:
      if (params.IsOn(slot)) break;
      mChordGlide.Clear();
      pitches.glideFrom.fill(-1);
      break;
  }
}

void ZarvineFXDSP::SetLfoParam(int slot) {
  const double value = params[slot];
  const auto set = [&](int lfo, auto&& apply) {
    apply(lfos[lfo], false);
    for (Voice& voice : mVoices) apply(voice.lfos[lfo], true);
  };
  if (slot >= kSlotLfoHold) {
    set(slot - kSlotLfoHold, [&](FxLfo& lfo, bool) { lfo.hold = value > 0.5; });
  } else if (slot >= kSlotLfoStartPhase) {
    set(slot - kSlotLfoStartPhase, [&](FxLfo& lfo, bool) { lfo.startPhase = value; });
  } else {
    const int field = (slot - kSlotLfo) % kLfoFields;
    set((slot - kSlotLfo) / kLfoFields, [&](FxLfo& lfo, bool ofVoice) {
      if (field != kLfoEnvAmount || ofVoice) lfo.SetField(field, value);
    });
  }
}

// From here on others play the notes: what sounds would never get its note-off.
void ZarvineFXDSP::SwitchArpeggiator() {
  arpeggiator.Clear();
  arpTranspose = 0;
  std::fill(std::begin(arpOutputs), std::end(arpOutputs), 0.0);
  UpdatePolyMode();
  QueueMidiMessage(IMidiMsg::Make(IMidiMsg::kController, 0, zarvine::kAllNotesOff, 0));
}

void ZarvineFXDSP::UpdatePolyMode() {
  allocator.polyMode = IsLegato() ? zarvine::PolyMode::Legato : zarvine::PolyMode::Poly;
}

// ---- Notes

void ZarvineFXDSP::ProcessMidiMsg(const IMidiMsg& message) {
  const int key = message.data1;
  const bool isController = message.Kind() == IMidiMsg::kController;
  if (isController && key == zarvine::kResetControllers) {
    const int channel = message.Channel();
    return QueueMidiMessage(
        IMidiMsg::Make(IMidiMsg::kController, channel, zarvine::kSustainPedal, 0, message.offset));
  }
  const bool ends = isController && (key == zarvine::kAllNotesOff || key == zarvine::kAllSoundOff);
  if (!params.IsOn(kSlotOscOn) && !message.IsNoteOff() && !ends) return;
  if (message.IsNoteOn() && params.IsOn(kSlotSplitOn) &&
      (key < params[kSlotSplitLow] || key > params[kSlotSplitHigh])) {
    return;  // the split may move before the note's end, which always passes
  }
  TakeSources(message);
  if (ends) {
    arpeggiator.Clear();
    mChordGlide.Clear();
    IMidiMsg all = message;
    all.data1 = zarvine::kAllNotesOff;
    QueueMidiMessage(all);
    if (key == zarvine::kAllSoundOff) QueueMidiMessage(message);
    return;
  }
  const bool isNote = message.IsNoteOn() || message.IsNoteOff();
  if (IsArpOn() && isNote) return arpeggiator.ProcessMidiMsg(message);
  if (message.IsNoteOn() && !IsLegato()) {
    mChordGlide.NoteOn(key, mNoteClock + message.offset, sampleRate, params.IsOn(kSlotSmartGlide));
  } else if (message.IsNoteOff()) {
    mChordGlide.NoteOff(key);
  }
  QueueMidiMessage(message);
}

void ZarvineFXDSP::TakeSources(const IMidiMsg& message) {
  if (message.IsNoteOn()) {
    performance[kVelocity] = message.data2 / zarvine::kMidiTop;
    performance[kKeytrack] = message.data1 / zarvine::kMidiTop;
    for (FxLfo& lfo : lfos) {
      if (lfo.retrig || lfo.hold) lfo.Retrigger(true, 0, message.data1);
    }
  } else if (message.Kind() == IMidiMsg::kPolyPressure) {
    performance[kAftertouch] = message.data2 / zarvine::kMidiTop;
  } else if (message.Kind() == IMidiMsg::kChannelPressure) {
    performance[kAftertouch] = message.data1 / zarvine::kMidiTop;
  }
}

// ---- Each piece

void ZarvineFXDSP::BeginPiece(const SongTime& now, int frames, unsigned lfosUsed) {
  // The song starts without what still rings from before.
  if (now.playing && !time.playing) {
    for (Voice& voice : mVoices) voice.Release();
  }
  time = now;
  mNoteClock = (mNoteClock + mFrames) % kNoteClockEnd;
  const int lastFrame = std::max(mFrames - 1, 0);  // of the piece before
  mFrames = frames;
  customWave.RefreshAudioTable();
  for (CustomShape& shape : lfoShapes) shape.RefreshAudioTable();
  if (links.changed) RebuildModulationRoutes();
  mWheel.MoveTo(performance[kModWheel], 1e-4, kWheelSeconds * sampleRate);
  Piece lane;
  mWheel.Render(lane.data(), frames, nullptr);
  if (time.TakesModulation()) {
    bend += 0.8 * (performance[kPitchBend] - bend);
    wheel = lane[0];
    for (FxLfo& lfo : lfos) {
      if (stepKey >= 0 && lfo.retrig) lfo.Retrigger(true, 0, stepKey);
    }
    stepKey = -1;
  }
  ProcessLfos(lfosUsed, lastFrame);
}

void ZarvineFXDSP::RebuildModulationRoutes() {
  links.changed = false;
  bool others = false;
  const auto moves = [](size_t) { return true; };
  const auto macroMoves = [this](size_t m) { return macroLanes[m] && macroLanes[m][0] != 0; };
  const auto find = [&](auto& lists, const auto& depths, const auto& isHeard) {
    for (size_t source = 0; source < std::size(lists); ++source) {
      zarvine::SlotList& list = lists[source];
      const zarvine::SlotList before = list;
      list.count = 0;
      for (int slot = 0; slot < kBlockSlots; ++slot) {
        if (std::abs(depths[source][slot]) > zarvine::kLinkThreshold) list.Add(slot);
      }
      const bool same = std::equal(before.begin(), before.end(), list.begin(), list.end());
      others |= !same && isHeard(source);
    }
  };
  find(routes.lfos, links.lfoLinks, moves);
  find(routes.macros, links.macroLinks, macroMoves);
  find(routes.performance, links.perfLinks, moves);
  find(routes.arps, links.arpLinks, moves);
  if (others && AreVoicesActive()) FadeOver();
}

// Moves the LFOs; those that nothing uses stand still.
void ZarvineFXDSP::ProcessLfos(unsigned lfosUsed, int lastFrame) {
  const auto isUsed = [&](int l) { return routes.lfos[l].count > 0 || lfosUsed >> l & 1; };
  double outputs[kLfos];
  bool any = false;
  for (int l = 0; l < kLfos; ++l) {
    outputs[l] = lfoOutput[l];
    any |= isUsed(l) || outputs[l] != 0;
  }
  if (!any) return;
  Offsets offsets;
  offsets.AddShared(*this, lastFrame, 1);  // the macros' lanes follow the LFOs
  for (int s : {kVelocity, kAftertouch, kKeytrack}) {
    offsets.Add(performance[s], routes.performance[s], links.perfLinks[s]);
  }
  for (int l = 0; l < kLfos; ++l) {
    Piece& lane = lfoLanes[l];
    if (isUsed(l)) {
      if (time.TakesModulation()) {
        offsets.MoveLfo(*this, outputs, l, lfos[l]);
        lfos[l].Prepare(sampleRate, time.tempo);
      }
      const double* const table = lfoShapes[l].AudioTable();
      for (int i = 0; i < mFrames; ++i) lane[size_t(i)] = lfos[l].Tick(table);
    } else {
      lane.fill(0);
    }
    lfoOutput[l] = lane[size_t(mFrames - 1)];
    lfoPhase[l] = lfos[l].phase;
    lfoCycle[l] = lfos[l].cycle;
  }
}

void ZarvineFXDSP::ProcessBlock(double** outputs) {
  for (int c = 0; c < 2; ++c) std::fill_n(outputs[c], mFrames, 0.0);
  if (IsArpOn()) {
    Offsets offsets;
    offsets.AddShared(*this, 0, 1);
    for (int l = 0; l < kLfos; ++l) offsets.Add(lfoLanes[l][0], routes.lfos[l], links.lfoLinks[l]);
    arpeggiator.ProcessBlock(mFrames, offsets);
  }
  if (!AreVoicesActive()) mLevels = {params[kSlotVolume], params[kSlotSustain]};
  mLevels.Process(params[kSlotVolume], params[kSlotSustain], mVolume.data(), mSustain.data(),
                  mFrames);
  const bool hasSide = params.IsOn(kSlotVocoder) && connections.side;
  if (!IsActive() && !hasSide) return;

  if (hasSide) AnalyseSideInput();
  StartChordGlides();
  double* levels[2] = {mVolume.data(), mSustain.data()};
  MidiVoiceHost::ProcessBlock(levels, outputs, mFrames);
  if (IsArpOn()) arpeggiator.ShowStep(mFrames - 1);
  mCut.Process(outputs[0], outputs[1], mFrames);
  fadesOver = false;
}

// Hides that what sounds changes at once.
void ZarvineFXDSP::FadeOver() {
  mCut.BeginAt(sampleRate);
  fadesOver = true;
}

int ZarvineFXDSP::BeginSpan(int start, int frames) {
  noteBeat = time.beat + start * time.tempo / 60 / sampleRate;
  if (IsArpOn()) arpeggiator.ShowStep(start);
  return frames;
}

void ZarvineFXDSP::AnalyseSideInput() {
  int key = -1;
  for (int i = 0; i < GetActiveVoiceCount(); ++i) {
    if (mVoices[i].GetBusy()) key = mVoices[i].SoundingKey();
  }
  mVocoder.Process({connections.side.left, connections.side.right}, 0, mFrames, params, key,
                   sampleRate, vocoder);
}

void ZarvineFXDSP::StartChordGlides() {
  const bool glides = params.IsOn(kSlotSmartGlide) && !IsLegato() && params[kSlotGlissando] > 0.001;
  if (glides) mChordGlide.FindStarts(pitches, 440);
}

}  // namespace fxedition
