// Presets that travel in archives, and archives that mean harm.
#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <random>

#include "framework/core/PresetFile.h"
#include "media/OscillatorMedia.h"
#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/PresetMedia.h"
#include "persistence/presets/ZipArchive.h"
#include "plugin/Zarvine.h"
#include "support/Damage.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

namespace fs = std::filesystem;
using Contents = std::map<std::string, std::string>;  // of files by their names

Contents Unpacked(const std::string& archive) {
  ZipArchiveReader zip(archive);
  Contents contents;
  for (const ZipEntry& entry : zip.Entries()) zip.Read(entry, contents[entry.name]);
  return contents;
}
std::vector<std::string> Names(const Contents& contents) {
  std::vector<std::string> names;
  for (const auto& [name, bytes] : contents) names.push_back(name);
  return names;
}
void Pack(const std::string& archive, const Contents& contents) {
  ZipArchiveWriter zip(archive, kZipUtf8Names);
  for (const auto& [name, bytes] : contents) ASSERT_TRUE(zip.AddEntry(name, bytes));
  ASSERT_TRUE(zip.Finish());
}
Contents FilesBelow(const std::string& folder) {
  Contents files;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (entry.is_regular_file()) {
      files[entry.path().lexically_relative(folder)] = ReadFile(entry.path());
    }
  }
  return files;
}

// Somebody at a computer.
struct User {
  const UserFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  PresetLibrary& library = synth.presetLibrary;
  const std::string own = folder / "presets/user presets/";

  std::string SampleOf(size_t oscillator) const {
    return synth.media[oscillator].Get()->samplePath;
  }
  // Oscillators 1 to n play these samples; their files hold their paths.
  std::string MakePreset(const std::string& name, const std::vector<std::string>& samples) {
    for (size_t o = 0; o < kOscillators; ++o) {
      const bool plays = o < samples.size();
      synth.GetParam(ParamIndex::Block(int(o), kSlotWaveform))->Set(plays ? kWaveSample : 0);
      synth.media[o].Set({.samplePath = plays ? samples[o] : ""});
      if (!plays) continue;
      if (samples[o].starts_with(folder / "") && !fs::exists(samples[o])) {
        WriteFile(samples[o], samples[o]);
      }
    }
    iplug::ByteChunk state;
    EXPECT_TRUE(synth.SerializeState(state));
    fs::create_directories(fs::path(own + name).parent_path());
    EXPECT_TRUE(WriteFxpFile(own + name, "", state));
    return own + name;
  }
};

class PresetArchive : public testing::Test {
 protected:
  const ScratchFolder scratch;
  const std::string archive = scratch / "archive.zip";
};

TEST_F(PresetArchive, AnotherComputerPlaysTheSame) {
  const auto play = [](User& user) {
    user.host.Note(60, 100, 0, 12000);
    user.host.Note(67, 80, 3000, 12000);
    return user.host.Render(24000).channels;
  };
  std::vector<std::vector<double>> sound;
  {
    User first;
    fs::create_directories(first.folder / "Recorded");
    UseEverything(first.synth, first.folder / "Recorded");
    ASSERT_TRUE(first.library.SavePresetAs("Everything"));
    const std::string preset = first.library.CurrentPresetPath();
    ASSERT_TRUE(first.library.LoadPresetFile(preset));
    ASSERT_TRUE(first.library.ExportPresetArchive(archive, preset));
    sound = play(first);
  }
  EXPECT_GT(*std::max_element(sound[0].begin(), sound[0].end()), 0.01);
  EXPECT_EQ(std::system(("unzip -t " + archive + " >/dev/null").c_str()), 0);
  User second;
  ASSERT_TRUE(second.library.ImportZipArchive(archive));
  const std::string preset = second.library.CurrentPresetPath();
  EXPECT_EQ(preset, second.folder / "presets/imported/Everything.fxp");
  ASSERT_TRUE(second.library.ExportPresetArchive(scratch / "again.zip", preset));
  EXPECT_TRUE(ReadFile(scratch / "again.zip") == ReadFile(archive));
  EXPECT_TRUE(play(second) == sound);
}

