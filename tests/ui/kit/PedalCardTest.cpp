#include "ui/kit/PedalCard.h"

#include <gtest/gtest.h>

#include <set>

#include "engine/ParamIndex.h"
#include "engine/fx/PedalBreaks.h"
#include "engine/fx/PedalNames.h"
#include "engine/fx/PedalParameters.h"
#include "ui/kit/FxPedalStyle.h"

namespace zarvine {
namespace {

TEST(PedalCard, HasEachParameterOfItsPedal) {
  std::vector<iplug::IParam> params(kParamFirstPedal + kPedalParams);
  DefinePedalParameters(params);
  for (int type = 0; type < kPedalTypes; ++type) {
    std::set<int> own, shown;
    for (int p = kPedalTypeParams[type]; p < kPedalTypeParams[type + 1]; ++p) own.insert(p);
    for (const PedalKnob& knob : GetPedalKnobs(type)) shown.insert(knob.param);
    EXPECT_EQ(shown, own) << PedalName(type);

    const int mix = kPedalTypeParams[type] + kPedalMix[type];
    EXPECT_TRUE(params[size_t(mix)].Name().ends_with(" Mix")) << PedalName(type);
    const auto listed = GetFxPedalStyle(type).params;
    EXPECT_EQ(listed.back().param, mix) << PedalName(type);
    for (const FxPedalParamLabel& label : listed) EXPECT_TRUE(own.contains(label.param));
  }
}

}  // namespace
}  // namespace zarvine
