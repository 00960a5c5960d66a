/*
 * Computes the rectangles of the overlay from the window's bounds and the current work, without
 * changing either. The constructor sets the rows at the top and bottom edges, puts keys and wave
 * above the lower rows and gives the image what remains between. PlacePicture then fits the
 * picture into that frame and derives the range, zoom and crop, so it needs the frame and the
 * switches to be placed first. Zoom and crop come out clamped here, and the overlay copies them
 * back into its settings.
 */
#include "ui/overlays/ImageSampleLayout.h"

#include <algorithm>

#include "imagesample/SpectrumAxis.h"

namespace zarvine {

// One of the two minimums below gives way to the shape: a 200 x 100 area with aspect 1 yields 100
// x 100 about the same centre.
IRECT FitRectToAspect(const IRECT& r, float aspect) {
  // Written as !(aspect > 0) so that NaN is caught along with zero and negative shapes; the area
  // then comes back whole and nothing is divided by zero.
  if (r.IsEmpty() || !(aspect > 0)) return r;
  const float width = std::min(r.Width(), r.Height() * aspect);
  const float height = std::min(r.Height(), r.Width() / aspect);
  return {r.CentreX() - width / 2, r.CentreY() - height / 2, r.CentreX() + width / 2,
          r.CentreY() + height / 2};
}

namespace {

// Where the rows begin and end, from the top edge and from the bottom edge.
struct Rows {
  float head, headEnd, picture;
  float keysEnd, sliders, slidersEnd, status, statusEnd, buttons, buttonsEnd;
};
// From keysEnd on, the numbers count upwards from the bottom, so an end is smaller than its start:
// the sliders run from 150 to 94 and are 56 high.
constexpr Rows kRows{12, 44, 70, 160, 150, 94, 90, 58, 48, 12};
constexpr Rows kShortRows{6, 32, 54, 112, 108, 56, 55, 37, 36, 6};

}  // namespace

ImageSampleLayout::ImageSampleLayout(const IRECT& bounds, const ImageSampleWork& work) {
  const auto [left, top, right, bottom] = bounds;
  const float width = bounds.Width(), height = bounds.Height();
  compact = width < 430;
  const Rows& rows = height < kShort ? kShortRows : kRows;
  const float margin = compact ? 12 : 24, gap = compact ? 6 : 8;
  // The top row is laid from right to left, and the title gets the rest. With a width of 800 from
  // 0, duration starts at 708, resolution spans 608 to 700 and the title 24 to 600.
  duration = {right - margin - (compact ? 58 : 68), top + rows.head, right - margin,
              top + rows.headEnd};
  resolution = {duration.L - gap - (compact ? 80 : 92), top + rows.head, duration.L - gap,
                top + rows.headEnd};
  title = {left + margin, top + rows.head, resolution.L - gap, top + rows.headEnd};

  const float panelBottom = bottom - rows.keysEnd;
  const bool isPortrait = height > width;
  if (isPortrait) {  // the keys stand above the wave
    waveform = {left + 24, panelBottom - std::clamp(0.055f * height, 32.0f, 54.0f), right - 24,
                panelBottom};
    const float keysWidth = std::max(std::min(width - 48, 720.0f), 80.0f);
    keys = {bounds.CentreX() - keysWidth / 2,
            waveform.T - 25 - std::clamp(0.065f * height, 44.0f, 54.0f),
            bounds.CentreX() + keysWidth / 2, waveform.T - 25};
  } else {
    // The 64 are two margins of 24 and a gap of 16. At a width of 864 the keys get 464 of the
    // remaining 800 and the wave 336.
    const float keysWidth = 0.58f * std::max(width - 64, 2.0f);
    const float panelTop = panelBottom - std::clamp(0.08f * height, 40.0f, 54.0f);
    keys = {left + 24, panelTop, left + 24 + keysWidth, panelBottom};
    waveform = {left + 40 + keysWidth, panelTop, right - 24, panelBottom};
  }

  // The 30 above the keys hold the custom key switch, 20 high with 5 on either side. In a very low
  // window the image keeps a height of 40, even if it then reaches over the keys.
  const float imageBottom = std::max(keys.T - 30, top + rows.picture + 40);
  imageBase = {left + 58, top + rows.picture, right - 24, imageBottom};
  // The three switches share the frame's width: 82 go to the frame's margins, 10 to its inner
  // edges and 16 to two gaps, together 108.
  const float switchWidth = std::min(std::max(width - 108, 3.0f) / 3, 96.0f);
  const float switchBottom = imageBottom - 5,
              switchTop = std::max(switchBottom - 20, imageBase.T + 5);
  float switchRight = right - 29;
  for (const Switch which : {kFilled, kImprint, kNegative}) {
    switches[which] = {switchRight - switchWidth, switchTop, switchRight, switchBottom};
    switchRight -= switchWidth + 8;
  }
  switches[kFilled].L = std::max(switches[kFilled].L, left + 63);
  switches[kCustomKey] = {keys.R - switchWidth, keys.T - 25, keys.R, keys.T - 5};

  // Two margins of 24 and three gaps of 12 make 84. A width of 884 gives sliders of 200, the last
  // one ending at 860.
  const float slider = (width - 84) / kSliders;
  for (int i = 0; i < kSliders; ++i) {
    const float x = left + 24 + float(i) * (slider + 12);
    sliders[size_t(i)] = {x, bottom - rows.sliders, x + slider, bottom - rows.slidersEnd};
  }
  const float buttonGap = std::clamp(0.006f * width, 3.0f, 8.0f);
  // Seven buttons have six gaps between them: a width of 500 gives gaps of 3 and buttons of 62.
  const float button = (width - 48 - 6 * buttonGap) / kBottomButtons;
  for (int i = 0; i < kBottomButtons; ++i) {
    const float x = left + 24 + float(i) * (button + buttonGap);
    buttons[size_t(i)] = {x, bottom - rows.buttons, x + button, bottom - rows.buttonsEnd};
  }
  status = {left + 24, bottom - rows.status, right - 24, bottom - rows.statusEnd};
  PlacePicture(work);
}

void ImageSampleLayout::PlacePicture(const ImageSampleWork& work) {
  const ImageSampleSettings& settings = work.settings;
  const iplug::Picture& source = work.engine.Source();
  const bool hasImage = work.HasImage();
  // Without an image the aspect is 0, which makes FitRectToAspect return the whole frame.
  const float aspect = hasImage ? float(source.width) / float(source.height) : 0;
  image = FitRectToAspect(imageBase, aspect);
  rangeBar = {image.L - 30, image.T, image.L - 6, image.B};
  crops = hasImage && !settings.imprint;

  // Both branches give positions from 0 to 1, evenly spaced by note or by the logarithm of the
  // frequency. The notes are clamped since the highest one depends on the sample rate.
  if (settings.customKey) {
    const auto top = float(HighestPictureNote(settings.sampleRate) - kLowestPictureNote);
    low = std::clamp(float(settings.lowNote - kLowestPictureNote) / top, 0.0f, 1.0f);
    high = std::clamp(float(settings.highNote - kLowestPictureNote) / top, 0.0f, 1.0f);
  } else {
    low = FrequencyToLogPosition(settings.lowCutHz, settings.sampleRate);
    high = FrequencyToLogPosition(settings.highCutHz, settings.sampleRate);
  }
  zoom = ClampImageZoom(settings.imageZoom, low, high);
  // At leastCrop the picture's top edge meets the top of the range, at mostCrop its bottom edge
  // meets the bottom. With zoom 1 and a range of 0.25 to 0.75 they are -0.25 and 0.25.
  leastCrop = -0.5f - (0.5f - high) / zoom;
  mostCrop = 0.5f - (0.5f - low) / zoom;
  crop = ClampCropOffset(settings.cropOffset, low, high, zoom);
  if (crops) {
    // A larger crop moves the picture up. With zoom 2, crop 0.1 and an image 100 high, it begins
    // 70 above the image and ends 30 below it.
    const float pictureTop = image.T + (0.5f - 0.5f * zoom - crop * zoom) * image.Height();
    picture = {image.L, pictureTop, image.R, pictureTop + zoom * image.Height()};
  } else {
    picture = hasImage ? FitRectToAspect(Band(), aspect) : image;
  }

  const float zoomWidth = std::clamp(0.24f * image.Width(), 76.0f, 112.0f);
  zoomBox = {image.R - 6 - zoomWidth, image.T + 6, image.R - 6, image.T + 30};
  slideHandle = {};
  const IRECT band = Band();
  if (Slides() && band.Height() >= 24) {
    const float half = std::min(band.Height() - 4, 36.0f) / 2, y = band.CentreY();
    float right = image.R - 5;
    // Moves the handle's right edge to 5 left of a rectangle that shares some of its height;
    // others leave it where it is.
    const auto giveWay = [&](const IRECT& to) {
      if (y - half < to.B && to.T < y + half) right = std::min(right, to.L - 5);
    };
    giveWay(zoomBox);
    // The negative switch is the leftmost of the three in its row, so clearing it clears the
    // others too.
    giveWay(switches[kNegative]);
    // This comes last and wins over giving way: the handle, 18 wide, starts at least 23 inside the
    // image, beyond the 10 that PartAt gives to the range handles.
    right = std::max(right, image.L + 41);
    slideHandle = {right - 18, y - half, right, y + half};
  }
}

// A black key is centred on the line between two white ones. With white keys 10 wide, key 1 spans
// 7.1 to 12.9 and so overlaps keys 0 and 2, which is why HitKey tests the black keys first.
IRECT ImageSampleLayout::Key(int pitchClass) const {
  static constexpr int kPlaces[12] = {0, 1, 1, 2, 2, 3,
                                      4, 4, 5, 5, 6, 6};  // white key, or its left
  const float width = keys.Width() / 7, x = keys.L + float(kPlaces[pitchClass]) * width;
  if (!IsBlackKey(pitchClass)) return {x, keys.T, x + width, keys.B};
  return {x - 0.29f * width, keys.T, x + 0.29f * width, keys.T + 0.62f * keys.Height()};
}

}  // namespace zarvine
