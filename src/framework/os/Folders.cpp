/*
 * Looks up folders through environment variables, the password database, the dynamic linker and
 * the file system. Nothing is kept between calls, so a changed environment shows at the next one.
 * CommonDataFolder ties the others together: it lines up candidates in order of preference and
 * takes the first that passes its test on the disk. Failures come back as values rather than
 * exceptions of the file system, since its calls here take an error_code.
 */
#include "framework/os/Folders.h"

#include <dlfcn.h>
#include <link.h>
#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string_view>
#include <vector>

namespace iplug {

namespace fs = std::filesystem;

namespace {

// A lone "/" keeps its slash: "/usr/share//" becomes "/usr/share", but the root doesn't become "".
std::string WithoutTrailingSlash(std::string path) {
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

// A folder named by the environment; "" when it is not set, or relative and thus to be ignored.
std::string FolderFromEnvironment(const char* name) {
  const char* path = std::getenv(name);
  return path && path[0] == '/' ? WithoutTrailingSlash(path) : "";
}

std::vector<std::string> SharedDataFolders() {
  const char* listed = std::getenv("XDG_DATA_DIRS");
  std::string_view rest = listed && listed[0] ? listed : "/usr/local/share:/usr/share";
  std::vector<std::string> folders;
  while (!rest.empty()) {
    // Without a further colon find gives npos, which min turns into the rest of the list. Empty
    // and relative entries are dropped: "/a::b" yields only "/a".
    const size_t end = std::min(rest.find(':'), rest.size());
    if (rest[0] == '/') folders.push_back(WithoutTrailingSlash(std::string(rest.substr(0, end))));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return folders;
}

}  // namespace

std::string HomeFolder() {
  if (const std::string home = FolderFromEnvironment("HOME"); !home.empty()) return home;
  // The record belongs to the C library and a later call may overwrite it, so the path is copied
  // at once.
  const passwd* user = getpwuid(getuid());
  return user && user->pw_dir ? WithoutTrailingSlash(user->pw_dir) : "";
}

std::string UserDataFolder() {
  const std::string chosen = FolderFromEnvironment("XDG_DATA_HOME");
  if (!chosen.empty()) return chosen;
  const std::string home = HomeFolder();
  return home.empty() ? "" : home + "/.local/share";
}

std::string CommonDataFolder(const std::string& moduleFolder) {
  std::vector<std::string> folders = SharedDataFolders();
  // What was built, or installed with a prefix of its own: a VST3 module lies five folders deep
  // there.
  for (fs::path above = moduleFolder; above.has_relative_path(); above = above.parent_path()) {
    // "/opt/q" yields "/opt/q/share" and "/opt/share"; the loop ends at the root, and an empty
    // module folder adds nothing.
    folders.push_back(above / "share");
  }
  folders.push_back(UserDataFolder());
  std::error_code error;
  for (const std::string& folder : folders) {
    if (!folder.empty() && fs::is_directory(folder + "/Quendry", error)) return folder;
  }
  return "/usr/local/share";
}

std::string ModuleFolder() {
  Dl_info info{};
  link_map* module = nullptr;
  // An address inside this very function makes the linker name the module that contains this code,
  // not the host that loaded it.
  const void* here = reinterpret_cast<const void*>(&ModuleFolder);
  if (!dladdr1(here, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP)) return "";
  // The program itself has no name in the link map.
  const bool isProgram = !module || !module->l_name || !module->l_name[0];
  std::error_code error;
  // Resolves symbolic links, so a linked plug-in leads to the folder where its file really lies.
  const fs::path file = fs::canonical(isProgram ? "/proc/self/exe" : module->l_name, error);
  return error ? "" : file.parent_path().string();
}

std::string TempFolder() {
  std::error_code error;
  const fs::path folder = fs::temp_directory_path(error);
  return error ? "" : WithoutTrailingSlash(folder.string());
}

}  // namespace iplug
