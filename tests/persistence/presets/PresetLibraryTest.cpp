/*
 * Runs a PresetLibrary against real files, with the synth that holds it loaded into a test host.
 * Make writes presets with tunings of their own, so one number tells which sound is playing;
 * Loaded joins that number with the current path, and Tree turns the listed entries into one line.
 * A test writes its files, calls Rescan where the list has to know them, acts through the library
 * and compares these strings or the files.
 */
#include "persistence/presets/PresetLibrary.h"

#include <gtest/gtest.h>

#include <sstream>

#include "framework/core/PresetFile.h"
#include "persistence/presets/PresetFolders.h"
#include "plugin/Zarvine.h"
#include "support/FullDisk.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

namespace fs = std::filesystem;

class Presets : public testing::Test {
 protected:
  // A preset that is tuned higher by `tune` Hz.
  void Make(const std::string& path, double tune = 0) {
    synth.GetParam(kParamTune)->Set(440 + tune);
    iplug::ByteChunk state;
    ASSERT_TRUE(synth.SerializeState(state));
    fs::create_directories(fs::path(path).parent_path());
    // The stem goes into the file as well, so a file renamed on disk still carries its first name;
    // AreImported needs that.
    ASSERT_TRUE(WriteFxpFile(path, fs::path(path).stem().string(), state));
    // Back to 440, not to what was set before: a preset loaded earlier loses its tuning here, so
    // files are made first and loaded after.
    synth.GetParam(kParamTune)->Set(440);
  }
  // The tree as "folder(file file) file".
  static std::string Tree(const std::vector<iplug::PresetEntry>& entries) {
    std::ostringstream text;
    for (const iplug::PresetEntry& entry : entries) {
      text << (text.tellp() > 0 ? " " : "") << entry.name;
      if (entry.isFolder) text << "(" << Tree(entry.children) << ")";
    }
    return text.str();
  }
  // Path of the loaded preset below the user's presets folder, and its tuning.
  std::string Loaded() {
    const std::string path = library.CurrentPresetPath();
    std::ostringstream text;
    // The path is shortened as text, without following links. With no preset loaded it is left out
    // and the start tuning gives " 0"; a.fxp at 441 Hz gives "user presets/a.fxp 1".
    text << (path.empty() ? "" : fs::path(path).lexically_relative(presets).string()) << " "
         << synth.ParamValue(kParamTune) - 440;
    return text.str();
  }

  // Members are made in this order and destroyed in reverse: the paths are built from the folder,
  // and it outlives the host and its synth.
  const UserFolder user;
  const std::string presets = user / "presets/";
  const std::string own = presets + "user presets/";
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  PresetLibrary& library = synth.presetLibrary;
};

TEST_F(Presets, AreListedAsPeopleExpect) {
  const std::string factory = user.FactoryContent() + "/Factory Presets/";
  // X.FXP, .hidden.fxp, notes.txt and the folder imported samples must be missing from the tree,
  // and Pads.old shows as Pads. bass 2 precedes Bass 10, so digits compare as numbers and case is
  // ignored. Loose and the factory's loose give one entry, in the factory's spelling.
  for (const std::string& path :
       {presets + "Bass 10.fxp", presets + "bass 2.fxp", presets + "Loose.fxp",
        presets + "Zebra/a.fxp", presets + "Pads.old/b.fxp", presets + "imported samples/c.fxp",
        presets + "imported/d.fxp", own + "Bass 1.fxp", own + "loose.fxp", own + "X.FXP",
        own + ".hidden.fxp", own + "notes.txt", factory + "loose.fxp", factory + "Leads/e.fxp"}) {
    WriteFile(path, "");
  }
  fs::create_directory(own + "empty");
  // The link leads back to a folder that contains it; followed, it would never end. It is listed
  // as a folder without entries.
  fs::create_directory_symlink(presets, own + "loop");
  library.Rescan();
  EXPECT_EQ(Tree(library.Entries()),
            "user presets(empty() loop() Bass 1 loose) imported(d) Pads(b) Zebra(a) "
            "bass 2 Bass 10 Leads(e) loose");
  EXPECT_EQ(library.CountPresets(), 9);
  EXPECT_EQ(library.CollectPresetPaths().front(), own + "Bass 1.fxp");
}

