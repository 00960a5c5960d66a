#pragma once

#include <memory>
#include <optional>

#include "media/OscillatorMedia.h"
#include "media/ReaderThread.h"
#include "ui/kit/HintSource.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/SampleMenu.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// Lies over a display and opens the menu of its waves; that of an oscillator offers samples too.
// The entry under the pointer sounds at once. A menu that is closed without a choice leaves all as
// it was, and a choice is one step of undo.
class WaveformMenu : public BlockWidget<IControl>,
                     public HintSource,
                     public IdleListener,
                     public PreviewingMenu {
 public:
  WaveformMenu(const IRECT& r, int param);

  bool WantsPopupHoverPreview() const override { return true; }
  void OnAttached() override;
  void OnIdleTick() override;
  void OnStateLoaded() override { Remember(); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuHover(IPopupMenu* menu) override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void Draw(IGraphics& g) override;
  std::string HintTextAt(float x, float y) const override;

 private:
  // What the oscillator played when the menu opened.
  struct Original {
    double wave = 0;  // plain
    std::shared_ptr<const SampleBuffer> sample;
    std::shared_ptr<const OscillatorMedia> media;
  };
  using Reader = ReaderThread<LoadedSample>;
  // A sample that is kept as soon as it is read, unless something else is chosen meanwhile.
  struct Choice {
    std::string path;
    Original original;
    std::unique_ptr<Reader> reader;
  };

  bool OffersSamples() const;
  int Oscillator() const;
  void Remember();  // what a dismissed menu brings back
  void BuildMenu();
  void SetWave(double plain);
  void Ask(int file);  // it is heard as soon as it is read
  void RestoreSample();
  void Choose(int file);
  void TakeChoice();
  void Keep(const Original& original, LoadedSample loaded);
  void Import();
  void DrawLoading(IGraphics& g) const;
  void AskToDelete(const std::string& path);
  void AskToDeleteAll(const std::string& folder);
  void Delete(const std::vector<std::string>& paths);

  IPopupMenu mMenu;
  SampleMenu mSamples;
  std::optional<Original> mOriginal;  // while the menu is open
  std::unique_ptr<Reader> mReader;    // while it may be needed
  int mAsked = -1, mHeard = -1;       // the file that was hovered last, and the one that sounds
  std::optional<Choice> mChoice;      // until it is read; the menu can be opened meanwhile
};

}  // namespace zarvine
