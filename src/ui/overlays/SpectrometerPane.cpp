/*
 * The settings card of the spectrometer: a scrolling column of option buttons and sliders that
 * write straight into the shared settings. One table describes the rows, and placing, hit testing,
 * hints and drawing all walk through it, so they agree on what is where. Place has to run first,
 * since the other rectangles are derived from the card. A pointer action goes through Press, Drag
 * and Release; their results tell the owner when to save or redraw, as the pane itself does
 * neither.
 */
#include "ui/overlays/SpectrometerPane.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "framework/os/Text.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// kContent is the height that scrolls: kTop, five option rows of 58 and three sliders of 46 make
// 438, and 2 are left below. It has to change with the rows. At its full height of 492 the card
// has a view of 444, which holds everything.
constexpr float kTitle = 44, kTop = 10, kContent = 440;
constexpr float kOptions = 58, kSlider = 46;  // heights of the rows

struct Option {
  // The name is on the button, and the value is what goes into the setting.
  const char* name;
  int value;
  const char* hint;
};

struct Colours {
  IColor fill, outline;
};

// A row of buttons for a whole number, or a slider for one with a fraction.
struct Row {
  const char* label;
  const char* hint;
  Colours chosen;  // of a slider only the outline
  // Exactly one of number and fraction is set, and it decides what kind of row this is. The
  // table's rows point to members, not to values, so it can be constant and serve any settings
  // object.
  int SpectrometerSettings::*number = nullptr;
  std::span<const Option> options = {};
  float SpectrometerSettings::*fraction = nullptr;
  // The ends of a slider's range; the default suits the opacity.
  float least = 0, most = 1;

  // Rows follow each other without a gap, so these heights alone give their places.
  float Height() const { return number ? kOptions : kSlider; }
};

constexpr Option kWindows[] = {
    {"B/H", 0,
     "Blackman-Harris Window: Suppresses spectral leakage to help reveal quiet frequencies near "
     "loud ones."},
    {"Hann", 1,
     "Hann Window: A general-purpose balance between frequency detail and spectral leakage."},
    {"Hamming", 2, "Hamming Window: Tapers the analysis frame to reduce leakage from its edges."},
    {"Flat-Top", 3,
     "Flat-Top Window: Prioritizes amplitude accuracy over separating closely spaced "
     "frequencies."},
    {"Gaussian", 4, "Gaussian Window: Uses a smooth bell-shaped analysis window."},
    {"Rect", 5,
     "Rectangular Window: Uses no taper; offers narrow peaks but more spectral leakage."}};

// The overlay's status bar compares with 15, 30 and 120 and calls everything else Normal, so a new
// speed needs a name there too.
constexpr Option kSpeeds[] = {
    {"Slow", 15, "Slow: Analyze 15 frames per second for a slower waterfall."},
    {"Med", 30, "Medium: Analyze 30 frames per second."},
    {"Normal", 60, "Normal: Analyze 60 frames per second."},
    {"Fast", 120,
     "Fast: Analyze 120 frames per second for finer timing detail and greater processing load."}};

constexpr Option kSizes[] = {
    {"512", 512, "512-point FFT: Fast response with coarse frequency detail."},
    {"1024", 1024, "1024-point FFT: Short analysis frames with moderate frequency detail."},
    {"2048", 2048, "2048-point FFT: A balance between frequency detail and response time."},
    {"4096", 4096, "4096-point FFT: More frequency detail from a longer audio frame."},
    {"8192", 8192,
     "8192-point FFT: The finest available frequency detail, with a longer analysis frame."}};

constexpr Option kResolutions[] = {
    {"512 (Fast)", 512,
     "512 Display Resolution: A smaller waterfall texture with lower graphics memory use."},
    {"1024 (HD)", 1024, "1024 Display Resolution: A medium-resolution waterfall texture."},
    {"2048 (Ultra)", 2048,
     "2048 Display Resolution: A more detailed waterfall texture with higher graphics memory "
     "use."}};

