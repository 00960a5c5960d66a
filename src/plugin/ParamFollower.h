#pragma once

namespace zarvine {

// The open editor, which shows parameters in more places than the controls bound to them. UI
// thread.
class ParamFollower {
 public:
  virtual ~ParamFollower() = default;
  virtual void OnParamChanged(int param, bool byUser) = 0;
  virtual void OnGesture(int param, bool begins) = 0;  // such as the drag of a knob
};

}  // namespace zarvine
