#include "framework/core/PluginBase.h"

#include <algorithm>

#include "framework/core/UiLoop.h"

namespace iplug {

namespace {

constexpr int64_t kTickPeriod = 20'000'000;  // ns

// For a plug-in that nobody listens to.
HostLink silentHost;

}  // namespace

PluginBase::PluginBase(const InstanceInfo& instance, const PluginConfig& config)
    : mInstance{instance.kind, instance.host ? instance.host : &silentHost},
      mConfig(config),
      mParams(size_t(config.parameters)),
      mOpenGestures(size_t(config.parameters)),
      mChangedByHost(config.parameters),
      mChangedByDelegate(config.parameters),
      mTickTimer(UiLoop::Get().AddTimer(kTickPeriod, [this] { Tick(); })) {}

PluginBase::~PluginBase() { UiLoop::Get().Remove(mTickTimer); }

// ---- Defaults of the hooks ----

void PluginBase::ProcessBlock(double** /*inputs*/, double** outputs, int frames) {
  for (int channel = 0; channel < mOutputs; ++channel) {
    if (outputs[channel]) std::fill_n(outputs[channel], frames, 0.0);
  }
}

void PluginBase::ProcessMidiMsg(const IMidiMsg& /*message*/) {}

bool PluginBase::SerializeState(ByteChunk& chunk) { return SerializeParams(chunk); }

int PluginBase::UnserializeState(const ByteChunk& chunk, int position) {
  return UnserializeParams(chunk, position);
}

void PluginBase::BeginInformHostOfParamChangeFromUI(int param) {
  if (GetParam(param) && mOpenGestures[size_t(param)]++ == 0) mInstance.host->BeginEdit(param);
}

void PluginBase::EndInformHostOfParamChangeFromUI(int param) {
  if (!GetParam(param) || mOpenGestures[size_t(param)] == 0) return;
  if (--mOpenGestures[size_t(param)] == 0) mInstance.host->EndEdit(param);
}

void PluginBase::OnRestoreState() { SendCurrentParamValuesFromDelegate(); }

bool PluginBase::OnKeyDown(const IKeyPress& key) {
  return mEditorOpen && mEditor->DispatchKey(key, false);
}

bool PluginBase::OnKeyUp(const IKeyPress& key) {
  return mEditorOpen && mEditor->DispatchKey(key, true);
}

// ---- Parameter values on their way between editor, plug-in and host ----

void PluginBase::SendParameterValueFromUI(int param, double normalised) {
  IParam* changed = GetParam(param);
  if (!changed) return;
  changed->SetNormalized(normalised);

  const bool insideGesture = mOpenGestures[size_t(param)] > 0;
  if (!insideGesture) mInstance.host->BeginEdit(param);
  mInstance.host->PerformEdit(param, changed->Normalized());
  if (!insideGesture) mInstance.host->EndEdit(param);

  OnParamChange(param);
  // The controls take the value as sent: a knob of whole numbers keeps the way it was dragged.
  ShowValue(param, normalised);
  OnParamChangeUI(param, kUI);
}

void PluginBase::SendParameterValueFromDelegate(int param, double value, bool normalised) {
  const IParam* changed = GetParam(param);
  if (!changed) return;
  if (!IsUiThread()) return mChangedByDelegate.Mark(param);
  ShowValue(param, normalised ? value : changed->Normalize(value));
  OnParamChangeUI(param, kDelegate);
}

void PluginBase::SendCurrentParamValuesFromDelegate() {
  if (!mEditorOpen) return;
  for (int param = 0; param < ParamCount(); ++param)
    ShowValue(param, GetParam(param)->Normalized());
}

void PluginBase::OnParamReset(int source) {
  for (int param = 0; param < ParamCount(); ++param) OnParamChange(param);
  if (!IsUiThread()) return;
  for (int param = 0; param < ParamCount(); ++param) OnParamChangeUI(param, source);
}

void PluginBase::DirtyParametersFromUI() { mInstance.host->ParametersChanged(); }

void PluginBase::SendMidiMsgFromUI(const IMidiMsg& message) { mMidiFromUI.Push(message); }

void PluginBase::RestartAudio() { mInstance.host->RestartAudio(); }

void PluginBase::ShowValue(int param, double normalised) {
  if (mEditorOpen) mEditor->TakeParameter(param, normalised);
}

// ---- State ----

bool PluginBase::SerializeParams(ByteChunk& chunk) const {
  for (const IParam& param : mParams) chunk.Put(param.OwnValue());
  return true;
}

int PluginBase::UnserializeParams(const ByteChunk& chunk, int position) {
  const int64_t end = position + int64_t(mParams.size() * sizeof(double));
  if (position < 0 || end > chunk.Size()) return -1;  // before any value has changed
  for (IParam& param : mParams) {
    double plain = 0;
    position = chunk.Get(position, plain);
    param.Set(plain);
  }
  OnParamReset(kPresetRecall);
  return position;
}

bool PluginBase::HostSaveState(std::vector<uint8_t>& bytes) {
  ByteChunk chunk;
  if (!SerializeState(chunk)) return false;
  bytes.assign(chunk.Data(), chunk.Data() + chunk.Size());
  return true;
}

bool PluginBase::HostLoadState(const void* bytes, size_t size) {
  ByteChunk chunk;
  chunk.Append(bytes, size);
  if (UnserializeState(chunk, 0) < 0) return false;
  for (ChangedSet* changes : {&mChangedByHost, &mChangedByDelegate}) {
    changes->TakeAll([](int) {});  // the state has replaced them
  }
  mStateRestored = true;
  return true;
}

// ---- Audio ----

void PluginBase::HostReset(double sampleRate, int maxBlock, int inputs, int outputs) {
  mSampleRate = sampleRate;
  mBlockSize = maxBlock;
  mInputs = inputs;
  mOutputs = outputs;
  OnReset();
}

void PluginBase::HostSetParameter(int param, double normalised) {
  IParam* changed = GetParam(param);
  if (!changed) return;
  changed->SetNormalized(normalised);
  OnParamChange(param);
  mChangedByHost.Mark(param);
}

void PluginBase::TakeMidi(IMidiMsg message, int frames, bool fromSong) {
  const bool channelMessage = message.status >= 0x80 && message.status < 0xF0;
  if (!channelMessage) return;
  message.offset = std::clamp(message.offset, 0, std::max(frames - 1, 0));
  message.data1 &= 0x7F;
  message.data2 &= 0x7F;
  message.fromSong = fromSong;
  ProcessMidiMsg(message);
}

void PluginBase::HostBlock(double** inputs, double** outputs, int frames, const IMidiMsg* midi,
                           int midiCount, const HostTime* time) {
  const RenderingScope rendering;
  mHasTime = time != nullptr;
  mTime = time ? *time : HostTime{};

  // One pass for each offset that occurs: hosts promise no order, and sorting needs a copy.
  constexpr int64_t kNone = INT64_MAX;
  for (int64_t offset = INT64_MIN; offset != kNone;) {
    int64_t following = kNone;
    for (const IMidiMsg* message = midi; message != midi + midiCount; ++message) {
      if (message->offset == offset) TakeMidi(*message, frames, mTime.playing || mHostWaits);
      if (message->offset > offset) following = std::min<int64_t>(following, message->offset);
    }
    offset = following;
  }
  for (IMidiMsg message; mMidiFromUI.Pop(message);) {
    message.offset = 0;
    TakeMidi(message, frames, false);
  }
  if (frames > 0) ProcessBlock(inputs, outputs, frames);  // hosts send MIDI without sound too
}

// ---- Editor ----

igraphics::IGraphics* PluginBase::GetUI() const {
  return mEditorOpen ? mEditor->Graphics() : nullptr;
}

void PluginBase::SetEditorFactories(MakeGraphics makeGraphics, Layout layout) {
  mMakeGraphics = std::move(makeGraphics);
  mLayout = std::move(layout);
}

void PluginBase::RunLayout(igraphics::IGraphics& graphics) {
  if (mLayout) mLayout(graphics);
}

igraphics::IGraphics* PluginBase::PrepareEditor() {
  UiLoop::Get().MoveToThisThread();  // whichever one the plug-in was made on
  if (!mEditor && mConfig.hasEditor && mMakeGraphics) mEditor = mMakeGraphics();
  return mEditor ? mEditor->Graphics() : nullptr;
}

bool PluginBase::OpenEditor(void* parentWindow) {
  if (mEditorOpen) return true;
  if (!PrepareEditor()) return false;
  mEditorOpen = true;  // the layout already asks for the context
  if (!mEditor->Open(parentWindow)) {
    mEditorOpen = false;
    mEditor.reset();
    return false;
  }
  OnUIOpen();
  return true;
}

void PluginBase::CloseEditor() {
  if (!mEditorOpen) return mEditor.reset();  // it was only prepared
  mEditor->Close();
  for (int param = 0; param < ParamCount(); ++param) {
    for (int open = mOpenGestures[size_t(param)]; open > 0; --open) {
      EndInformHostOfParamChangeFromUI(param);
    }
  }
  OnUIClose();
  mEditorOpen = false;  // before the controls are deleted: they ask for the context
  mEditor.reset();
}

// ---- The tick ----

void PluginBase::Tick() {
  const auto show = [this](int source) {
    return [this, source](int param) {
      ShowValue(param, GetParam(param)->Normalized());
      OnParamChangeUI(param, source);
    };
  };
  mChangedByHost.TakeAll(show(kHost));
  mChangedByDelegate.TakeAll(show(kDelegate));
  mQueue->RunAll();
  if (mStateRestored.exchange(false)) OnRestoreState();
  OnIdle();
}

}  // namespace iplug
