/*
 * Shows a dialog in which each row edits one part of a private copy of the settings, mWanted. A
 * row has a method that builds its choices afresh from mWanted and the device list; each choice
 * holds a function that writes itself into mWanted. Field calls that method both to draw the
 * chosen text and to fill its menu, so a redraw is enough to show a change. Show must fill
 * mWanted, the MIDI names and the devices before the fields exist. Nothing reaches the running
 * sound until Apply hands mWanted to the program, and closing without it drops the choices.
 */
#include "framework/shell/PreferencesWindow.h"

#include <algorithm>
#include <cstdio>

#include "framework/graphics/IGraphics.h"
#include "framework/graphics/StockControls.h"
#include "framework/graphics/VectorControls.h"
#include "framework/shell/IPlugAPP.h"

namespace iplug {

using namespace igraphics;

namespace {

// Layout units at a scale of 1.
constexpr int kWidth = 470, kHeight = 318;
// The six rows end at 20 + 5 * 36 + 28 = 228, and the buttons begin at 318 - 20 - 30 = 268. A
// seventh row would end at 264 and just fit; more need a larger kHeight.
constexpr float kMargin = 20, kRowPitch = 36, kFieldHeight = 28, kLabelWidth = 110;
constexpr float kButtonWidth = 96, kButtonHeight = 30;

const IColor kBackground = IColor::Opaque(34, 37, 45);
const IColor kFieldColour = IColor::Opaque(22, 24, 31);
const IColor kFieldFrame = IColor::Opaque(70, 76, 92);
const IColor kHoveredFrame = IColor::Opaque(0, 158, 220);
const IColor kTextColour = IColor::Opaque(225, 229, 237);
const IColor kLabelColour = IColor::Opaque(165, 171, 185);

// Stands for an empty driver name and for a rate or buffer size of 0.
const char kAutomatic[] = "Automatic";
const char kSystemDefault[] = "System default";

IText Text(const IColor& colour) { return {.size = 15, .colour = colour, .align = Align::Left}; }

IVStyle ButtonStyle(const IColor& colour) {
  IVStyle style;
  style.foreground = colour;
  style.pressed = IColor::Opaque(120, 200, 235);
  style.drawShadows = false;
  style.roundness = 0.3f;
  style.labelText = {.size = 15, .colour = IColor::Opaque(255, 255, 255), .font = "Roboto-Medium"};
  return style;
}

}  // namespace

// From top to bottom in the window. Fields keep references to these rows, which works because the
// array is static.
const PreferencesWindow::Row PreferencesWindow::kRows[] = {
    {"Driver", &PreferencesWindow::Drivers},     {"Output", &PreferencesWindow::Outputs},
    {"Input", &PreferencesWindow::Inputs},       {"Sample rate", &PreferencesWindow::SampleRates},
    {"Buffer", &PreferencesWindow::BufferSizes}, {"MIDI inputs", &PreferencesWindow::MidiInputs}};

// A label and what is chosen; a press opens the menu of all choices.
class PreferencesWindow::Field : public IControl {
 public:
  Field(const IRECT& r, PreferencesWindow& window, const Row& row)
      : IControl(r), mWindow(window), mRow(row) {
    // Leaves the label out of the target area, which is also the box that Draw paints and the
    // place where the menu opens.
    mTargetRECT.L += kLabelWidth;
    mDblAsSingleClick = true;
  }

  void Draw(IGraphics& g) override {
    g.DrawText(Text(kLabelColour), mRow.label, mRECT);
    const IRECT& box = mTargetRECT;
    g.FillRoundRect(kFieldColour, box, 4);
    g.DrawRoundRect(mMouseIsOver ? kHoveredFrame : kFieldFrame, box.Grow(-0.5f), 4);
    std::string chosen;
    for (const Choice& choice : (mWindow.*mRow.choices)()) {
      // Several can be on for MIDI inputs: "A" and "B" become "A, B". With none on, "None" is
      // drawn.
      if (choice.isOn) chosen += (chosen.empty() ? "" : ", ") + choice.text;
    }
    // Long names are cut off before the arrow, which spans box.R - 18 to box.R - 10. The clip has
    // to be lifted again before the arrow is drawn.
    g.PathClipRegion({box.L, box.T, box.R - 24, box.B});
    g.DrawText(Text(kTextColour), chosen.empty() ? "None" : chosen, box.Grow(-10, 0));
    g.PathClipRegion();
    const float x = box.R - 14, y = box.CentreY();
    g.FillTriangle(kLabelColour, x - 4, y - 2.5f, x + 4, y - 2.5f, x, y + 3);
  }

