#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "framework/core/ByteChunk.h"
#include "framework/core/ChangedSet.h"
#include "framework/core/EditorLink.h"
#include "framework/core/HostLink.h"
#include "framework/core/IMidiMsg.h"
#include "framework/core/IParam.h"
#include "framework/core/PluginConfig.h"
#include "framework/core/SpscRing.h"
#include "framework/core/UiQueue.h"

namespace iplug {

// Who changed a parameter, as told to OnParamChangeUI.
enum ParamSource { kReset = 0, kHost, kPresetRecall, kUI, kDelegate };

// One plug-in instance: its parameters, its audio and MIDI processor and the delegate of its
// editor. A host object (standalone program, plug-in module, test) owns it and drives it through
// the Host... calls; a derived class overrides the hooks.
class PluginBase {
 public:
  PluginBase(const InstanceInfo& instance, const PluginConfig& config);
  virtual ~PluginBase();
  PluginBase(const PluginBase&) = delete;
  PluginBase& operator=(const PluginBase&) = delete;

  // ---- Hooks: audio thread (or a render thread of the plug-in) ----
  virtual void ProcessBlock(double** inputs, double** outputs, int frames);
  virtual void ProcessMidiMsg(const IMidiMsg& message);

  // ---- Hooks: the host's thread ----
  virtual void OnReset() {}                     // new rate or block size; no block runs
  virtual void OnParamChange(int /*param*/) {}  // whichever thread changed it; already stored
  virtual bool SerializeState(ByteChunk& chunk);
  virtual int UnserializeState(const ByteChunk& chunk, int position);  // next position, -1 refused
  virtual bool GetBusName(bool /*input*/, int /*bus*/, int /*buses*/, std::string& /*name*/) {
    return false;
  }
  virtual void PushMicInput(const float* /*left*/, const float* /*right*/, int /*frames*/) {}
  virtual void SetMicInputState(bool /*on*/) {}  // whether the program has an input open
  virtual void OnHostRequestingImportantParameters(int /*count*/, std::vector<int>& /*params*/) {}

  // ---- Hooks: UI thread ----
  virtual void OnParamChangeUI(int /*param*/, int /*source*/) {}
  virtual void BeginInformHostOfParamChangeFromUI(int param);  // overrides call the base first
  virtual void EndInformHostOfParamChangeFromUI(int param);
  // From the first press on the editor to the last release: all that changes meanwhile is one move
  // of the user's hand.
  virtual void OnPressBegins() {}
  virtual void OnPressEnds() {}
  virtual void OnRestoreState();  // the next tick after a host restored a state
  virtual void OnUIOpen() {}
  virtual void OnUIClose() {}
  // The user ends the program. The plug-in calls `quit`, now or after a question, or not at all.
  virtual void OnQuitRequested(std::function<void()> quit) { quit(); }
  virtual void OnIdle() {}  // every 20 ms, editor open or not
  virtual bool OnKeyDown(const IKeyPress& key);
  virtual bool OnKeyUp(const IKeyPress& key);
  virtual bool HasKeyboardFocus() { return false; }  // true: the host keeps its shortcuts back
  virtual bool WantsAudioInput() { return true; }    // asked before an input device is opened
  virtual bool OnMessage(int /*tag*/, int /*controlTag*/, int /*size*/, const void* /*data*/) {
    return false;
  }

  // ---- For the plug-in and its controls ----
  const PluginConfig& Config() const { return mConfig; }
  const InstanceInfo& Instance() const { return mInstance; }
  bool IsStandalone() const { return mInstance.IsStandalone(); }
  IParam* GetParam(int param) {
    return param >= 0 && param < ParamCount() ? &mParams[size_t(param)] : nullptr;
  }
  const IParam* GetParam(int param) const { return const_cast<PluginBase*>(this)->GetParam(param); }
  int ParamCount() const { return mConfig.parameters; }
  std::span<IParam> Params() { return mParams; }  // to define them, during construction
  double GetSampleRate() const { return mSampleRate.load(std::memory_order_relaxed); }  // 0: unset
  int GetBlockSize() const { return mBlockSize.load(std::memory_order_relaxed); }       // 0: unset
  int ConnectedInputs() const { return mInputs; }
  int ConnectedOutputs() const { return mOutputs; }
  const HostTime& Time() const { return mTime; }  // audio thread, during a block
  bool HasHostTime() const { return mHasTime; }
  bool HostWaits() const { return mHostWaits; }  // it renders, and wants each block whole, not soon
  igraphics::IGraphics* GetUI() const;           // null while no editor is open
  // Seconds until what plays now is heard, and what is sung to it comes in; 0 in hosts.
  double InputLatency() const { return mInputLatency; }

