#pragma once

#include <cstdint>
#include <string>

#include "framework/core/UiTimer.h"
#include "ui/kit/CompactButton.h"
#include "ui/kit/NewsClient.h"

namespace zarvine {

// Asks for a newer version and says for some seconds what the answer was. Green while there is one.
class UpdateButton : public CompactButton {
 public:
  // With a `page`, that opens in the browser when there is a newer version.
  UpdateButton(const IRECT& r, const NewsServer& server, const Release& release,
               const std::string& page = "");

  void Draw(IGraphics& g) override;
  bool IsDirty() override;  // also when the answer was shown long enough
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 private:
  const char* Label() const;
  void TakeAnswer();
  void Show(const char* answer);

  const NewsServer mServer;
  const Release mRelease;
  const std::string mPage;
  int mAwaited = 0;       // number of the answer that is to come
  iplug::UiTimer mWaits;  // for it
  const char* mAnswer = "";
  int64_t mAnsweredAt = 0;
  const char* mDrawn = "";
};

}  // namespace zarvine