TEST_F(Presets, HaveLabels) {
  const auto label = [&](const std::string& path) {
    // Nothing is loaded and none of these files exist: category and name come from the path alone.
    library.SetCurrentPresetPath(path);
    return library.CurrentCategory() + ": " + library.CurrentDisplayName();
  };
  EXPECT_EQ(label(""), "Init: Default");
  EXPECT_EQ(label("a.fxp"), "Default: a");
  EXPECT_EQ(label(presets + "a.fxp"), "Factory: a");
  synth.stateModified = true;
  EXPECT_EQ(label(own + "My Bass.fxp"), "user presets: My Bass*");

  fs::create_directories(user.FactoryContent());
  EXPECT_TRUE(IsInFactoryPresets(user.FactoryContent() + "/Factory Presets/Leads/a.fxp"));
  EXPECT_TRUE(IsInFactoryPresets(presets + "a.fxp"));
  EXPECT_FALSE(IsInFactoryPresets(own + "a.fxp"));
  EXPECT_FALSE(IsInFactoryPresets(""));
}

TEST_F(Presets, SavingGoesBesideTheLoadedOne) {
  synth.stateModified = true;
  EXPECT_FALSE(library.PresetNameExists("One!"));
  // The ! is dropped: One! becomes One.fxp. With nothing loaded it goes to the top of user
  // presets.
  ASSERT_TRUE(library.SavePresetAs("One!"));
  EXPECT_TRUE(library.PresetNameExists("One"));
  EXPECT_EQ(Loaded(), "user presets/One.fxp 0");
  EXPECT_FALSE(synth.stateModified);
  EXPECT_EQ(library.CountPresets(), 1);
  iplug::ByteChunk file;
  ASSERT_TRUE(iplug::ReadPresetFile(own + "One.fxp", file));
  ASSERT_GT(synth.UnserializeState(file, 0), 0);
  EXPECT_FALSE(synth.stateModified) << "hosts load the file, too";

  Make(own + "Pads/Soft.fxp", 3);
  ASSERT_TRUE(library.LoadPresetFile(own + "Pads/Soft.fxp"));
  host.Render(9600);
  EXPECT_EQ(library.CurrentDisplayName(), "Soft") << "playing is no change";
  host.changes = 0;
  ASSERT_TRUE(library.SavePresetAs("Softer"));
  // Beside Soft in Pads, not at the top of user presets.
  EXPECT_EQ(Loaded(), "user presets/Pads/Softer.fxp 3");
  EXPECT_EQ(host.changes, 1) << "hosts keep its name";
  ASSERT_TRUE(library.RenamePreset(library.CurrentPresetPath(), "Softest"));
  EXPECT_EQ(host.changes, 2);
}

TEST_F(Presets, AChangedFactorySoundGoesOnUnderItsNewName) {
  const std::string factory = user.FactoryContent() + "/Factory Presets/Keys/Grand.fxp";
  for (const std::string& preset : {factory, presets + "Grand.fxp"}) {
    Make(preset);
    const std::string before = ReadFile(preset);
    ASSERT_TRUE(library.LoadPresetFile(preset));
    synth.GetParam(kParamTune)->Set(441);
    // A factory preset gets no neighbour; the save goes to user presets. In the second round My
    // Piano.fxp is there from the first, at 442 Hz, and is replaced without a question, as the 1
    // below shows.
    ASSERT_TRUE(library.SavePresetAs("My Piano"));
    EXPECT_EQ(Loaded(), "user presets/My Piano.fxp 1");
    synth.GetParam(kParamTune)->Set(442);
    EXPECT_TRUE(library.SavesInPlace(library.CurrentName()));
    // The current preset is now the user's own, so saving under its name writes that file; the
    // reload below reads 442 Hz back from the disk.
    ASSERT_TRUE(library.SavePresetAs(library.CurrentName()));
    EXPECT_FALSE(fs::exists(own + "Grand.fxp"));
    EXPECT_TRUE(ReadFile(preset) == before);
    ASSERT_TRUE(library.LoadPresetFile(own + "My Piano.fxp"));
    EXPECT_EQ(Loaded(), "user presets/My Piano.fxp 2");
  }
}

