#pragma once

namespace iplug::igraphics {

// What a PlatformWindow may know besides, when it stands in a host's window.
struct HostedWindow {
  // As if it were closed: it is neither minimised nor on another desktop. Asks the display.
  virtual bool IsHiddenByHost() const = 0;

 protected:
  ~HostedWindow() = default;
};

}  // namespace iplug::igraphics
