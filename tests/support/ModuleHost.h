#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "framework/core/HostLink.h"
#include "framework/core/IMidiMsg.h"
#include "support/Sound.h"

// A host that knows nothing of the plug-in: it loads a built module as other programs do, plays it
// through the exported functions alone and writes down what the plug-in tells it. Frames `at` count
// from now, the start of the next Render. One object is one instance.
class ModuleHost {
 public:
  enum class Format { Vst2, Vst3 };
  // Loads the module of the build that the tests belong to. Throws when the module lacks something.
  static std::unique_ptr<ModuleHost> Make(Format format, double sampleRate = 48000,
                                          const std::string& module = "Zarvine");
  virtual ~ModuleHost() = default;

  void Note(int key, int velocity, int64_t at = 0, int64_t length = 0);  // length 0: it stays held
  void Midi(iplug::IMidiMsg message, int64_t at = 0);
  void Automate(int param, double normalised, int64_t at = 0);  // VST2: from the next block
  const iplug::HostTime* time = nullptr;                        // null: the host tells none

  void Input(Sound sound) { mInput = std::move(sound); }  // from the next frame, then silence

  // In blocks of these sizes, again and again.
  Sound Render(int frames, const std::vector<int>& blocks = {256});

  struct Parameter {
    std::string name, text;
    double value = 0;
    bool isHidden = false;
  };
  virtual int ParameterCount() = 0;
  virtual Parameter Describe(int param) = 0;
  virtual void Set(int param, double normalised) = 0;  // as the host's own knobs do
  virtual bool SetByText(int param, const std::string& text) = 0;

  virtual std::vector<uint8_t> Save() = 0;
  virtual bool Restore(const std::vector<uint8_t>& state) = 0;

  // ---- The editor, in a window of the host ----
  struct Size {
    int width = 0, height = 0;
    bool operator==(const Size&) const = default;
  };
  virtual Size EditorSize() = 0;  // also before it opens
  virtual bool OpenEditor(uint32_t window) = 0;
  virtual void CloseEditor() = 0;
  virtual void Idle() = 0;  // the plug-in's work on the UI thread

  // What the user does to parameters: those held, then their moves.
  std::vector<int> begun, ended;
  std::map<int, double> moved;
  int changes = 0;                         // without a gesture, that have to be saved
  Size wanted;                             // by the editor, from a host that agrees
  std::function<void()> whenTold = [] {};  // what else the host does then: it may delete this

 protected:
  void Told() {
    const auto then = whenTold;
    then();
  }
  struct Move {
    int frame, param;
    double value;
  };
  struct Block {
    int frames;
    std::vector<iplug::IMidiMsg> midi;
    std::vector<Move> moves;
    std::vector<float*> inputs, outputs;
  };
  explicit ModuleHost(double sampleRate) : mSampleRate(sampleRate) {}
  virtual void Play(Block& block) = 0;

  int mInputs = 0, mOutputs = 0;  // channels
  const double mSampleRate;

 private:
  int64_t mPosition = 0;
  Sound mInput;
  std::multimap<int64_t, iplug::IMidiMsg> mMidi;
  std::multimap<int64_t, Move> mMoves;
};
