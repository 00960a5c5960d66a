#include "framework/core/PluginConfig.h"

#include <cstdlib>
#include <numeric>
#include <sstream>

namespace iplug {

std::vector<int> PluginConfig::Buses(bool input) const {
  const size_t dash = channelIO.find('-');
  std::istringstream side(input ? channelIO.substr(0, dash) : channelIO.substr(dash + 1));
  std::vector<int> buses;
  for (std::string channels; std::getline(side, channels, '.');) {
    buses.push_back(std::atoi(channels.c_str()));
  }
  return buses;
}

int PluginConfig::ChannelCount(bool input) const {
  const std::vector<int> buses = Buses(input);
  return std::accumulate(buses.begin(), buses.end(), 0);
}

}  // namespace iplug