constexpr Option kPalettes[] = {
    {"Zarvine", 0, "Zarvine Palette: Use the synth's signature colors for spectral intensity."},
    {"Nephrite", 1, "Nephrite Palette: Use green shades for spectral intensity."},
    {"Cyan", 2, "VCF Cyan Palette: Use cyan shades for spectral intensity."},
    {"Amethyst", 3, "Amethyst Palette: Use purple shades for spectral intensity."},
    {"Solar", 4, "Solar Gold Palette: Use gold shades for spectral intensity."},
    {"Mono", 5, "Monochrome Palette: Use grayscale for spectral intensity."}};
// Taken by the position of the option in kPalettes, not by its value, so both tables need the same
// order and length.
const IColor kSwatches[] = {IColor::Opaque(233, 69, 96), IColor::Opaque(0, 255, 136),
                            IColor::Opaque(0, 170, 255), IColor::Opaque(180, 50, 255),
                            IColor::Opaque(255, 102, 0), IColor::Opaque(220, 230, 245)};

const IColor kLine = IColor::Opaque(60, 70, 95), kHollow = IColor::Opaque(26, 26, 46);
const IColor kQuietText = IColor::Opaque(180, 195, 215);

// The order here is the order on the card, and the index is the row number that the other methods
// pass around. Labels of sliders end in a space because LabelOf appends the value. The palette has
// no outline of its own, since each option is outlined in its swatch.
const Row kRows[] = {
    {"ALGORITHM:",
     "Window Algorithm: Choose how the audio frame is weighted before frequency analysis.",
     {IColor::Opaque(83, 52, 131), IColor::Opaque(180, 50, 255)},
     &SpectrometerSettings::window,
     kWindows},
    {"SCROLL SPEED:",
     "Scroll Speed: Set how quickly new frequency slices enter the waterfall.",
     {IColor::Opaque(0, 120, 90), IColor::Opaque(0, 255, 136)},
     &SpectrometerSettings::fps,
     kSpeeds},
    {"FFT RESOLUTION:",
     "FFT Size: Larger analysis frames separate nearby frequencies more clearly but cover more "
     "time.",
     {IColor::Opaque(0, 100, 160), IColor::Opaque(0, 170, 255)},
     &SpectrometerSettings::fftSize,
     kSizes},
    {"DISPLAY RESOLUTION:",
     "Display Resolution: Set waterfall texture detail independently of FFT analysis size.",
     {IColor::Opaque(60, 40, 95), IColor::Opaque(230, 140, 255)},
     &SpectrometerSettings::resolution,
     kResolutions},
    {.label = "LOG FREQ CURVE: ",
     .hint = "Log Frequency Curve: Change the vertical frequency spacing. Lower values expand "
             "treble; higher values expand bass.",
     .chosen = {{}, IColor::Opaque(0, 170, 255)},
     .fraction = &SpectrometerSettings::logCurve,
     .least = 0.2f,
     .most = 3},
    {.label = "NOISE FLOOR / SENSITIVITY: ",
     .hint = "Noise Floor / Sensitivity: Set the quietest visible signal level. Lower thresholds "
             "reveal quieter details.",
     .chosen = {{}, IColor::Opaque(233, 69, 96)},
     .fraction = &SpectrometerSettings::gating,
     .least = -120,
     .most = -20},
    {.label = "BACKGROUND OPACITY: ",
     .hint = "Background Opacity: Adjust the analyzer background transparency. Below 95%, normal "
             "input can pass through to the instrument underneath.",
     .chosen = {{}, IColor::Opaque(0, 255, 200)},
     .fraction = &SpectrometerSettings::opacity},
    {"UI PALETTE (Zarvine Design System):",
     "Palette: Choose the colors used to display spectral intensity.",
     {IColor::Opaque(45, 55, 80), {}},
     &SpectrometerSettings::palette,
     kPalettes}};

