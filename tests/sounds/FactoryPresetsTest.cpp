/*
 * Checks the presets and samples that ship with the synth by listening to them: level, tuning,
 * decay, response to velocity and stray tones. Each test creates a FactoryUser first, so that the
 * plugin made afterwards finds the factory content, then loads a preset into a TestHost, queues
 * notes and measures the rendered Sound. Many comparisons use a fresh host per rendering, so
 * nothing rings over from the one before. The limits are ratios or dB figures, not stored
 * recordings, so a preset can be altered as long as it stays within them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <map>
#include <optional>

#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "sounds/FactoryUser.h"
#include "support/PresetPhrase.h"
#include "support/TestHost.h"

namespace fs = std::filesystem;

namespace {

// The order matters: the first test compares it with the order in which the library lists the
// folders. They also name the cases of the parameterized suite, where a test name may have just
// letters, digits and underscores.
constexpr const char* kFolders[] = {"Bass",   "Bells", "Keys",   "Leads",
                                    "Motion", "Pads",  "Plucks", "Start"};

std::vector<std::string> PresetsIn(const std::string& folder) {
  std::vector<std::string> files;
  for (const auto& entry : fs::directory_iterator(folder)) files.push_back(entry.path());
  // A directory is listed in no fixed order; sorting makes runs and their messages comparable.
  std::sort(files.begin(), files.end());
  return files;
}

}  // namespace

TEST(FactoryContent, AFirstStartShowsItAndCopiesNothing) {
  const FactoryUser factory;
  TestHost host;
  auto& synth = host.Make<zarvine::Zarvine>();
  std::vector<std::string> names;
  for (const iplug::PresetEntry& entry : synth.presetLibrary.Entries()) {
    if (entry.path.starts_with(factory.presets)) names.push_back(entry.name);
  }
  EXPECT_EQ(names, std::vector<std::string>(std::begin(kFolders), std::end(kFolders)));
  for (const char* folder : {"presets/user presets", "presets/imported", "Samples"}) {
    // is_empty throws for a missing folder, so this also checks that the start has created them.
    EXPECT_TRUE(fs::is_empty(factory.user / folder)) << folder;
  }
  // Nothing has been loaded yet, so the next preset is one from the first folder.
  synth.presetLibrary.LoadNextPreset();
  EXPECT_TRUE(synth.presetLibrary.CurrentPresetPath().starts_with(factory.presets + "/Bass/"));
}

TEST(FactoryContent, HeldSamplesKeepTheirLevel) {
  const FactoryUser factory;
  for (const std::string name : {"Bowed String", "Choir Ah", "Choir Ee", "Choir Ooh", "Flute",
                                 "Low Brass", "Pan Pipe", "Reed"}) {
    const Sound sound = Sound::Load(factory.samples + "/" + name + ".wav");
    double quiet = 1, loud = 0;
    // Windows of 4800 frames overlap by three quarters, so a short dip or swell can't hide between
    // two of them. A ratio of 1.4 is about 3 dB.
    for (int from = 0; from + 4800 <= sound.Frames(); from += 1200) {
      quiet = std::min(quiet, sound.Rms(0, from, from + 4800));
      loud = std::max(loud, sound.Rms(0, from, from + 4800));
    }
    EXPECT_LT(loud, 1.4 * quiet) << name;
  }
}

TEST(FactoryContent, PluckedStringsAreInTune) {
  const FactoryUser factory;
  for (const std::string name :
       {"Nylon String", "Steel String", "Harp", "Lute", "Zither", "Nylon String Long",
        "Steel String Long", "Harp Long", "Lute Long", "Zither Long"}) {
    const Sound sound = Sound::Load(factory.samples + "/" + name + ".wav");
    const auto level = [&](double cents) {
      // Two octaves above middle C, 1046.5 Hz. Five cents there are about 3 Hz, so the peak has to
      // be narrow and in the right place to stand out by 1.3 on both sides.
      return sound.LevelAt(4 * 261.6256 * std::exp2(cents / 1200));  // a tone that all of them have
    };
    EXPECT_GT(level(0), 1.3 * std::max(level(-5), level(5))) << name;
  }
}

TEST(FactoryContent, EachKeyOfTheDrumKitPlaysOneDrum) {
  const FactoryUser factory;
  TestHost host;
  auto& synth = host.Make<zarvine::Zarvine>();
  LoadPreset(factory.presets + "/Start/Drum Kit.fxp", synth);
  for (int key = 36; key <= 49; ++key) {
    host.Note(key, 100, 0, 480);
    host.Render(480);
    EXPECT_EQ(synth.SoundingVoices(), 1) << key;
    // Three seconds let the drum die away, or its voice would be counted with the next key's.
    host.Render(3 * 48000);
  }
}

// Organs, harpsichords and tapes know no hard and soft.
TEST(FactoryContent, KeysPlucksAndBellsAnswerTheFingers) {
  const FactoryUser factory;
  for (const std::string folder : {"Bells", "Keys", "Plucks"}) {
    for (const std::string& file : PresetsIn(factory.presets + "/" + folder)) {
      const std::string name = fs::path(file).stem();
      // These names are compared without folder and extension; a preset that is renamed loses its
      // exemption.
      if (name == "Drawbars" || name == "Harmonium" || name == "Tape Keys") continue;
      if (name == "Velvet Wire") continue;
      TestHost host;
      LoadPreset(file, host.Make<zarvine::Zarvine>());
      double levels[2];
      for (const int hard : {0, 1}) {
        host.Note(60, hard ? 127 : 30, 0, 24000);
        const Sound sound = host.Render(24000);
        // The louder side counts, so a sound that leans to one side isn't taken for a soft one.
        levels[hard] = std::max(sound.Rms(0), sound.Rms(1));
        // The soft note must be gone before the hard one is measured.
        host.Render(6 * 48000);
      }
      // For example, a hard note ten times the level of the soft one gives 20 dB, within the 13 to
      // 25 allowed.
      const double range = 20 * std::log10(levels[1] / levels[0]);
      EXPECT_GT(range, 13) << name;
      EXPECT_LT(range, 25) << name;
    }
  }
}

// As long as the real ones do: a whole note doesn't end in silence, and low keys outlast high ones.
TEST(FactoryContent, StruckAndPluckedSoundsRingUnderHeldKeys) {
  const FactoryUser factory;
  struct {
    const char* name;
    double least, most;  // how far a chord has fallen after so many seconds, dB
    // Seconds until the chord is measured; the single keys are measured after half of that.
    // Entries that leave it out get 4.
    int after = 4;
  } const kSounds[] = {{"Keys/Grand", 17, 25},           {"Keys/Attic Piano", 17, 25},
                       {"Keys/Parlour Upright", 17, 25}, {"Keys/Dusk Suitcase", 17, 25},
                       {"Keys/Reed Piano", 17, 25},      {"Bells/Vibes", 17, 25},
                       {"Bells/Bowls at Dawn", 0, 25},   {"Bells/Abbey", 0, 25},
                       {"Plucks/Nylon Guitar", 20, 35},  {"Plucks/Steel Strings", 20, 35},
                       {"Plucks/Concert Harp", 20, 35},  {"Plucks/Dulcimer", 20, 35},
                       {"Plucks/Koto", 20, 35},          {"Keys/Velvet Wire", 20, 35},
                       {"Plucks/Kalimba", 20, 35, 2}};
  constexpr int kSecond = 48000;
  for (const auto& [name, least, most, after] : kSounds) {
    // How far these keys have fallen after so many seconds.
    const auto fallen = [&](std::initializer_list<int> keys, int seconds) {
      TestHost host;
      LoadPreset(factory.presets + "/" + name + ".fxp", host.Make<zarvine::Zarvine>());
      for (int key : keys) host.Note(key, 90);
      // One second more than asked for, so that the window around the middle fits in.
      const Sound sound = host.Render((seconds + 1) * kSecond);
      const auto level = [&](int from, int to) {
        return std::hypot(sound.Rms(0, from, to), sound.Rms(1, from, to));
      };
      const int middle = seconds * kSecond;
      // Compares the first fifth of a second with a quarter of a second around the moment asked
      // for. A fall to a tenth of the level gives 20 dB.
      return 20 *
             std::log10(level(0, kSecond / 5) / level(middle - kSecond / 8, middle + kSecond / 8));
    };
    const double chord = fallen({48, 52, 55, 60}, after);
    EXPECT_GE(chord, least) << name;
    EXPECT_LE(chord, most) << name;
    const double high = fallen({74}, after / 2);
    EXPECT_LT(high, 40) << name;
    // Key 74 must have lost more than key 38, three octaves below it, in the same time.
    EXPECT_GT(high, fallen({38}, after / 2)) << name;
  }
}

// What rings long needs voices for all that the pedal holds.
TEST(FactoryContent, ABassNoteRingsOnBelowARunOfOthers) {
  const FactoryUser factory;
  constexpr int kSecond = 48000, kBass = 36;
  for (const std::string name :
       {"Keys/Grand", "Keys/Reed Piano", "Plucks/Concert Harp", "Plucks/Kalimba", "Bells/Vibes"}) {
    const auto bass = [&](int others) {
      TestHost host;
      LoadPreset(factory.presets + "/" + name + ".fxp", host.Make<zarvine::Zarvine>());
      // Controller 64 is the sustain pedal. The bass key is released after one second, so from
      // there on the pedal alone holds it.
      host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 64, 127));
      host.Note(kBass, 100, 0, kSecond);
      // The keys stay between 72 and 88, and 17 different ones come before the first is repeated.
      // They start a tenth of a second apart.
      for (int i = 0; i < others; ++i) host.Note(72 + i * 5 % 17, 40, (i + 2) * kSecond / 10, 4800);
      // Key 36 is 65.4 Hz, far below the lowest of the other keys at 523 Hz, so what is measured
      // there is the bass.
      const double hz = 440 * std::exp2((kBass - 69) / 12.0);
      return host.Render(4 * kSecond).LevelAt(hz, 0, 3 * kSecond);
    };
    // The same bass without the run is the measure; it may lose about 10 dB to the others, but not
    // its voice.
    EXPECT_GT(bass(30), 0.3 * bass(0)) << name;
  }
}

// More of an echo is less of the sound itself, unless that gets louder.
TEST(FactoryContent, WiderIsAsLoud) {
  const FactoryUser factory;
  for (const std::string folder : kFolders) {
    for (const std::string& file : PresetsIn(factory.presets + "/" + folder)) {
      // Gives nothing if the preset has no macro named "Wider", and the preset is then passed
      // over.
      const auto play = [&](double turned) -> std::optional<double> {
        TestHost host;
        auto& synth = host.Make<zarvine::Zarvine>();
        LoadPreset(file, synth);
        const auto& names = synth.macroNames;
        const auto wider = std::find(names.begin(), names.end(), "Wider");
        if (wider == names.end()) return {};
        const int macro = zarvine::kParamMacro + int(wider - names.begin());
        // The host sends values from 0 to 1, so the macro's own -1 to 1 is converted. The note
        // starts 4800 frames later, when the macro has been set.
        host.Automate(macro, synth.GetParam(macro)->Normalize(turned));
        host.Note(folder == "Bass" ? 36 : 60, 100, 4800, 48000);
        return Loudness(host.Render(2 * 48000));
      };
      const auto still = play(0);
      if (!still) continue;
      // still has a value, so the same preset has the macro here too and these results can be
      // read. Turned up, it may differ by 2 dB either way; turned down, it just must not lose 3 dB
      // or more.
      EXPECT_NEAR(*play(1), *still, 2) << file;
      EXPECT_GT(*play(-1), *still - 3) << file;
    }
  }
}

// A wave with edges that no sample rate can hold comes back below its notes.
TEST(FactoryContent, SyncRazorDoesNotWhistle) {
  const FactoryUser factory;
  for (const int key : {72, 84, 96}) {
    TestHost host;
    LoadPreset(factory.presets + "/Leads/Sync Razor.fxp", host.Make<zarvine::Zarvine>());
    host.Note(key, 100, 0, 48000);
    const Sound sound = host.Render(48000);
    const double note = 440 * std::exp2((key - 69) / 12.0);
    double below = 0, above = 0;
    for (double hz = 30; hz < 0.9 * note; hz += 4) below = std::max(below, sound.LevelAt(hz));
    // The strongest of the first seven partials. For key 96 the highest is 7 * 2093 = 14651 Hz,
    // still below half the sample rate.
    for (int n = 1; n < 8; ++n) above = std::max(above, sound.LevelAt(n * note));
    // Anything under the note has to lie 40 dB below that partial.
    EXPECT_LT(below, 0.01 * above) << key;
  }
}

class FactoryPresets : public testing::TestWithParam<const char*> {};

TEST_P(FactoryPresets, SoundAsTheyShould) {
  const FactoryUser factory;
  // Sorted by loudness, so the first and last entries are the quietest and loudest preset. Two of
  // equal loudness share an entry, which leaves the spread unchanged.
  std::map<double, std::string> byLoudness;
  for (const std::string& file : PresetsIn(factory.presets + "/" + GetParam())) {
    SCOPED_TRACE(fs::path(file).stem().string());
    const PresetPhrase phrase = PlayPresetPhrase(file);
    const SoundFigures heard = MeasurePhrase(phrase);
    EXPECT_LT(heard.peak, -6);
    EXPECT_LT(heard.constant, -60);
    EXPECT_LT(heard.click, -40);
    EXPECT_LT(heard.rest, -60);
    EXPECT_NEAR(20 * std::log10(phrase.sound.Rms(0) / phrase.sound.Rms(1)), 0, 4)
        << "left to right";
    byLoudness[heard.loudness] = file;
  }
  // begin and rbegin below need at least one entry.
  ASSERT_FALSE(byLoudness.empty());
  const auto &quiet = *byLoudness.begin(), &loud = *byLoudness.rbegin();
  EXPECT_LE(loud.first - quiet.first, 3) << loud.second << " beside " << quiet.second;
}

INSTANTIATE_TEST_SUITE_P(All, FactoryPresets, testing::ValuesIn(kFolders),
                         [](const auto& folder) { return std::string(folder.param); });