TEST_F(Presets, UnderItsOwnNameTheLoadedFileItselfIsSaved) {
  Make(own + "Bass 1.fxp", 1);
  // If the # were dropped, as the ! of One! is, this name would hit Bass 1.fxp. The name of the
  // loaded preset has to lead back to its own file.
  Make(own + "Bass #1.fxp", 2);
  const std::string other = ReadFile(own + "Bass 1.fxp");
  ASSERT_TRUE(library.LoadPresetFile(own + "Bass #1.fxp"));
  EXPECT_TRUE(library.SavesInPlace("Bass #1"));
  ASSERT_TRUE(library.SavePresetAs("Bass #1"));
  EXPECT_EQ(Loaded(), "user presets/Bass #1.fxp 2");
  EXPECT_TRUE(ReadFile(own + "Bass 1.fxp") == other);

  Make(presets + "Factory.fxp", 3);
  ASSERT_TRUE(library.LoadPresetFile(presets + "Factory.fxp"));
  EXPECT_FALSE(library.SavesInPlace("Factory")) << "somebody has to ask first";
}

TEST_F(Presets, AStateMayNameAnyFileAndNothingHappensToIt) {
  const ScratchFolder outside;
  for (const std::string& path : {outside / "thesis.fxp", outside / "key"}) {
    WriteFile(path, "secret");
    library.SetCurrentPresetPath(path);
    EXPECT_FALSE(library.RenamePreset(path, "x"));
    EXPECT_FALSE(library.DeletePreset(path));
    EXPECT_EQ(library.DeletePresetFolder(PresetLibrary::GetPresetFolder(path)), 0);
    // In the first round this is the very name of the current path, where a user preset would be
    // saved in place. A path outside the presets folders gets a new file in user presets instead.
    ASSERT_TRUE(library.SavePresetAs("thesis"));
    EXPECT_EQ(Loaded(), "user presets/thesis.fxp 0");
    EXPECT_EQ(ReadFile(path), "secret");
  }
}

TEST_F(Presets, InALinkedFolderAreTheUsersToo) {
  const ScratchFolder cloud;
  Make(cloud / "a.fxp", 1);
  fs::create_directories(own);
  fs::create_directory_symlink(cloud.Path(), own + "Cloud");
  ASSERT_TRUE(library.LoadPresetFile(own + "Cloud/a.fxp"));
  EXPECT_TRUE(library.RenamePreset(own + "Cloud/a.fxp", "b"));
  EXPECT_TRUE(library.SavePresetAs("c"));
  EXPECT_EQ(Loaded(), "user presets/Cloud/c.fxp 1");
  EXPECT_TRUE(library.DeletePreset(own + "Cloud/b.fxp"));
  EXPECT_TRUE(fs::exists(cloud / "c.fxp"));
  const std::string name = fs::path(cloud.Path()).filename();
  // As text, Cloud/.. cancels out and the path seems to stay in user presets. The system follows
  // the link first, so .. is the folder above the real one and the path does reach c.fxp. It is
  // refused for its way, not for a missing file.
  EXPECT_FALSE(library.DeletePreset(own + "Cloud/../" + name + "/c.fxp")) << "leads out";
}

