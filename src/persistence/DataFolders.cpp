// The folders of presets, samples and recordings.
#include "persistence/DataFolders.h"

#include <filesystem>
#include <vector>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"
#include "media/SampleFolders.h"
#include "persistence/FolderSync.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr char kFactoryPresets[] = "/Factory Presets", kFactorySamples[] = "/Factory Samples",
               kSawTableFile[] = "/Zarvine_AWTables.bin";

// Recordings once lay among the samples. One whose name is taken stays there.
void MoveRecordings(const std::string& samples, const std::string& recorded) {
  std::error_code error;
  std::vector<std::string> names;
  for (fs::directory_iterator entry(samples, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    const std::string name = entry->path().filename().string();
    std::error_code unreadable;
    if ((name.starts_with("record_") || name.starts_with("sample_key_")) &&
        entry->is_regular_file(unreadable)) {
      names.push_back("/" + name);
    }
  }
  for (const std::string& name : names) {
    if (!fs::exists(recorded + name, error) && !error) {
      fs::rename(samples + name, recorded + name, error);
    }
  }
}

// Where the factory content may lie when it isn't installed.
std::vector<std::string> ResourceFolders() {
  std::vector<std::string> folders;
  if (const std::string module = iplug::ModuleFolder(); !module.empty()) {
    folders = {module, module + "/resources"};
  }
  std::error_code error;
  const fs::path current = fs::current_path(error);
  if (!error) {
    folders.push_back(current / "resources");
    folders.push_back(current.parent_path() / "resources");
  }
  return folders;
}

}  // namespace

std::string GetUserDataFolder() {
  const std::string data = iplug::UserDataFolder();
  return data.empty() ? "" : data + "/Zarvine";
}

std::string GetFactoryContentFolder() {
  return iplug::CommonDataFolder() + "/Quendry/Zarvine/Factory Content";
}

std::string FindResourceFile(const std::string& name) {
  for (const std::string& folder : {std::string("resources"), std::string("../resources"),
                                    std::string("../../resources"), GetFactoryContentFolder()}) {
    const std::string path = folder + "/" + name;
    std::error_code error;
    if (fs::exists(path, error)) return path;
  }
  return "";
}

// Ends at the first folder that can't be made: the rest would fail like it.
void Zarvine::SetupDataFolders() {
  const std::string data = GetUserDataFolder();
  if (data.empty()) return;
  std::error_code error;
  for (const char* folder : {"/presets/user presets", "/presets/imported", "/Imported Samples",
                             "/Recorded", "/Samples", "/User Samples"}) {
    fs::create_directories(data + folder, error);
    if (error) return;
    if (IsStandalone()) iplug::RemoveAbandonedFiles(data + folder);
  }
  if (IsStandalone()) iplug::RemoveAbandonedFiles(data);
  MoveRecordings(data + "/Samples", data + "/Recorded");
  if (!fs::exists(data + "/settings.ini", error) && !error) WriteSettingsFile();
}

// Without installed factory content the user gets a copy of what lies beside the program.
void Zarvine::ResolveResourcePaths() {
  const std::string factory = GetFactoryContentFolder(), data = GetUserDataFolder();
  std::error_code error;
  const bool installed = fs::is_directory(factory + kFactoryPresets, error) &&
                         fs::is_directory(factory + kFactorySamples, error) &&
                         iplug::IsFile(factory + kSawTableFile);
  if (installed || data.empty()) return;
  for (const std::string& folder : ResourceFolders()) {
    SyncFolderRecursive(folder + kFactoryPresets, data + "/presets");
    SyncFolderRecursive(folder + kFactorySamples, data + "/Samples");
    CopyFileIfChanged(folder + kSawTableFile, data + kSawTableFile);
  }
}

void Zarvine::FindSampleFolders() {
  const std::string data = GetUserDataFolder(),
                    installed = GetFactoryContentFolder() + kFactorySamples;
  std::error_code error;
  sampleFolders.recorded = data + "/Recorded";
  sampleFolders.samples = fs::is_directory(installed, error) ? installed : data + "/Samples";
  sampleFolders.userSamples = data + "/User Samples";
  sampleFolders.importedSamples = data + "/Imported Samples";
}

}  // namespace zarvine
