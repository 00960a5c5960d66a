#pragma once

#include <cstdint>
#include <functional>
#include <istream>
#include <string_view>
#include <vector>

#include "framework/os/ScriptFields.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/TestHost.h"

using iplug::ReadScriptLines;
using iplug::ScriptError;
using iplug::ScriptFields;
using iplug::ScriptFile;

// What a script asks for, read whole and checked before anything is rendered.
struct RenderScript {
  bool effects = false;  // the effects edition plays, not the instrument
  bool begun = false;    // a command was read
  double rate = 48000;
  int block = 256;
  int64_t frames = 0;
  bool allChannels = false;
  ScriptFile out, load, save, input, parameters, song;
  std::string preset;  // lines of a preset's text
  std::vector<std::function<void(zarvine::ProjectSnapshot&)>> arrangement;  // what is added to it
  std::vector<ScriptFile> clips;                                            // that it needs
  // In the order of the lines. Each hands its event to the host before the first block.
  std::vector<std::function<void(TestHost&)>> events;
};

// One command a line; empty lines and those that begin with # are skipped. Throws ScriptError.
//
//   edition effects                 the first line: the effects edition plays, which has no
//                                   samples, videos, arrangement and texts of presets
//   frames N                        length; must be there, unless `song` is all that is wanted
//   rate 48000, block 256           sample rate and block size
//   channels master | all           what `out` holds: the first 2 channels (default) or all 20
//   out FILE                        WAV of 32-bit floats
//   load FILE, save FILE            saved state, or a preset (".fxp", or the text ".txt"): restored
//                                   first, written after the last frame
//   preset LINE                     a line of a preset's text (persistence/presets/PresetText.h):
//                                   changes what was loaded. "preset Cutoff 1 = 1800 Hz"
//   input FILE                      sound of the same rate for the main input, then silence
//   parameters FILE                 index, name, unit and value's text of each, after the last
//                                   frame
//   tempo BPM [at FRAME]            what the host reports; without it the host tells no time
//   param INDEX VALUE [at FRAME]    in the parameter's own unit
//   normalized INDEX VALUE [at FRAME]    as 0..1
//   sample OSC FILE                 a sound for oscillator 0 to 7, which then plays it
//   video OSC FILE                  shows that film for the oscillator's sample, or plays the film
//   midi FRAME STATUS DATA1 [DATA2]      any channel message, decimal or 0x
//   note FRAME KEY VELOCITY LENGTH       on channel 1, ends LENGTH frames later
//
// The arrangement, in beats. Its tracks are 0 to 7 for the oscillators and 8 for global automation;
// it is as long as what it holds, at least 16 beats.
//   score TRACK BEAT LENGTH KEY VELOCITY
//   automate TRACK TARGET BEAT VALUE     a point, 0..1, for parameter TARGET; -4 is pitch bend, -5
//                                        the modulation wheel
//   clip BEAT LENGTH FILE                a sound on the first audio track after "MIC SC"
//   loop FROM TO
//   play [BEAT] [at FRAME], stop [at FRAME]
//   song FILE                            renders the loop, or all, before the first frame: WAV, or
//                                        MP4 with pictures
//
// Sounds are files of any usual format, videos too. The order of lines matters only among events of
// one frame, where note ends come first. Without `at` a command holds before the first block, with
// it from the start of the block that contains the frame. MIDI sounds at its own frame.
RenderScript ReadScript(std::istream& text);

// One of these lines in another script; false: there is none of this name.
bool ReadRenderLine(std::string_view command, ScriptFields& fields, RenderScript& script);

// All that has to happen before the first block. The arrangement's lines add to `project`.
void Prepare(const RenderScript& script, TestHost& host, zarvine::Zarvine& synth,
             zarvine::ProjectSnapshot project = {});
// The same for the effects edition.
void Prepare(const RenderScript& script, TestHost& host, fxedition::ZarvineFX& effects);
// What is written after the last frame.
void SaveState(const ScriptFile& file, iplug::PluginBase& plugin);
void WriteParameters(const ScriptFile& file, const iplug::PluginBase& plugin);
