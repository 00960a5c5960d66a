#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "media/SampledVideo.h"
#include "plugin/LiveWaveformRing.h"
#include "ui/kit/HintSource.h"
#include "ui/kit/Overlay.h"
#include "ui/overlays/TilePictures.h"
#include "ui/overlays/WaveformScrollBuffer.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// The pictures behind the sound, over the right half of the blocks or over all of them: a tile for
// each oscillator and audio track, with its video or its live wave; or what one oscillator's sample
// was made from, which can be recorded as a film with what is heard.
class VideoSampleOverlay : public Overlay, public HintSource, public IdleListener {
 public:
  explicit VideoSampleOverlay(Capture& capture);
  ~VideoSampleOverlay() override;

  void ShowAll();                            // "V.SYNTH"
  void ShowOscillatorMedia(int oscillator);  // its video or picture
  // Beside an open menu, whose samples can be heard and seen; then what was there comes back.
  void Preview(int oscillator);
  void EndPreview();
  bool IsShowing(int oscillator) const { return !IsHidden() && mOscillator == oscillator; }

  IRECT Area(const OverlayAreas& areas) const override;
  void CloseOthers() override;
  bool CoversBlocks() const override { return false; }
  bool AllowsLinks() const override { return !mIsExpanded; }
  void OnAttached() override;
  void OnIdleTick() override;
  void Hide(bool hide) override;
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintTextAt(float x, float y) const override;
  void Draw(IGraphics& g) override;  // VideoSampleDrawing.cpp

 private:
  enum Button { kClose, kExpand, kAction, kAllOscillators, kNone };
  // What a tile shows: the oscillators come first, then the arrangement's tracks.
  struct Tile {
    bool isShown = false, playsVideo = false;
    std::string name;
    WaveformScrollBuffer wave;
    int image = -1, version = -1;  // of the picture that it holds
  };
  static constexpr int kTiles = kOscillators + kWaveformTracks;
  static constexpr int kSingle = kOscillators;  // of TilePictures: the large one

  bool ShowsAll() const { return mOscillator < 0; }
  bool ShowsVideo() const;
  bool ShowsImage() const { return !ShowsAll() && mMedia.image; }
  bool IsRecording() const { return mRecorder->GetState() == SampledVideo::State::Recording; }
  bool IsEncoding() const { return mRecorder->GetState() == SampledVideo::State::Encoding; }
  TilePictures::Wish WishFor(int oscillator) const;  // what its sample was made from
  void FollowSources();
  void FollowOscillator();
  void FollowTracks();
  void Forget();                 // nothing is shown or written for it any more
  bool ShowFilmInTheMaking();    // false: there is none
  bool HasAnotherVideo() const;  // the oscillator that is recorded
  void ToggleSampledVideoExport();
  void PollExportResult();

  IRECT Body() const;
  IRECT Place(Button button) const;
  Button ButtonAt(float x, float y) const;
  std::vector<std::pair<int, IRECT>> PlaceTiles() const;  // those that are shown
  int WaveAt(float x, float y) const;                     // the tile whose wave lies there, -1 none
  iplug::Relaxed<float>& Speed(int tile) const;
  void SetSpeed(int tile, float speed, bool fine);

  void DrawHeader(IGraphics& g) const;
  void DrawTitle(IGraphics& g, const IRECT& r) const;
  void DrawWindowButtons(IGraphics& g) const;
  void DrawActionButton(IGraphics& g) const;
  void DrawVideoSynthGrid(IGraphics& g);
  void DrawWaveformLane(IGraphics& g, const IRECT& r, int tile);
  void DrawMedia(IGraphics& g);
  void DrawFooter(IGraphics& g) const;
  void DrawImageStatus(IGraphics& g, const IRECT& r) const;
  void DrawRenderStatus(IGraphics& g, const IRECT& r) const;
  void DrawPlaybackStatus(IGraphics& g, const IRECT& r) const;
  // False: there is none.
  bool DrawPicture(IGraphics& g, const IRECT& r, const TilePictures::Picture& picture, Tile& tile,
                   bool covers) const;

  TilePictures mPictures{kOscillators + 1};
  const std::shared_ptr<SampledVideo> mRecorder;
  bool mAsksToTryAgain = false;  // to make its film; the next window asks again
  int mOscillator = -1;          // that is shown alone
  struct Before {
    bool wasHidden;
    int oscillator;
  };
  std::optional<Before> mBefore;  // while something is previewed
  TilePictures::Wish mMedia;
  Tile mSingleTile;
  std::array<Tile, kTiles> mShownTiles;

  bool mIsExpanded = false;
  Button mHovered = kNone;
  int mDragged = -1;  // tile whose wave is made faster or slower
  float mDragY = 0, mDragSpeed = 1;
};

}  // namespace zarvine
