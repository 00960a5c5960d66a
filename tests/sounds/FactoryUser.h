/*
 * Points XDG_DATA_DIRS at the share folder beside the module's own folder, so create one before
 * the plugin that is to find the factory content.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "framework/os/Folders.h"
#include "support/UserFolder.h"

// A user who finds what the build has made.
struct FactoryUser {
  // share is already set when this body runs.
  FactoryUser() { setenv("XDG_DATA_DIRS", share.c_str(), 1); }

  const UserFolder user;
  const std::string share = std::filesystem::path(iplug::ModuleFolder()).parent_path() / "share";
  const std::string content = share + "/Quendry/Zarvine/Factory Content";
  const std::string presets = content + "/Factory Presets", samples = content + "/Factory Samples";
};