std::string LabelOf(const Row& row, const SpectrometerSettings& s) {
  if (row.fraction == &SpectrometerSettings::logCurve) {
    const char* effect = s.logCurve < 0.8f   ? "Treble Expand"
                         : s.logCurve > 1.3f ? "Bass Expand"
                                             : "Musical Log";
    return row.label + FormatFixed(s.logCurve, 2) + " (" + effect + ")";
  }
  if (row.fraction == &SpectrometerSettings::gating) {
    return row.label + FormatFixed(s.gating, 0) + " dB";
  }
  // Whatever slider is neither curve nor gate is taken for the opacity, so a further one needs its
  // own branch above.
  if (row.fraction) return row.label + std::to_string(std::lround(100 * s.opacity)) + "%";
  return row.label;
}

// For slider rows alone, as it reads through fraction. A gate of -70 in the range -120 to -20
// gives 50 / 100 = 0.5. The result stays within 0 to 1 as long as the setting is within the row's
// range.
float KnobOf(const Row& row, const SpectrometerSettings& s) {  // 0 to 1
  return (s.*row.fraction - row.least) / (row.most - row.least);
}

}  // namespace

// ---- Places

void SpectrometerPane::Place(const IRECT& body) {
  // Leaves 5 at each side and 4 above and below, up to 680 by 492: a body of 600 by 400 gives a
  // card of 590 by 392. The lower limit keeps the size positive in a tiny window.
  const float width = std::clamp(body.Width() - 10, 1.0f, 680.0f);
  const float height = std::clamp(body.Height() - 8, 1.0f, 492.0f);
  mCard = IRECT{body.CentreX(), body.CentreY(), body.CentreX(), body.CentreY()}.Grow(width / 2,
                                                                                     height / 2);
  // After mCard, because View is computed from it. The bar is a strip 6 wide inside the card's
  // right edge.
  mScroll.Place(View(), {mCard.R - 10, mCard.T + 48, mCard.R - 4, mCard.B - 8}, kContent);
}

IRECT SpectrometerPane::DoneRect() const {
  return {mCard.R - 85, mCard.T + 7, mCard.R - 12, mCard.T + 35};
}

// The part of the card in which the rows scroll, below the title. Rows can lie partly or wholly
// outside it, so drawing clips to it and pointer tests ask for it.
IRECT SpectrometerPane::View() const { return {mCard.L, mCard.T + kTitle, mCard.R, mCard.B - 4}; }

IRECT SpectrometerPane::RowRect(int row) const {
  // Scrolling moves the rows up. Unscrolled, row 2 begins 10 + 58 + 58 = 126 below the top of the
  // view.
  float top = View().T + kTop - mScroll.Offset();
  for (int i = 0; i < row; ++i) top += kRows[i].Height();
  // Makes room for the scroll bar when there is one.
  const float right = mCard.R - (mScroll.CanScroll() ? 24 : 16);
  return {mCard.L + 16, top, right, top + kRows[row].Height()};
}

IRECT SpectrometerPane::OptionRect(int row, int option) const {
  const IRECT r = RowRect(row);
  // For option rows alone, since a slider has no options to divide by. In a row 600 wide, six
  // options get 100 each: a button of 96 and a gap of 4.
  const float width = r.Width() / float(kRows[row].options.size());
  const float left = r.L + float(option) * width;
  return {left, r.T + 22, left + width - 4, r.T + 52};
}

IRECT SpectrometerPane::TrackRect(int row) const {
  const IRECT r = RowRect(row);
  // Below the label, which takes the top 20 of the row.
  return {r.L, r.T + 22, r.R, r.T + 36};
}

// ---- Pointer

bool SpectrometerPane::IsOnDone(float x, float y) const {
  // The larger target still ends above the view, so it takes nothing away from the options.
  return DoneRect().Grow(6).Contains(x, y);
}

