#pragma once

#include <cstdint>

namespace zarvine {

class Editor;

// Brings to the screen what changes elsewhere: with every tick of 20 ms while the editor is open.
// It never takes the engine lock, and asks only for drawings of what moved.
class EditorIdle {
 public:
  explicit EditorIdle(Editor& owner) : mEditor(owner) {}
  void Tick();

 private:
  Editor& mEditor;
};

}  // namespace zarvine