// Or it writes back what it remembers.
TEST_F(Presets, AreToldToTheHost) {
  Make(own + "a.fxp", 5);
  host.calls.clear();
  ASSERT_TRUE(library.LoadPresetFile(own + "a.fxp"));
  EXPECT_EQ(host.calls, (std::vector<TestHost::Call>{{TestHost::Call::ParametersChanged}}));
}

TEST_F(Presets, ARefusedFileChangesNothing) {
  Make(own + "a.fxp", 1);
  ASSERT_TRUE(library.LoadPresetFile(own + "a.fxp"));
  synth.stateModified = true;
  iplug::ByteChunk nonsense;
  nonsense.Put(1);
  WriteFxpFile(own + "b.fxp", "b", nonsense);
  WriteFile(own + "c.fxp", "CcnK");
  // A proper file around a state of one number, a file that ends after its first four bytes, no
  // file, and the folder itself.
  for (const char* name : {"b.fxp", "c.fxp", "missing.fxp", ""}) {
    EXPECT_FALSE(library.LoadPresetFile(own + name));
    EXPECT_EQ(Loaded(), "user presets/a.fxp 1");
    EXPECT_TRUE(synth.stateModified);
  }
}

TEST_F(Presets, AFullDiskLeavesTheOldOne) {
  Make(own + "a.fxp", 1);
  ASSERT_TRUE(library.LoadPresetFile(own + "a.fxp"));
  const std::string before = ReadFile(own + "a.fxp");
  synth.stateModified = true;
  {
    // The disk is full only while this object lives; the braces end it before the files are looked
    // at.
    const FullDisk full(1000);
    EXPECT_FALSE(library.SavePresetAs("a"));
    EXPECT_FALSE(library.ExportPresetArchive(user / "a.zip", own + "a.fxp"));
  }
  EXPECT_TRUE(ReadFile(own + "a.fxp") == before);
  EXPECT_TRUE(synth.stateModified);
  EXPECT_FALSE(fs::exists(user / "a.zip"));
  ASSERT_TRUE(library.ExportPresetArchive(user / "a.zip", own + "a.fxp"));
  {
    const FullDisk full(1000);
    std::string problem;
    EXPECT_FALSE(library.ImportZipArchive(user / "a.zip", &problem));
    EXPECT_TRUE(problem.starts_with("a.fxp: it could not be kept.")) << problem;
  }
  // The failed import has neither loaded anything nor left a part of a file.
  EXPECT_EQ(Loaded(), "user presets/a.fxp 1");
  EXPECT_FALSE(fs::exists(presets + "imported/a.fxp"));
}

TEST_F(Presets, TheNextOneIsTheNextThatLoads) {
  Make(own + "1.fxp", 1);
  WriteFile(own + "2.fxp", "damaged");
  Make(own + "3.fxp", 3);
  WriteFile(own + "4.fxp", "damaged");
  // An archive under a preset's name, which has to be skipped like the damaged ones.
  ASSERT_TRUE(library.ExportPresetArchive(own + "2b.fxp", own + "1.fxp"));
  library.Rescan();
  library.LoadPreviousPreset();
  EXPECT_EQ(Loaded(), " 0");
  // From 1 the step goes over 2 and 2b to 3. After 3 only the damaged 4 is left, so 3 stays: the
  // search doesn't start over at the first.
  for (const char* loaded :
       {"user presets/1.fxp 1", "user presets/3.fxp 3", "user presets/3.fxp 3"}) {
    library.LoadNextPreset();
    EXPECT_EQ(Loaded(), loaded);
  }
  for (int i = 0; i < 2; ++i) {
    library.LoadPreviousPreset();
    EXPECT_EQ(Loaded(), "user presets/1.fxp 1");
  }
}

