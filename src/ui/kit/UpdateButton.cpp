#include "ui/kit/UpdateButton.h"

#include "framework/core/Clock.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr int64_t kShownFor = 3'300'000'000;  // ns
constexpr int64_t kLookPeriod = 20'000'000;   // ns, for an answer
constexpr const char* kUpdate = "UPDATE";

}  // namespace

UpdateButton::UpdateButton(const IRECT& r, const NewsServer& server, const Release& release,
                           const std::string& page)
    : CompactButton(r), mServer(server), mRelease(release), mPage(page) {}

void UpdateButton::OnMouseDown(float, float, const IMouseMod&) {
  NewsClient& client = NewsClient::Get();
  if (!client.CheckForUpdates(mServer, mRelease)) return Show("FAILED");
  mAwaited = client.LatestVersion().number + 1;
  mAnswer = "";
  mWaits.Start(kLookPeriod, [this] { TakeAnswer(); });
}

void UpdateButton::TakeAnswer() {
  const NewsClient::Version& version = NewsClient::Get().LatestVersion();
  if (version.number < mAwaited) return;
  mWaits.Stop();
  Show(!version.known ? "FAILED" : version.isNewer ? kUpdate : "CURRENT");
  SetDirty(false);
  if (version.isNewer && !mPage.empty()) GetUI()->OpenURL(mPage);
}

void UpdateButton::Show(const char* answer) {
  mAnswer = answer;
  mAnsweredAt = Now();
}

const char* UpdateButton::Label() const {
  if (*mAnswer && Now() - mAnsweredAt < kShownFor) return mAnswer;
  return mWaits.IsRunning() ? "CHECKING" : kUpdate;
}

bool UpdateButton::IsDirty() { return CompactButton::IsDirty() || Label() != mDrawn; }

void UpdateButton::Draw(IGraphics& g) {
  mDrawn = Label();
  ButtonColours colours = CompactButtonPalette(false, mMouseIsOver);
  if (NewsClient::Get().LatestVersion().isNewer) {
    colours =
        mMouseIsOver
            ? ButtonColours{IColor::Opaque(80, 220, 120), IColor::Opaque(120, 240, 255), kWhite}
            : ButtonColours{IColor::Opaque(50, 200, 100), IColor::Opaque(80, 230, 120), kWhite};
  }
  DrawCompactButton(g, mRECT, mDrawn, colours);
}

}  // namespace zarvine
