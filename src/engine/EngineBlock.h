#pragma once

namespace zarvine {

// What every engine is told about the coming block, before its notes and LFOs move.
struct EngineBlock {
  int frames = 0;
  double beatPosition = 0;  // quarter notes at the first frame; runs on while the transport stands
  double tempo = 120;       // beats a minute; 0 or less keeps the last one
  bool transportRunning = false;
  double swing = 0;              // "Master Swing", 0..1
  int scaleRoot = 0, scale = 0;  // see SnapKeyToScale
  bool stepsDue = true;          // see OscillatorState
  bool rests = true;             // no oscillator sounds before its first frame
};

// Where the song goes on at another place within a block, because its loop ends or it jumps.
struct SongTurn {
  int frame = -1;  // -1: nowhere
  double beat = 0;
  bool isJump = false;
};

}  // namespace zarvine
