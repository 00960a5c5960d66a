#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "framework/os/Files.h"
#include "support/ScratchFolder.h"

// The data folders of a user who starts the instrument for the first time. Plug-ins made while it
// lives use them, and none reads or writes what belongs to the person at the computer.
class UserFolder {
 public:
  UserFolder() {
    setenv("XDG_DATA_HOME", mScratch.Path().c_str(), 1);
    setenv("XDG_DATA_DIRS", (mScratch / "all users").c_str(), 1);
    std::filesystem::create_directories(mScratch / "all users/Quendry");  // nothing is installed
  }
  ~UserFolder() {
    setenv("XDG_DATA_HOME", mHomeBefore.c_str(), 1);
    setenv("XDG_DATA_DIRS", mSharedBefore.c_str(), 1);
  }
  UserFolder(const UserFolder&) = delete;
  UserFolder& operator=(const UserFolder&) = delete;

  std::string operator/(const std::string& name) const { return mScratch / "Zarvine/" + name; }
  std::string FactoryContent() const {
    return mScratch / "all users/Quendry/Zarvine/Factory Content";
  }

 private:
  static std::string Variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
  }

  const std::string mHomeBefore = Variable("XDG_DATA_HOME");
  const std::string mSharedBefore = Variable("XDG_DATA_DIRS");
  const ScratchFolder mScratch;
};

inline void WriteFile(const std::string& path, std::string_view content) {
  std::filesystem::create_directories(std::filesystem::path(path).parent_path());
  std::filesystem::remove(path);  // some volumes wait for the disk when a file is overwritten
  if (!(std::ofstream(path, std::ios::binary) << content)) {
    throw std::runtime_error("can't write " + path);
  }
}
inline std::string ReadFile(const std::string& path) {
  std::string content;
  iplug::ReadWholeFile(path, content);
  return content;
}
