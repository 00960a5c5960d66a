#pragma once

namespace iplug {

// What the host tells with a block. A host without time gives none at all (a null pointer).
struct HostTime {
  double tempo = 120;        // beats per minute
  double beatPosition = -1;  // quarter notes at the block's start
  int numerator = 4, denominator = 4;
  bool playing = false;
};

// What a plug-in asks of its host. UI thread.
struct HostLink {
  virtual ~HostLink() = default;
  virtual void BeginEdit(int /*param*/) {}
  virtual void PerformEdit(int /*param*/, double /*normalised*/) {}
  virtual void EndEdit(int /*param*/) {}
  virtual void ParametersChanged() {}  // any of them, read them all again
  virtual void StateChanged() {}       // there is something to save, though no parameter moved
  virtual bool RequestResize(int /*pixelWidth*/, int /*pixelHeight*/) { return false; }
  virtual void EditorResized() {}  // or scaled, whoever wanted it
  virtual void RestartAudio() {}
};

}  // namespace iplug
