#pragma once

#include <vector>

#include "engine/OscillatorPart.h"
#include "framework/core/Relaxed.h"
#include "fxedition/ui/Section.h"
#include "ui/kit/ShownOnly.h"

namespace fxedition {

class BlockView;
class CustomWaveEditor;
class ModulatableKnob;
class PluginScrollControl;
class ZarvineFX;

// The eight blocks, which lie below the pedals' board.
class BlocksPanel : public Section {
 public:
  using Section::Section;

  void Build() override;
  void Layout() override;
  void Idle() override;
  void OnParamChange(int param, int source) override;
  void OnStateLoaded() override;
  void OnWheel(float x, float y, const IMouseMod& mod, float notches);

  // ---- What a block shows
  void ShowVocoder(int block, bool show);
  void ShowDrive(int block, bool show);
  void ShowLfo(int block, int lfo);

  // ---- Copies
  void CopyOrPaste(const OscillatorPart& part);  // a click on its button

  // ---- Drawn waves: `lfo` -1 is the oscillator's
  void DrawShape(int block, int lfo);
  void EndDrawing();
  bool IsDrawing() const;
  void RedrawBlock(int block);  // what it shows besides its controls' own values

  // ---- For BlockBuilder
  ZarvineFX& Effects() const;
  PluginScrollControl* strip = nullptr;
  std::vector<BlockView*> views;
  std::vector<ModulatableKnob*> knobs;

 private:
  void ShowPage(int block, int slot, iplug::Relaxed<int>& pages, iplug::Relaxed<int>& others,
                bool show);
  void SyncBlockViews();

  CustomWaveEditor* mWaveEditor = nullptr;
  ShownOnly<BlockView> mShownViews;
};

}  // namespace fxedition
