#pragma once

#include <cstddef>
#include <cstdint>

// What VST2 hosts and plug-ins have to agree on, byte for byte, on 64-bit Linux: as much of it as
// our modules and the host in the tests need.
//
// The module exports one function, which makes an Effect: a table with numbers that the host reads
// and functions that it calls. All but sound and parameters goes through one function in each
// direction, with a number for what is asked ("opcode") and arguments whose meaning depends on it.
// Parts of it are known only from watching hosts and plug-ins. What isn't sure isn't used: such
// fields are 0, and questions that aren't named here are answered with 0.
namespace iplug::vst2 {

struct Effect;
using Call = int64_t(Effect* effect, int32_t opcode, int32_t index, int64_t value, void* pointer,
                     float number);

struct Effect {
  static constexpr int32_t kMagic = 0x56737450;  // "VstP"
  static constexpr int64_t kHasEditor = 0x1, kReplaces = 0x10, kStateIsBytes = 0x20,
                           kIsInstrument = 0x100, kReplacesDoubles = 0x1000;
  int32_t magic;
  Call* ask;  // the host's questions
  // Old: adds to what the outputs hold, while the two at the end write over it.
  void (*add)(Effect*, float** inputs, float** outputs, int32_t frames);
  void (*setParameter)(Effect*, int32_t param, float normalised);
  float (*getParameter)(Effect*, int32_t param);
  int32_t programs, parameters;
  int32_t inputs, outputs;  // channels
  int64_t flags;
  int64_t unknown1[2];
  int32_t latency;  // frames
  int32_t unknown2[2];
  float one;            // is 1 in other plug-ins
  void *plugin, *host;  // for the use of either
  int32_t id;           // four characters, the first in the highest byte; projects store it
  int32_t version;
  void (*process)(Effect*, float** inputs, float** outputs, int32_t frames);
  void (*processDoubles)(Effect*, double** inputs, double** outputs, int32_t frames);
  int64_t unknown3[8];  // perhaps it ends before
};

// ---- What the host asks of the plug-in ----

constexpr size_t kShortText = 24, kLongText = 64;  // room for one, with the final 0

// `index` is the parameter's, program's or channel's; texts stand at `pointer`. The answer is 0
// where nothing is told.
enum Question : int32_t {
  kClose = 1,           // the last one: deletes the plug-in
  kSetProgramName = 4,  // short texts, as all names and values down to kGetParamName
  kGetProgramName = 5,
  kGetParamLabel = 6,  // the unit
  kGetParamDisplay = 7,
  kGetParamName = 8,
  kSetSampleRate = 10,  // number
  kSetBlockSize = 11,   // value: the longest
  kSwitch = 12,         // value: 1 on, 0 off; rate and block size come while it is off
  kGetEditorSize = 13,  // pointer: to a Rect* that the plug-in sets; 1. Also before it opens
  kOpenEditor = 14,     // pointer: the number of the X11 window to open in; 1 if it did
  kCloseEditor = 15,
  kIdle = 19,              // every 50 ms or so while the editor is open
  kGetState = 23,          // pointer: to a void* that the plug-in sets; how many bytes
  kSetState = 24,          // pointer, value: how many bytes
  kTakeEvents = 25,        // pointer: EventList for the next block; 1
  kCanAutomate = 26,       // 1 or 0
  kSetParamByText = 27,    // 1 if it understood. A null text only asks whether it could
  kGetProgramNameAt = 29,  // 1 if there is one
  kDescribeInput = 33,     // pointer: Pin; 1 if there is one
  kDescribeOutput = 34,
  kGetCategory = 35,    // one of Category
  kGetEffectName = 45,  // long texts; 1
  kGetMaker = 47,
  kGetProduct = 48,
  kGetMakerVersion = 49,
  kCanDo = 51,                // pointer: the name of an ability; 1 yes, 0 don't know, -1 no
  kGetInterfaceVersion = 58,  // kVersion
  kSetPrecision = 77,         // value: 0 floats, 1 doubles; 1 if it can
};

constexpr int64_t kVersion = 2400;  // of the interface
enum Category : int64_t { kEffect = 1, kInstrument = 2 };

// ---- What the plug-in asks of the host ----

enum Request : int32_t {
  kAutomate = 0,          // index, number: the user moves a parameter
  kGetHostVersion = 1,    // 0: no host to work with
  kGetTime = 7,           // value: the flags of what is wanted; a Time*, or 0. During a block
  kResizeEditor = 15,     // index: width, value: height; 1 if it did
  kGetProcessLevel = 23,  // kOffline: the host renders, as slowly as it wants
  kGetHostName = 33,      // pointer: room for a text of 128 bytes
  kUpdateDisplay = 42,    // parameters have changed: the host reads them all again
  kBeginEdit = 43,        // index: the user takes hold of a parameter
  kEndEdit = 44,
};

constexpr int64_t kOffline = 4;

// ---- What they hand over ----

struct Rect {
  int16_t top, left, bottom, right;
};

struct Event {
  static constexpr int32_t kMidi = 1;
  int32_t type;
  int32_t size;  // hosts don't agree on what it counts
  int32_t frame, flags;
};

struct MidiEvent : Event {
  int32_t unknown1[2];
  uint8_t bytes[4];  // status, two of data, 0
  int32_t unknown2;
};

struct EventList {
  int32_t count;
  int64_t unknown;
  // As many pointers follow.
  Event* const* begin() const { return reinterpret_cast<Event* const*>(this + 1); }
  Event* const* end() const { return begin() + count; }
};

// Where the host is in its song. It goes on, but hosts may end here.
struct Time {
  static constexpr int32_t kPlaying = 0x2, kBeatPositionValid = 0x200, kTempoValid = 0x400,
                           kTimeSignatureValid = 0x2000;
  double songFrame, sampleRate, systemTime;
  double beatPosition, tempo;  // quarter notes, and as many a minute
  double barPosition, loopStart, loopEnd;
  int32_t numerator, denominator;
  int32_t unknown[3];
  int32_t flags;  // what holds
};

// One channel.
struct Pin {
  char name[64];
  int32_t flags, arrangement;
  char shortName[8];
};

// ---- The layout ----

static_assert(offsetof(Effect, ask) == 8 && offsetof(Effect, getParameter) == 32 &&
              offsetof(Effect, programs) == 40 && offsetof(Effect, flags) == 56 &&
              offsetof(Effect, latency) == 80 && offsetof(Effect, one) == 92 &&
              offsetof(Effect, plugin) == 96 && offsetof(Effect, id) == 112 &&
              offsetof(Effect, process) == 120 && offsetof(Effect, unknown3) == 136);
static_assert(sizeof(Rect) == 8);
static_assert(sizeof(Event) == 16 && offsetof(Event, frame) == 8);
static_assert(sizeof(MidiEvent) == 32);
static_assert(sizeof(EventList) == 16);
static_assert(offsetof(Time, tempo) == 32 && offsetof(Time, numerator) == 64 &&
              offsetof(Time, flags) == 84);
static_assert(sizeof(Pin) == 80 && offsetof(Pin, flags) == 64 && offsetof(Pin, shortName) == 72);

}  // namespace iplug::vst2