TEST_F(Presets, AreImported) {
  const ScratchFolder folder;
  const std::string identifier = "01234567-89ab-cdef-0123-456789abcdef";
  Make(folder / "My Lead.fxp", 1);
  // Without an ending the name comes from inside the file, where Make wrote My Lead.
  fs::rename(folder / "My Lead.fxp", folder / identifier);
  Make(folder / "Init.fxp", 2);
  // With .fxp the file's own name counts, and the Init inside is passed over.
  fs::rename(folder / "Init.fxp", folder / (identifier + ".fxp"));
  Make(folder / "X.FXP", 3);
  Make(folder / "sub/Y.fxp", 4);
  WriteFile(folder / "notes.txt", "no preset, but longer than a header: " + std::string(60, ' '));

  EXPECT_TRUE(library.ImportPresetFile(folder / identifier));
  EXPECT_EQ(Loaded(), "imported/My Lead.fxp 1");
  EXPECT_TRUE(library.ImportPresetFile(folder / (identifier + ".fxp")));
  EXPECT_EQ(Loaded(), "imported/" + identifier + ".fxp 2");
  EXPECT_TRUE(library.ImportPresetFile(folder / "X.FXP"));
  // Only .fxp in small letters is taken for an ending, so X.FXP gets another.
  EXPECT_EQ(Loaded(), "imported/X.FXP.fxp 3");
  EXPECT_FALSE(library.ImportPresetFile(folder / "notes.txt"));
  EXPECT_FALSE(library.ImportPresetFile(folder / "missing.fxp"));
  // Names in .fxp are collected, subfolders included: the identifier's file and sub/Y.fxp. The
  // first is already there with the same contents, so 4 presets remain in all.
  EXPECT_EQ(library.ImportPresetFolder(folder.Path()), 2);
  EXPECT_EQ(Loaded(), "imported/Y.fxp 4");
  EXPECT_EQ(library.CountPresets(), 4);
  EXPECT_EQ(library.ImportPresetFolder(folder / "missing"), 0);
}

TEST_F(Presets, AFolderOfManyWithOneNameIsImportedWhole) {
  // 100 to 249 have three digits each, so the files agree in name and size and differ only in
  // their bytes. Neither name nor size may pass two of them for the same.
  constexpr int kFirst = 100, kPresets = 150;  // all of one size
  const ScratchFolder folder;
  for (int i = kFirst; i < kFirst + kPresets; ++i) {
    fs::create_directories(folder / std::to_string(i));
    WriteFile(folder / (std::to_string(i) + "/a.fxp"), std::to_string(i));
  }
  EXPECT_EQ(library.ImportPresetFolder(folder.Path()), kPresets);
  EXPECT_EQ(library.CountPresets(), kPresets);
}

TEST_F(Presets, AnImportReplacesNoOther) {
  const ScratchFolder mine, theirs;
  Make(mine / "Bass.fxp", 1);
  Make(theirs / "Bass.fxp", 2);
  const std::string archive = theirs / "pack.zip";
  ASSERT_TRUE(library.ExportPresetArchive(archive, theirs / "Bass.fxp"));
  EXPECT_TRUE(library.ImportPresetFile(mine / "Bass.fxp"));
  // The first round finds Bass taken by other contents and moves on to Bass_2. After that the same
  // contents are found there and loaded, whether they come from a file or an archive.
  for (int i = 0; i < 2; ++i) {  // the same again needs no new place
    EXPECT_TRUE(library.ImportPresetFile(theirs / "Bass.fxp"));
    EXPECT_EQ(Loaded(), "imported/Bass_2.fxp 2");
    EXPECT_TRUE(library.ImportZipArchive(archive));
    EXPECT_EQ(Loaded(), "imported/Bass_2.fxp 2");
  }
  EXPECT_TRUE(library.ImportPresetFile(mine / "Bass.fxp"));
  EXPECT_EQ(Loaded(), "imported/Bass.fxp 1");
}