// True means that an option was written and is worth saving. Taking hold of a slider or the scroll
// bar returns false, because nothing has changed yet.
bool SpectrometerPane::Press(float x, float y) {
  // Drops what an earlier press may have left held, so that slider and scroll bar are not held
  // together.
  Release();
  if (!mCard.Contains(x, y)) return false;
  // The test for the view keeps rows that have scrolled under the title from being hit.
  for (int row = 0; View().Contains(x, y) && row < int(std::size(kRows)); ++row) {
    if (kRows[row].fraction) {
      const IRECT r = RowRect(row);
      // 8 wider at both sides, as the knob sticks out by half its width at the ends of the track.
      if (!IRECT{r.L - 8, r.T + 12, r.R + 8, r.B}.Contains(x, y)) continue;
      mHeld = row;
      // The drag starts from the present value, so the knob doesn't jump to where it was pressed.
      mWay = KnobOf(kRows[row], mSettings);
      return false;
    }
    for (int i = 0; i < int(kRows[row].options.size()); ++i) {
      // Grown by 2 on each side, neighbours meet in the middle of the gap of 4.
      if (!OptionRect(row, i).Grow(2).Contains(x, y)) continue;
      mSettings.*kRows[row].number = kRows[row].options[size_t(i)].value;
      return true;
    }
  }
  // Nothing in the rows was hit, so it is up to the scroll bar whether the press is its own.
  mScrolls = mScroll.Press(x, y);
  return false;
}

// Far slower than the knob, for a fine ear: the whole way takes several widths of the track.
bool SpectrometerPane::Drag(float y, float dX, bool fine) {
  // The scroll bar follows the pointer's place, a slider its movement.
  if (mScrolls) return mScroll.Drag(y);
  if (mHeld < 0) return false;
  const Row& row = kRows[mHeld];
  // When fine mode starts or ends, the way continues from the actual setting, and what was dragged
  // beyond an end is forgotten.
  if (std::exchange(mFine, fine) != fine) mWay = KnobOf(row, mSettings);
  // On a track of 600 the whole range takes 2100 of movement, so 210 changes the gate by 10 dB;
  // fine, it is a third of that. The minimum of 380 applies to tracks narrower than about 109.
  const float whole = std::max(3.5f * TrackRect(mHeld).Width(), 380.0f);
  // Not limited itself, only where it is written to the setting: whoever drags past an end has to
  // come back as far before the knob moves again.
  mWay += dX / (fine ? 3 * whole : whole);
  mSettings.*row.fraction = row.least + (row.most - row.least) * std::clamp(mWay, 0.0f, 1.0f);
  return true;
}

// True when a slider or the scroll bar was held. With nothing held it changes nothing and returns
// false, so it can be called at any time.
bool SpectrometerPane::Release() {
  mScroll.Release();
  const bool held = std::exchange(mHeld, -1) >= 0;
  // The exchange stands before the || so that mScrolls is cleared even when a slider was held.
  return std::exchange(mScrolls, false) || held;
}

// 25 a notch; a positive notch moves towards the top.
void SpectrometerPane::Wheel(float notches) { mScroll.ScrollBy(-25 * notches); }

const char* SpectrometerPane::HintAt(float x, float y) const {
  if (IsOnDone(x, y)) {
    return "Done: Close spectral configuration and return to the waterfall display.";
  }
  // Null leaves the choice of text to the caller.
  if (!mCard.Contains(x, y)) return nullptr;
  // Before the rows, and somewhat wider than the bar that is drawn.
  if (mScroll.CanScroll() && x >= mCard.R - 16 && y >= View().T) {
    return "Configuration Scrollbar: Drag to reach all spectrometer settings.";
  }
  for (int i = 0; View().Contains(x, y) && i < int(std::size(kRows)); ++i) {
    const Row& row = kRows[i];
    const IRECT r = RowRect(i);
    if (y < r.T || y >= r.B) continue;
    // Sliders, and the label of an option row, give the hint of the row. The band from 20 to 54 is
    // that of the buttons with the 2 by which Press enlarges them.
    if (!row.number || y < r.T + 20 || y >= r.T + 54 || x < r.L || x >= r.R) return row.hint;
    // The share of the width gives the option: 250 of 600 with six options is 2.5, so the third.
    // The gap counts with the button to its left, and x being below r.R keeps the index within the
    // options.
    return row.options[size_t((x - r.L) / r.Width() * float(row.options.size()))].hint;
  }
  return "Spectral Configuration: Adjust how the analyzer displays sound; these settings do not "
         "change the audio.";
}