TEST_F(PresetArchive, HoldsWhatThePresetPlaysUnderNamesThatDiffer) {
  User user;
  const std::string recorded = user.folder / "Recorded/";
  const std::string preset = user.MakePreset(
      "Bass.fxp", {recorded + "a/kick.wav", recorded + "b/Kick.wav", recorded + "c/KICK.wav",
                   recorded + "a/kick.wav", user.folder / "Samples/factory.wav"});
  WriteFile(recorded + "b/Kick.wav.vlink", recorded + "c/KICK.wav\r\n0.5\n");
  ASSERT_TRUE(user.library.ExportPresetArchive(archive, preset));
  Contents contents = Unpacked(archive);
  EXPECT_EQ(Names(contents), (std::vector<std::string>{
                                 "Bass.fxp", "samples/Bass/KICK_3.wav", "samples/Bass/Kick_2.wav",
                                 "samples/Bass/Kick_2.wav.vlink", "samples/Bass/kick.wav"}));
  EXPECT_EQ(contents["samples/Bass/Kick_2.wav"], recorded + "b/Kick.wav");
  EXPECT_EQ(contents["samples/Bass/Kick_2.wav.vlink"], "KICK_3.wav\n0.5\n");
  EXPECT_EQ(CollectPresetMedia(contents["Bass.fxp"]),
            (std::vector<std::string>{"kick.wav", "Kick_2.wav", "KICK_3.wav",
                                      user.folder / "Samples/factory.wav"}));

  ASSERT_TRUE(user.library.ImportPresetFile(archive));
  const std::string media = user.folder / "Imported Samples/Bass/";
  EXPECT_EQ(ReadFile(media + "Kick_2.wav.vlink"), media + "KICK_3.wav\n0.5\n");
  EXPECT_EQ(user.SampleOf(3), media + "kick.wav");
  EXPECT_EQ(user.SampleOf(4), user.folder / "Samples/factory.wav");
}

TEST_F(PresetArchive, PresetsOfOneNameKeepTheirSamplesApart) {
  User user;
  const std::string recorded = user.folder / "Recorded/";
  user.MakePreset("A/Bass.fxp", {recorded + "a/kick.wav"});
  user.MakePreset("B/bass.fxp", {recorded + "b/kick.wav"});
  ASSERT_TRUE(user.library.ExportPresetArchive(archive, ""));
  EXPECT_EQ(Names(Unpacked(archive)),
            (std::vector<std::string>{"A/Bass.fxp", "B/bass.fxp", "samples/Bass/kick.wav",
                                      "samples/bass/kick_2.wav"}));
  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(user.library.ImportZipArchive(archive));
    EXPECT_EQ(user.library.CurrentPresetPath(),
              user.folder / "presets/imported/archive/B/bass.fxp");
    EXPECT_EQ(ReadFile(user.SampleOf(0)), recorded + "b/kick.wav");
  }
  // From somebody else, with the same names for other sounds.
  Contents other = Unpacked(archive);
  other.erase("A/Bass.fxp");
  other["samples/bass/kick_2.wav"] = "another sound";
  Pack(archive, other);
  ASSERT_TRUE(user.library.ImportZipArchive(archive));
  EXPECT_EQ(user.SampleOf(0), user.folder / "Imported Samples/bass_2/kick_2.wav");
  EXPECT_EQ(ReadFile(user.SampleOf(0)), "another sound");
  EXPECT_EQ(ReadFile(user.folder / "Imported Samples/bass/kick_2.wav"), recorded + "b/kick.wav");
}

TEST_F(PresetArchive, NeverTakesAPrivateFileAlong) {
  User user;
  const std::string secret = scratch / "id_rsa";
  WriteFile(secret, "secret");
  WriteFile(archive, "old");
  for (const std::string& path :
       {secret, secret + "%00.wav", secret + "\n.wav", scratch / "missing.wav"}) {
    const std::string preset = user.MakePreset("Trap.fxp", {path});
    std::string error;
    EXPECT_FALSE(user.library.ExportPresetArchive(archive, preset, &error)) << path;
    EXPECT_NE(error.find("samples are available"), std::string::npos);
    EXPECT_EQ(ReadFile(archive), "old");
  }
}

TEST_F(PresetArchive, IsNeverWrittenOverItsSources) {
  User user;
  const std::string preset = user.MakePreset("a.fxp", {});
  const std::string before = ReadFile(preset);
  EXPECT_FALSE(user.library.ExportPresetArchive(preset, preset));
  EXPECT_FALSE(user.library.ExportPresetArchive(user.own + "../user presets/a.fxp", ""));
  EXPECT_FALSE(user.library.ExportPresetArchive(archive, user.own + "missing.fxp"));
  EXPECT_TRUE(ReadFile(preset) == before);
  EXPECT_FALSE(fs::exists(archive));
}

