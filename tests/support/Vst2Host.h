/*
 * Hosts a VST2 module behind the interface of ModuleHost. Ask carries calls to the plug-in and
 * Answer takes the calls it makes; Answer is static because the plug-in knows it as a plain
 * function pointer.
 */
#pragma once

#include "framework/modules/Vst2Interface.h"
#include "support/ModuleFile.h"
#include "support/ModuleHost.h"

class Vst2Host : public ModuleHost {
 public:
  Vst2Host(double sampleRate, const std::string& module);
  ~Vst2Host() override;

  int ParameterCount() override { return mEffect->parameters; }
  Parameter Describe(int param) override;
  void Set(int param, double normalised) override;
  bool SetByText(int param, const std::string& text) override;
  std::vector<uint8_t> Save() override;
  bool Restore(const std::vector<uint8_t>& state) override;
  Size EditorSize() override;
  bool OpenEditor(uint32_t window) override;
  void CloseEditor() override;
  void Idle() override;
  // What a plug-in hears when it asks for the host's name.
  std::string name;
  int CanDo(const char* ability);  // 1 yes, -1 no, 0 it doesn't say

 private:
  static int64_t Answer(iplug::vst2::Effect* effect, int32_t request, int32_t index, int64_t value,
                        void* pointer, float number);
  int64_t Ask(iplug::vst2::Question question, int index = 0, int64_t value = 0,
              void* pointer = nullptr, float number = 0);
  void Play(Block& block) override;

  // Must stay above mEffect, whose initialiser looks up the entry function in it.
  const ModuleFile mModule;
  iplug::vst2::Effect* const mEffect;
  iplug::vst2::Time mTime{};
};