TEST_F(Presets, AreRenamedWhereTheyLie) {
  Make(own + "a.fxp", 1);
  Make(own + "b.fxp", 2);
  ASSERT_TRUE(library.LoadPresetFile(own + "a.fxp"));
  EXPECT_FALSE(library.RenamePreset(own + "a.fxp", ""));
  EXPECT_FALSE(library.RenamePreset(own + "missing.fxp", "c"));
  // The folder part is dropped: b becomes c.fxp in the same folder, and the loaded a is untouched.
  EXPECT_TRUE(library.RenamePreset(own + "b.fxp", "../c"));
  EXPECT_EQ(Loaded(), "user presets/a.fxp 1");
  // The c.fxp that came from b is replaced: the tree shows a single c, and loading it gives the
  // tuning of a.
  EXPECT_TRUE(library.RenamePreset(own + "a.fxp", "c"));
  EXPECT_EQ(Loaded(), "user presets/c.fxp 1");
  EXPECT_EQ(Tree(library.Entries()), "user presets(c) imported()");
  EXPECT_TRUE(library.LoadPresetFile(own + "c.fxp"));
  EXPECT_EQ(Loaded(), "user presets/c.fxp 1");
}

TEST_F(Presets, AfterADeletionANeighbourPlays) {
  Make(own + "1.fxp", 1);
  Make(own + "2.fxp", 2);
  Make(own + "3.fxp", 3);
  Make(presets + "Factory.fxp", 4);
  // Make writes past the library, so a scan has to tell it of the neighbours.
  library.Rescan();
  ASSERT_TRUE(library.LoadPresetFile(own + "1.fxp"));
  ASSERT_TRUE(library.DeletePreset(own + "1.fxp"));
  EXPECT_EQ(Loaded(), "user presets/2.fxp 2");
  ASSERT_TRUE(library.LoadPresetFile(own + "3.fxp"));
  // After 3 the list goes on with Factory, outside user presets; the one before is chosen instead.
  ASSERT_TRUE(library.DeletePreset(own + "3.fxp"));
  EXPECT_EQ(Loaded(), "user presets/2.fxp 2") << "the next one came with the instrument";
  ASSERT_TRUE(library.DeletePreset(presets + "Factory.fxp"));
  EXPECT_EQ(Loaded(), "user presets/2.fxp 2");
  EXPECT_FALSE(library.DeletePreset(own + "3.fxp"));
  EXPECT_FALSE(library.DeletePreset(""));
}

TEST_F(Presets, AWholeFolderIsDeleted) {
  const std::string imported = presets + "imported/";
  Make(own + "1.fxp", 1);
  Make(own + "sub/2.fxp", 2);
  Make(imported + "3.fxp", 3);
  Make(imported + "Bank/4.fxp", 4);
  WriteFile(imported + "Bank/notes.txt", "");
  library.Rescan();
  ASSERT_TRUE(library.LoadPresetFile(imported + "Bank/4.fxp"));
  // The result counts presets, not files: notes.txt goes with the folder, yet it is 1.
  EXPECT_EQ(library.DeletePresetFolder(PresetLibrary::GetPresetFolder(imported + "Bank/4.fxp")), 1);
  EXPECT_FALSE(fs::exists(imported + "Bank"));
  EXPECT_EQ(Loaded(), "imported/3.fxp 3");
  // user presets itself stays, and so does sub with its preset: only what lies directly in the
  // folder goes.
  EXPECT_EQ(library.DeletePresetFolder(own), 1);
  EXPECT_EQ(Tree(library.Entries()), "user presets(sub(2)) imported(3)");

  EXPECT_EQ(library.DeletePresetFolder(own + "sub/"), 1);
  EXPECT_EQ(library.DeletePresetFolder(imported), 1);
  EXPECT_EQ(Loaded(), " 0") << "nothing is left: the start preset";
  // imported is emptied but kept, while Bank above was removed with its folder.
  EXPECT_TRUE(fs::is_directory(imported));
  EXPECT_EQ(library.DeletePresetFolder(imported), 0);
  EXPECT_EQ(library.DeletePresetFolder(""), 0);
}

}  // namespace
}  // namespace zarvine