  // A control's new value, UI thread: stored, told to the host, OnParamChange, every other control
  // of the parameter, OnParamChangeUI.
  void SendParameterValueFromUI(int param, double normalised);
  // Controls take the value and OnParamChangeUI runs; nothing is stored, the host is not told.
  // Off the UI thread the next tick does it, with the parameter's value then.
  void SendParameterValueFromDelegate(int param, double value, bool normalised);
  void SendCurrentParamValuesFromDelegate();        // every control takes its parameter's value
  void OnParamReset(int source);                    // OnParamChange for all, then OnParamChangeUI
  void DirtyParametersFromUI();                     // the host reads all values again
  void SendMidiMsgFromUI(const IMidiMsg& message);  // never blocks; dropped when 2048 wait
  bool SerializeParams(ByteChunk& chunk) const;
  int UnserializeParams(const ByteChunk& chunk, int position);
  void RestartAudio();
  void Post(std::function<void()> function) { mQueue->Post(std::move(function)); }  // any thread
  std::weak_ptr<UiQueue> Queue() const { return mQueue; }

  // ---- What the host object calls ----
  void HostReset(double sampleRate, int maxBlock, int inputs, int outputs);
  void SetInputLatency(double seconds) { mInputLatency = seconds; }
  void SetHostWaits(bool waits) { mHostWaits = waits; }  // before a block, on its thread
  void HostSetParameter(int param, double normalised);   // any thread
  bool HostSaveState(std::vector<uint8_t>& bytes);
  bool HostLoadState(const void* bytes, size_t size);
  // Channel pointers may be null; a longer block than announced is passed on whole.
  void HostBlock(double** inputs, double** outputs, int frames, const IMidiMsg* midi, int midiCount,
                 const HostTime* time);
  // The context of the editor that is open or opens next: hosts ask for its size first. Null: the
  // plug-in has none.
  igraphics::IGraphics* PrepareEditor();
  bool OpenEditor(void* parentWindow);  // false: no editor, or no display
  void CloseEditor();
  void Tick();  // UI thread, every 20 ms; the base's own timer calls it

 protected:
  using MakeGraphics = std::function<std::unique_ptr<EditorLink>()>;
  using Layout = std::function<void(igraphics::IGraphics&)>;
  // At the end of construction; neither runs before an editor opens.
  void SetEditorFactories(MakeGraphics makeGraphics, Layout layout);

 public:
  void RunLayout(igraphics::IGraphics& graphics);  // the context calls it after a change of size

 private:
  void ShowValue(int param, double normalised);  // on every control of the parameter
  // Checked, at an offset inside the block.
  void TakeMidi(IMidiMsg message, int frames, bool fromSong);

  const InstanceInfo mInstance;
  const PluginConfig mConfig;
  std::vector<IParam> mParams;
  std::vector<int> mOpenGestures;  // how often each parameter's gesture was begun, UI thread
  ChangedSet mChangedByHost, mChangedByDelegate;
  std::atomic<bool> mStateRestored{false};
  std::atomic<double> mSampleRate{0};
  std::atomic<int> mBlockSize{0};
  std::atomic<double> mInputLatency{0};
  int mInputs = 0, mOutputs = 0;
  HostTime mTime;
  bool mHasTime = false, mHostWaits = false;
  SpscRing<IMidiMsg, 2048> mMidiFromUI;
  std::shared_ptr<UiQueue> mQueue = std::make_shared<UiQueue>();
  std::unique_ptr<EditorLink> mEditor;
  bool mEditorOpen = false;  // from before the first layout until after OnUIClose
  MakeGraphics mMakeGraphics;
  Layout mLayout;
  int mTickTimer = 0;
};

}  // namespace iplug
