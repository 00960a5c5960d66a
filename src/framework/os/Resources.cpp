#include "framework/os/Resources.h"

#include <filesystem>
#include <map>
#include <mutex>
#include <string>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"
#include "framework/os/Text.h"

namespace iplug {

// Written by the CMake function add_resources; the last entry has no name.
struct LinkedResource {
  const char* name;
  const uint8_t* first;
  const uint8_t* last;  // exclusive
};
extern "C" const LinkedResource zarvineLinkedResources[];

namespace {

// Compares with the names in the folder, so a name can't lead out of it.
std::string FindBesideModule(const std::string& lowerName) {
  const std::string module = ModuleFolder();
  if (module.empty()) return {};
  std::error_code error;
  for (std::filesystem::directory_iterator entry(module + "/resources", error), end;
       !error && entry != end; entry.increment(error))
    if (ToLowerAscii(entry->path().filename().string()) == lowerName) return entry->path().string();
  return {};
}

}  // namespace

std::optional<std::span<const uint8_t>> FindResource(std::string_view name) {
  static std::mutex lock;
  static std::map<std::string, std::string> files;  // content by name; "" = no such file
  const std::string lowerName = ToLowerAscii(name);

  std::lock_guard guard(lock);
  auto [file, isNew] = files.try_emplace(lowerName);
  if (isNew) {
    const std::string path = FindBesideModule(lowerName);
    if (!path.empty()) ReadWholeFile(path, file->second);
  }
  if (!file->second.empty())
    return std::span(reinterpret_cast<const uint8_t*>(file->second.data()), file->second.size());

  for (const LinkedResource* r = zarvineLinkedResources; r->name; ++r)
    if (ToLowerAscii(r->name) == lowerName) return std::span(r->first, r->last);
  return {};
}

}  // namespace iplug
