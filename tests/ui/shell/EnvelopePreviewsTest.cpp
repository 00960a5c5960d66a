#include "ui/shell/EnvelopePreviews.h"

#include <gtest/gtest.h>

#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class EnvelopePreviewsTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  FakeClock clock;
  TestEditor window{synth};
  const EnvelopePreview& preview = synth.editor->envelopePreviews.oscillators[2];
  const EnvelopePreview& lfoPreview = synth.editor->envelopePreviews.lfos[2][1];

  void Wait(int ms) { clock.Advance(ms * kMillisecond); }
  void Begin(int slot) { synth.BeginInformHostOfParamChangeFromUI(ParamIndex::Block(2, slot)); }
  void End(int slot) { synth.EndInformHostOfParamChangeFromUI(ParamIndex::Block(2, slot)); }
};

TEST_F(EnvelopePreviewsTest, ShowWhatIsTurnedAndASecondLonger) {
  Begin(kSlotDecay);
  Wait(5000);
  EXPECT_EQ(preview.kind, EnvelopePreview::kAmplitude);
  End(kSlotDecay);
  Wait(980);
  EXPECT_EQ(preview.kind, EnvelopePreview::kAmplitude);
  Wait(40);
  EXPECT_EQ(preview.kind, EnvelopePreview::kNone);

  synth.SendParameterValueFromUI(ParamIndex::Block(2, kSlotCutoff),
                                 0.5);  // a click or a turned wheel
  Wait(1180);
  EXPECT_EQ(preview.kind, EnvelopePreview::kFilter);
  Wait(40);
  EXPECT_EQ(preview.kind, EnvelopePreview::kNone);
}

TEST_F(EnvelopePreviewsTest, AnotherKnobOfTheSameDisplayEndsThem) {
  Begin(kSlotFilterSustain);
  End(kSlotFilterSustain);
  EXPECT_EQ(preview.kind, EnvelopePreview::kFilterEnvelope);
  Begin(LfoSlot(1, kLfoRelease));
  EXPECT_EQ(preview.kind, EnvelopePreview::kFilterEnvelope);
  EXPECT_EQ(lfoPreview.kind, EnvelopePreview::kAmplitude);
  Begin(kSlotVolume);
  EXPECT_EQ(preview.kind, EnvelopePreview::kNone);
  EXPECT_EQ(lfoPreview.kind, EnvelopePreview::kAmplitude);
  Begin(LfoSlot(1, kLfoRate));
  EXPECT_EQ(lfoPreview.kind, EnvelopePreview::kNone);
}

}  // namespace
}  // namespace zarvine
