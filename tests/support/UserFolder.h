#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "framework/os/Files.h"
#include "support/ScratchFolder.h"

// The data folder of a user who starts the instrument for the first time. Plug-ins made while it
// lives use it.
class UserFolder {
 public:
  UserFolder() {
    setenv("XDG_DATA_HOME", mScratch.Path().c_str(), 1);
    setenv("XDG_DATA_DIRS", (mScratch / "all users").c_str(), 1);
  }
  ~UserFolder() {
    setenv("XDG_DATA_HOME", mHome.c_str(), 1);
    setenv("XDG_DATA_DIRS", mShared.c_str(), 1);
  }

  std::string operator/(const std::string& name) const { return mScratch / "Zarvine/" + name; }
  std::string FactoryContent() const {
    return mScratch / "all users/Quendry/Zarvine/Factory Content";
  }

 private:
  const std::string mHome = std::getenv("XDG_DATA_HOME"), mShared = std::getenv("XDG_DATA_DIRS");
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