  void OnMouseDown(float, float, const IMouseMod&) override {
    // Kept until the selection arrives, so that the menu's index still fits the list it was made
    // from, whatever a new call would return by then.
    mChoices = (mWindow.*mRow.choices)();
    mMenu.Clear();
    for (const Choice& choice : mChoices) {
      mMenu.AddItem(choice.text, -1, IPopupMenu::CheckedIf(choice.isOn));
    }
    GetUI()->CreatePopupMenu(this, mMenu, mTargetRECT);
  }

  void OnPopupMenuSelection(IPopupMenu* menu) override {
    // No menu or a negative index means that nothing was chosen.
    if (!menu || menu->ChosenIndex() < 0) return;
    mChoices[size_t(menu->ChosenIndex())].take();
    // One choice can change other rows: a new driver brings other devices, and these bring other
    // rates and buffer sizes.
    GetUI()->SetAllControlsDirty();
  }

 private:
  PreferencesWindow& mWindow;
  const Row& mRow;
  IPopupMenu mMenu;
  Choices mChoices;
};

PreferencesWindow::PreferencesWindow(IPlugAPP& app, MakePresenter makeMenu)
    : mApp(app), mMakeMenu(std::move(makeMenu)) {}

PreferencesWindow::~PreferencesWindow() = default;

void PreferencesWindow::Show(void* owner) {
  if (mGraphics) return mGraphics->GetWindow()->Raise();
  auto graphics = std::make_shared<IGraphics>(nullptr, kWidth, kHeight);
  // When this fails, mGraphics is still null, so IsOpen stays false and the next Show tries again.
  if (!graphics->OpenWindow("Preferences", [this] { Close(); })) return;
  graphics->SetPopupPresenter(mMakeMenu().release());

  mWanted = mApp.Sound().Settings();
  mMidiInputs = mApp.Midi().Names();
  // Also for an unchanged driver: it loads mDevices and drops chosen devices that are no longer
  // there.
  UseDriver(mWanted.driver);

  graphics->AttachControl(new IPanelControl(graphics->Bounds(), kBackground));
  float top = kMargin;
  for (const Row& row : kRows) {
    graphics->AttachControl(
        new Field({kMargin, top, kWidth - kMargin, top + kFieldHeight}, *this, row));
    top += kRowPitch;
  }
  const float bottom = kHeight - kMargin;
  graphics->AttachControl(new ILambdaControl(
      {kMargin, bottom - kButtonHeight, kWidth - kMargin - 2 * kButtonWidth, bottom},
      [this](IGraphics& g, const IRECT& r) { g.DrawText(Text(kLabelColour), Status(), r); }));
  // `fromRight` counts places from the right edge: 0 spans 354 to 450, 1 spans 248 to 344.
  const auto button = [&](int fromRight, const char* label, const IColor& colour, auto action) {
    const float right = kWidth - kMargin - float(fromRight) * (kButtonWidth + 10);
    graphics->AttachControl(new IVButtonControl(
        {right - kButtonWidth, bottom - kButtonHeight, right, bottom},
        [action](IControl*) { action(); }, label, ButtonStyle(colour)));
  };
  button(1, "Apply", IColor::Opaque(0, 135, 190), [this] { Apply(); });
  button(0, "Close", IColor::Opaque(70, 76, 92), [this] { Close(); });
  graphics->SetKeyHandlerFunc([this](const IKeyPress& key, bool up) {
    if (up || key.code != IKeyPress::kEscape) return false;
    Close();
    return true;
  });
  mGraphics = std::move(graphics);
  const PixelRect size{0, 0, mGraphics->WindowSize().width, mGraphics->WindowSize().height};
  // The same size as both limits keeps the user from resizing the window.
  mGraphics->GetWindow()->SetSizeLimits(size, size);
  mGraphics->GetWindow()->SetOwner(owner);
  mGraphics->GetWindow()->Show();
}

// Resetting mGraphics destroys the controls, perhaps the very one whose handler is running, so
// this waits for a posted call.
void PreferencesWindow::Close() {
  mApp.Plugin().Post([this, open = std::weak_ptr(mGraphics)] {
    // Expired when this window was closed meanwhile, even if another was opened since, or when the
    // object itself is gone. `this` may be touched only after that check.
    if (!open.expired()) mGraphics.reset();
  });
}

void PreferencesWindow::Apply() {
  if (!mApp.Apply(mWanted)) {
    mGraphics->ShowMessageBox("Please check the audio settings", "Error");
  }
  // The status line and the buffer times come from the running audio, which may have changed.
  // After a failure mWanted keeps the choices, so the user can alter one and try again.
  mGraphics->SetAllControlsDirty();
}

std::string PreferencesWindow::Status() const {
  const StandaloneAudio& audio = mApp.Sound().Audio();
  if (!audio.IsRunning()) return "No sound";
  return audio.Driver() + ", " + std::to_string(audio.SampleRate()) + " Hz, " +
         std::to_string(audio.BufferFrames()) + " frames";
}

// ---- What can be chosen ----

void PreferencesWindow::UseDriver(const std::string& driver) {
  mWanted.driver = driver;
  mDevices = mApp.Sound().Devices(driver);
  const auto isThere = [this](const std::string& name) {
    return std::any_of(mDevices.begin(), mDevices.end(),
                       [&](const AudioDevice& device) { return device.name == name; });
  };
  if (!isThere(mWanted.outputDevice)) mWanted.outputDevice.clear();
  // No value means the system default, "" no input, and other text a device. The default passes
  // this test too, but resetting it changes nothing.
  if (mWanted.inputDevice != "" && !isThere(mWanted.inputDevice.value_or(""))) {
    mWanted.inputDevice.reset();
  }
}

PreferencesWindow::Choices PreferencesWindow::Drivers() {
  Choices choices{{kAutomatic, mWanted.driver.empty(), [this] { UseDriver(""); }}};
  for (const std::string& driver : mApp.Sound().Drivers()) {
    choices.push_back({driver, mWanted.driver == driver, [=, this] { UseDriver(driver); }});
  }
  return choices;
}

PreferencesWindow::Choices PreferencesWindow::Outputs() {
  // The choices outlive this call, but their reference is to the member mWanted, not to a local.
  std::string& wanted = mWanted.outputDevice;
  Choices choices{{kSystemDefault, wanted.empty(), [&wanted] { wanted.clear(); }}};
  for (const AudioDevice& device : mDevices) {
    if (device.outputs < 1) continue;
    choices.push_back(
        {device.name, wanted == device.name, [&wanted, name = device.name] { wanted = name; }});
  }
  return choices;
}

PreferencesWindow::Choices PreferencesWindow::Inputs() {
  std::optional<std::string>& wanted = mWanted.inputDevice;
  Choices choices{{kSystemDefault, !wanted, [&wanted] { wanted.reset(); }},
                  {"None", wanted == "", [&wanted] { wanted = ""; }}};
  for (const AudioDevice& device : mDevices) {
    if (device.inputs < 1) continue;
    choices.push_back(
        {device.name, wanted == device.name, [&wanted, name = device.name] { wanted = name; }});
  }
  return choices;
}

// Null when no device matches. The pointer is into mDevices and holds until UseDriver replaces the
// list.
const AudioDevice* PreferencesWindow::WantedOutput() const {
  const auto found =
      std::find_if(mDevices.begin(), mDevices.end(), [this](const AudioDevice& device) {
        return mWanted.outputDevice.empty() ? device.isDefaultOutput
                                            : device.name == mWanted.outputDevice;
      });
  return found == mDevices.end() ? nullptr : &*found;
}

PreferencesWindow::Choices PreferencesWindow::SampleRates() {
  int& wanted = mWanted.sampleRate;
  Choices choices{{kAutomatic, wanted == 0, [&wanted] { wanted = 0; }}};
  std::vector<int> rates{44100, 48000, 88200, 96000};
  if (const AudioDevice* output = WantedOutput(); output && !output->rates.empty()) {
    rates = output->rates;
  }
  // A rate from the settings that isn't listed, say 192000, gets an entry, or the field would show
  // "None".
  if (wanted > 0 && std::find(rates.begin(), rates.end(), wanted) == rates.end()) {
    rates.push_back(wanted);
  }
  for (const int rate : rates) {
    choices.push_back(
        {std::to_string(rate) + " Hz", wanted == rate, [&wanted, rate] { wanted = rate; }});
  }
  return choices;
}

PreferencesWindow::Choices PreferencesWindow::BufferSizes() {
  int& wanted = mWanted.bufferSize;
  const StandaloneAudio& audio = mApp.Sound().Audio();
  // The rate that runs, not the one chosen above, so the times follow a new rate after Apply. 512
  // frames at 48000 Hz give 10.7 ms; 48000 also stands in while the rate is 0, to avoid dividing
  // by it.
  const int rate = audio.SampleRate();
  const auto textOf = [rate](int frames) {
    char text[64];
    std::snprintf(text, sizeof text, "%d frames (%.1f ms)", frames,
                  1000.0 * frames / (rate > 0 ? rate : 48000));
    return std::string(text);
  };
  const AudioDevice* output = WantedOutput();
  if (output && output->bufferFrames > 0) {  // the server decides, and may change it at any time
    const bool plays =
        audio.IsRunning() && (mWanted.driver.empty() || mWanted.driver == audio.Driver());
    // The running size counts only if it belongs to the wanted driver; otherwise the device's own
    // is shown. The single entry does nothing, so mWanted.bufferSize stays as it was.
    return {{textOf(plays ? audio.BufferFrames() : output->bufferFrames), true, [] {}}};
  }
  Choices choices{{kAutomatic, wanted == 0, [&wanted] { wanted = 0; }}};
  std::vector<int> sizes{64, 128, 256, 512, 1024, 2048};
  if (wanted > 0 && std::find(sizes.begin(), sizes.end(), wanted) == sizes.end()) {
    sizes.push_back(wanted);
  }
  for (const int frames : sizes) {
    choices.push_back({textOf(frames), wanted == frames, [&wanted, frames] { wanted = frames; }});
  }
  return choices;
}

PreferencesWindow::Choices PreferencesWindow::MidiInputs() {
  // No value means all inputs, an empty list none. Choosing "All" while it is on therefore leaves
  // an empty list.
  auto& wanted = mWanted.midiInputs;
  Choices choices{{"All", !wanted, [&wanted] {
                     if (wanted) {
                       wanted.reset();
                     } else {
                       wanted.emplace();
                     }
                   }}};
  // A wanted input that isn't plugged in has no entry here, yet its name stays in the list unless
  // "All" is chosen.
  for (const std::string& input : mMidiInputs) {
    const bool isOn = wanted && std::find(wanted->begin(), wanted->end(), input) != wanted->end();
    choices.push_back({input, isOn, [&wanted, input, isOn] {
                         // While "All" is on, no single input shows as on. Choosing "A" then gives
                         // a list of just "A"; choosing it again leaves the list empty, not back
                         // at "All".
                         if (!wanted) wanted.emplace();
                         if (isOn) {
                           std::erase(*wanted, input);
                         } else {
                           wanted->push_back(input);
                         }
                       }});
  }
  return choices;
}

}  // namespace iplug