TEST_F(PresetArchive, WritesOnlyIntoItsTwoFolders) {
  User user;
  const std::string preset = ReadFile(user.MakePreset("a.fxp", {}));
  const std::string media = user.folder / "Imported Samples/";
  fs::create_directory_symlink(scratch.Path(), media + "way out");
  fs::create_directory_symlink(scratch.Path(), user.folder / "presets/imported/way out");
  Contents expected = FilesBelow(user.folder / "");
  Contents evil;
  for (const char* name :
       {"../evil.fxp", "a/../../../evil.fxp", "/tmp/zarvine evil.fxp", "..\\evil.fxp", "a/./b.fxp",
        "way out/evil.fxp", "b\n.fxp", "__MACOSX/c.fxp", "._d.fxp", "folder.fxp/"}) {
    evil[name] = preset;
  }
  for (const char* name :
       {"../evil", "..", "", "a/..", "/evil", "\\evil", "way out/evil", "a//b", "c\x7f", "d/"}) {
    evil["samples/" + std::string(name)] = "evil";
  }
  evil["readme.txt"] = "";
  evil["good.fxp"] = preset;
  Pack(archive, evil);
  user.library.ImportZipArchive(archive);
  EXPECT_TRUE(fs::is_empty(scratch / "") || Names(FilesBelow(scratch.Path())).size() == 1);
  EXPECT_FALSE(fs::exists("/tmp/zarvine evil.fxp"));
  for (const auto& [name, bytes] : FilesBelow(user.folder / "")) {
    // There "way out" is a folder of its own.
    EXPECT_TRUE(expected.contains(name) || name.starts_with("presets/imported/archive/")) << name;
  }
}

TEST_F(PresetArchive, ManyOfOneNameAreImportedOnce) {
  constexpr int kPresets = 300;
  User user;
  ZipArchiveWriter zip(archive, kZipUtf8Names);
  for (int i = 0; i < kPresets; ++i) ASSERT_TRUE(zip.AddEntry("a.fxp", std::to_string(i)));
  ASSERT_TRUE(zip.Finish());
  for (int time = 0; time < 2; ++time) user.library.ImportZipArchive(archive);
  EXPECT_EQ(FilesBelow(user.folder / "presets/imported").size(), size_t(kPresets));
}

TEST_F(PresetArchive, CanHoldItselfWithoutAnEnd) {
  User user;
  Pack(scratch / "inner.fxp", {{"a.fxp", ReadFile(user.MakePreset("a.fxp", {}))}});
  Pack(archive, {{"a.fxp", ReadFile(scratch / "inner.fxp")}});
  EXPECT_TRUE(user.library.ImportZipArchive(archive));
  EXPECT_EQ(user.library.CurrentPresetPath(), "") << "an archive in an archive isn't opened";
}

// ZARVINE_STEPS sets how many archives are damaged, and how; each in up to 8 places.
TEST_F(PresetArchive, DamageDoesNoHarm) {
  User user;
  const std::string preset = user.MakePreset(
      "Bass.fxp", {user.folder / "Recorded/kick.wav", user.folder / "Recorded/snare.wav"});
  ASSERT_TRUE(user.library.ExportPresetArchive(archive, preset));
  const Contents before = FilesBelow(user.folder / "");
  const std::string whole = ReadFile(archive);
  const Contents contents = Unpacked(archive);
  const char* const wanted = std::getenv("ZARVINE_STEPS");
  const int steps = wanted ? std::atoi(wanted) : 50;
  std::mt19937 random{unsigned(steps)};
  // Half of the changes at the end, where an archive has its directory.
  const auto damage = [&](const std::string& bytes) { return Damaged(bytes, 1000, random); };
  for (int step = 0; step < steps; ++step) {
    if (step % 2) {
      WriteFile(archive, damage(whole));
    } else {  // an archive in order that holds a damaged preset
      Contents damaged = contents;
      damaged["Bass.fxp"] = damage(damaged["Bass.fxp"]);
      Pack(archive, damaged);
    }
    user.library.ImportZipArchive(archive);
    if (step % 10 == 0) {
      user.host.Note(60, 100, 0, 200);
      for (const auto& channel : user.host.Render(512).channels) {
        for (double sample : channel) ASSERT_TRUE(std::isfinite(sample)) << step;
      }
    }
    for (const char* folder : {"presets/imported", "Imported Samples"}) {
      for (const auto& entry : fs::directory_iterator(user.folder / folder)) fs::remove_all(entry);
    }
  }
  EXPECT_TRUE(FilesBelow(user.folder / "") == before);
  EXPECT_EQ(Names(FilesBelow(scratch.Path())), (std::vector<std::string>{"archive.zip"}));
}

