#pragma once

namespace iplug::igraphics {
class IControl;
}

namespace zarvine {

class ForwardingKeyboardControl;

// Controls of the open editor that other code works with. The editor owns them; all are null while
// it is closed. UI thread.
struct EditorControls {
  iplug::igraphics::IControl* mainPanel = nullptr;  // behind everything
  ForwardingKeyboardControl* keyboard = nullptr;
};

}  // namespace zarvine
