// What happens while the window opens, idles and closes.
#include <cmath>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"

namespace fxedition {

void ZarvineFX::InstallEditor() {
  SetEditorFactories(
      [this] {
        // The user may have chosen another size in the window of another instance.
        if (keepsWindowSettings) windowSettings = ReadSettingsFile(windowSettings);
        const WindowSettings& window = windowSettings;
        return std::make_unique<IGraphics>(this, int(std::lround(window.width)),
                                           int(std::lround(window.height + kTopBarHeight)), 0,
                                           window.scale);
      },
      [this](IGraphics& graphics) {
        if (!editor) {
          editor = std::make_unique<Editor>(*this, graphics);
          stateLoaded = false;  // it shows everything as it is
        }
        editor->Layout();
      });
}

void ZarvineFX::OnUIClose() {
  editor->KeepSizeAtEnd();
  editor.reset();
}

void ZarvineFX::OnIdle() {
  if (editor) editor->Idle();
}

void ZarvineFX::OnParamChangeUI(int param, int source) {
  if (editor) editor->OnParamChange(param, source);
}

bool ZarvineFX::OnKeyDown(const IKeyPress& key) {
  return (editor && editor->TakeKey(key)) || PluginBase::OnKeyDown(key);
}

bool ZarvineFX::HasKeyboardFocus() { return GetUI() && GetUI()->IsTextEntryOpen(); }

void Editor::Idle() {
  if (plugin.stateLoaded.exchange(false)) ShowLoadedState();
  mScreenFit.Tick(graphics, plugin.windowSettings);
  mEvenSize.Tick(graphics, plugin.windowSettings.scale);
  for (const auto& section : mSections) section->Idle();
}

void Editor::ShowLoadedState() {
  graphics.CancelPresses();  // a drag would go on from the values before
  plugin.SendCurrentParamValuesFromDelegate();
  for (const auto& section : mSections) section->OnStateLoaded();
  Layout();
}

void Editor::OnParamChange(int param, int source) {
  for (const auto& section : mSections) section->OnParamChange(param, source);
}

bool Editor::TakeKey(const IKeyPress& key) {
  if (graphics.GetMessageBox().IsOpen() || graphics.IsTextEntryOpen() || graphics.PopupOwner()) {
    return false;
  }
  for (size_t i = mSections.size(); i-- > 0;) {
    if (mSections[i]->TakeKey(key)) return true;
  }
  return false;
}

}  // namespace fxedition