TEST(SampleExport, HoldsAllMediaOfThreeFolders) {
  User user;
  const std::string archive = user.folder / "UserSamples.zip";
  const auto export_ = [&](std::string* error = nullptr) {
    return user.library.ExportSamplesZip(archive, user.folder / "User Samples",
                                         user.folder / "missing", user.folder / "Imported Samples",
                                         error);
  };
  std::string error;
  WriteFile(user.folder / "User Samples/notes.txt", "");
  EXPECT_FALSE(export_(&error));
  EXPECT_EQ(error, "No user, recorded, or imported samples found to export.");
  EXPECT_FALSE(fs::exists(archive));
  WriteFile(user.folder / "User Samples/Kick.WAV", "kick");
  WriteFile(user.folder / "Imported Samples/Videos/a.mp4.vlink", "link");
  WriteFile(user.folder / "Imported Samples/cover.tiff", "");
  ASSERT_TRUE(export_());
  EXPECT_EQ(Unpacked(archive), (Contents{{"User Samples/Kick.WAV", "kick"},
                                         {"Imported Samples/Videos/a.mp4.vlink", "link"}}));
}

// Presets shrink to a few hundredths, so many of them grow as much as what was made to do harm.
// Here the list of entries and the headers alone tell of 300 MB.
TEST_F(PresetArchive, HundredsOfPresetsAreNoHarm) {
  User user;
  iplug::ByteChunk state;
  ASSERT_TRUE(user.synth.SerializeState(state));
  ASSERT_TRUE(WriteFxpFile(scratch / "whole.fxp", "", state));
  const auto pack = [&](uint32_t listed, uint32_t told) {  // the sizes of their states
    std::string header = ReadFile(scratch / "whole.fxp").substr(0, iplug::kPresetHeaderSize);
    for (int byte = 0; byte < 4; ++byte) header[56 + size_t(byte)] = char(told >> (24 - 8 * byte));
    Contents presets = {{"whole.fxp", ReadFile(scratch / "whole.fxp")}};
    for (int i = 0; i < 30; ++i) presets[std::to_string(i) + ".fxp"] = header;
    Pack(archive, presets);
    std::string bytes = ReadFile(archive);
    const uint32_t size = listed + iplug::kPresetHeaderSize;
    for (size_t entry = bytes.find("PK\1\2"); entry != std::string::npos;
         entry = bytes.find("PK\1\2", entry + 1)) {
      const bool isWhole = bytes.compare(entry + 46, 5, "whole") == 0;
      if (!isWhole) std::memcpy(&bytes[entry + 24], &size, sizeof size);
    }
    WriteFile(archive, bytes);
  };
  std::string problem;
  constexpr uint32_t most = iplug::kLargestPresetState;
  pack(most, most);
  EXPECT_TRUE(user.library.ImportZipArchive(archive, &problem));
  EXPECT_EQ(problem, "9.fxp is damaged and was left out.");

  const std::string refusal = "This is no archive of presets: it would fill the disk.";
  pack(most, most - 1);
  EXPECT_FALSE(user.library.ImportZipArchive(archive, &problem)) << "a name alone makes no preset";
  EXPECT_EQ(problem, refusal);
  pack(most + 1, most + 1);
  EXPECT_FALSE(user.library.ImportZipArchive(archive, &problem)) << "no preset is that large";
  EXPECT_EQ(problem, refusal);
}

// 300 MB of silence in 300 kB.
TEST_F(PresetArchive, WhatWouldFillTheDiskIsRefusedWithASentence) {
  User user;
  const std::string make = "cd " + scratch.Path() +
                           " && mkdir -p samples/a && truncate -s 300M samples/a/b.wav && "
                           "touch a.fxp && zip -q - a.fxp samples/a/b.wav | cat > archive.zip";
  ASSERT_EQ(std::system(make.c_str()), 0);
  const auto expectRefusal = [&] {
    std::string problem;
    EXPECT_FALSE(user.library.ImportZipArchive(archive, &problem));
    EXPECT_EQ(problem, "This is no archive of presets: it would fill the disk.");
    EXPECT_TRUE(FilesBelow(user.folder / "Imported Samples").empty());
  };
  expectRefusal();
  // Without a list of its entries it has to be unpacked to be measured, but not to its end.
  fs::resize_file(archive, ReadFile(archive).find("PK\1\2"));
  expectRefusal();
  EXPECT_LT(ZipArchiveReader(archive).Entries().back().size, 257 << 20);
}

TEST_F(PresetArchive, TheSoundThatItCannotTakeIsNamed) {
  User user;
  const std::string preset = user.MakePreset("Bass.fxp", {"/media/stick/kick.wav"});
  std::string problem;
  EXPECT_FALSE(user.library.ExportPresetArchive(archive, preset, &problem));
  EXPECT_TRUE(problem.ends_with("It can't take /media/stick/kick.wav.")) << problem;
}

}  // namespace
}  // namespace zarvine