// ---- Drawing

void SpectrometerPane::Draw(IGraphics& g) const {
  constexpr float kCorner = 8;
  g.FillRoundRect({252, 20, 28, 48}, mCard, kCorner);
  g.DrawRoundRect(IColor::Opaque(83, 52, 131), mCard, kCorner, 2);
  g.DrawText(Bold(20, kWhite, Align::Left), "SPECTRAL CONFIGURATION",
             {mCard.L + 16, mCard.T + 6, mCard.R - 95, mCard.T + 38});
  g.FillRoundRect(IColor::Opaque(233, 69, 96), DoneRect(), 4);
  g.DrawRoundRect(IColor::Opaque(255, 140, 160), DoneRect(), 4);
  g.DrawText(Bold(16, kWhite), "DONE", DoneRect());
  g.DrawLine(kLine, mCard.L, View().T, mCard.R, View().T);

  // Half-scrolled rows must not run into the title. The clip is lifted again before the scroll bar
  // is drawn.
  g.PathClipRegion(View());
  for (int row = 0; row < int(std::size(kRows)); ++row) {
    const IRECT r = RowRect(row);
    g.DrawText(Bold(16, IColor::Opaque(200, 215, 240), Align::Left), LabelOf(kRows[row], mSettings),
               {r.L, r.T, r.R, r.T + 20});
    kRows[row].number ? DrawOptions(g, row) : DrawSlider(g, row);
  }
  g.PathClipRegion();
  mScroll.DrawBar(g, false);
}

void SpectrometerPane::DrawOptions(IGraphics& g, int index) const {
  const Row& row = kRows[index];
  const bool isPalette = row.number == &SpectrometerSettings::palette;
  for (int i = 0; i < int(row.options.size()); ++i) {
    const Option& option = row.options[size_t(i)];
    // Compared by value, so a setting that is none of the options leaves every button unlit.
    const bool chosen = mSettings.*row.number == option.value;
    const IRECT r = OptionRect(index, i);
    const IColor& outline = isPalette ? kSwatches[i] : row.chosen.outline;
    g.FillRoundRect(chosen ? row.chosen.fill : kHollow, r, 4);
    g.DrawRoundRect(chosen ? outline : kLine, r, 4, chosen ? 2 : 1);
    const IColor& text = chosen ? kWhite : kQuietText;
    if (isPalette) {
      // The dot ends 14.5 from the button's left edge, and the name begins at 18.
      g.FillCircle(kSwatches[i], r.L + 10, r.CentreY(), 4.5f);
      g.DrawText(Bold(14, text, Align::Left), option.name, {r.L + 18, r.T, r.R - 2, r.B});
    } else {
      g.DrawText(Bold(15, text), option.name, r);
    }
  }
}

void SpectrometerPane::DrawSlider(IGraphics& g, int index) const {
  const IColor& colour = kRows[index].chosen.outline;
  const IRECT track = TrackRect(index);
  // The centre of the knob, and the end of the coloured part. The knob is 16 wide, so at both ends
  // of the range it stands 8 beyond the track.
  const float x = track.L + track.Width() * KnobOf(kRows[index], mSettings);
  g.FillRoundRect(kHollow, track, 4);
  g.FillRoundRect(colour, {track.L, track.T, x, track.B}, 4);
  const IRECT knob{x - 8, track.T - 4, x + 8, track.B + 4};
  g.FillRoundRect(kWhite, knob, 3);
  g.DrawRoundRect(colour, knob, 3, 1.5f);
}

}  // namespace zarvine
