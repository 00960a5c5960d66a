#include <gtest/gtest.h>

#include <random>

#include "plugin/Zarvine.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

// Whatever is played and turned: a block that waited or used the heap could come too late.
TEST(AudioThread, NeitherWaitsNorAllocates) {
  const ScratchFolder folder;
  for (unsigned seed = 1; seed <= 3; ++seed) {
    SCOPED_TRACE(seed);
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    UseEverything(synth, folder.Path(), seed);
    host.time = iplug::HostTime{.tempo = 133, .beatPosition = 0, .playing = true};
    std::mt19937 dice(seed);
    const auto below = [&dice](int end) { return int(dice() % unsigned(end)); };
    const uint8_t kinds[] = {IMidiMsg::kPitchBend, IMidiMsg::kController, IMidiMsg::kPolyPressure,
                             IMidiMsg::kChannelPressure, IMidiMsg::kProgram};
    for (int i = 0; i < 10; ++i) {
      host.Note(30 + below(60), 1 + below(127), below(4800), 1 + below(9600));
      host.Midi(IMidiMsg::Make(kinds[below(5)], below(16), below(128), below(128)), below(4800));
      host.Automate(below(kParameters), below(101) / 100.0, below(4800));
      if (i % 4 == 0) synth.SetSequencerPlaying(i % 8 == 0, below(16));
      host.Render(4800);
    }
    EXPECT_EQ(host.BlockWork().allocations, 0);
    EXPECT_EQ(host.BlockWork().frees, 0);
    EXPECT_EQ(host.BlockWork().locks, 0);
  }
}

}  // namespace
}  // namespace zarvine
