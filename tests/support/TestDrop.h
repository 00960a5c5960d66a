/*
 * Offers drop data from a map of format names to contents; a missing format gives nullopt, while
 * an empty content still counts as offered.
 */
#pragma once

#include <map>
#include <optional>
#include <string>

#include "framework/graphics/DropTarget.h"

// What another program would offer.
struct TestDrop : iplug::igraphics::DropOffer {
  std::map<std::string, std::string> formats;

  std::optional<std::string> Get(const std::string& format) const override {
    const auto found = formats.find(format);
    return found == formats.end() ? std::nullopt : std::optional(found->second);
  }
};
