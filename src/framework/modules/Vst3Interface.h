#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>

// What VST3 hosts and plug-ins have to agree on, byte for byte, on 64-bit Linux: as much of it as
// our modules and the host in the tests need.
//
// Both sides are objects that know each other only by tables of methods. The compiler makes such a
// table from the pure virtual methods, in the order of their declaration: so an interface has
// nothing else, no data and no virtual destructor, and no method may be added, left out or moved.
// Names don't matter to the other side. Methods have those of the format's documentation, spelled
// as we do.
//
// A host opens the module, asks its Factory for a plug-in, and talks to that one's parts: Component
// and AudioProcessor make the sound, EditController knows the parameters, View is the editor.
namespace iplug::vst3 {

// ---- What all of it is made of ----

// What most methods return. "Yes" is kOk, too.
using Result = int32_t;
constexpr Result kNoInterface = -1, kOk = 0, kNo = 1, kInvalidArgument = 2, kNotImplemented = 3,
                 kInternalError = 4;

// Names an interface, or a class that a factory makes. Projects store the latter.
struct Id {
  constexpr Id() = default;
  constexpr Id(uint32_t first, uint32_t second, uint32_t third, uint32_t fourth) {
    uint8_t* byte = bytes;
    for (const uint32_t word : {first, second, third, fourth}) {
      for (int shift = 24; shift >= 0; shift -= 8) *byte++ = uint8_t(word >> shift);
    }
  }
  bool operator==(const Id&) const = default;
  uint8_t bytes[16]{};
};

using Text = char16_t[128];  // UTF-16, with a final 0

// The base of all interfaces. An object lives as long as somebody holds a reference: who makes it
// or is handed it has one, who is only called with it has none.
struct Object {
  static constexpr Id kId{0x00000000, 0x00000000, 0xC0000000, 0x00000046};
  // Another interface of the same object, with a reference; null and kNoInterface without one.
  virtual Result QueryInterface(const Id& id, void** object) = 0;
  virtual uint32_t AddRef() = 0;   // both return how many there are now
  virtual uint32_t Release() = 0;  // the last one deletes the object

 protected:
  ~Object() = default;
};

// A state on its way into a project or out of it.
struct Stream : Object {
  static constexpr Id kId{0xC3BF6EA2, 0x30994752, 0x9B6BF990, 0x1EE33E9B};
  virtual Result Read(void* to, int32_t bytes, int32_t* done) = 0;  // fewer, or none, at the end
  virtual Result Write(const void* from, int32_t bytes, int32_t* done) = 0;
  virtual Result Seek(int64_t position, int32_t from, int64_t* now) = 0;
  virtual Result Tell(int64_t* position) = 0;
};

// ---- The module ----

struct FactoryInfo {
  static constexpr int32_t kUnicode = 16;  // every module says so
  char maker[64], web[256], mail[128];
  int32_t flags;
};

constexpr int32_t kAnyNumber = INT32_MAX;  // of instances
constexpr const char* kProcessorCategory = "Audio Module Class";

struct ClassInfo {
  Id id;
  int32_t instances;
  char category[32], name[64];
};

// The same and more, with 8-bit texts or UTF-16.
template <typename Char>
struct FullClassInfo {
  Id id;
  int32_t instances;
  char category[32];
  Char name[64];
  uint32_t flags;
  char subCategories[128];  // "Instrument|Synth": hosts sort by them
  Char maker[64], version[64], interfaceVersion[64];
};

// Grew twice. Hosts ask for it by the id of the version that they know.
struct Factory : Object {
  static constexpr Id kId{0x7A4D811C, 0x52114A1F, 0xAED9D2EE, 0x0B43BF9F};
  virtual Result GetFactoryInfo(FactoryInfo* info) = 0;
  virtual int32_t CountClasses() = 0;
  virtual Result GetClassInfo(int32_t index, ClassInfo* info) = 0;
  virtual Result CreateInstance(const Id* classId, const Id* interfaceId, void** object) = 0;

  static constexpr Id kSecondId{0x0007B650, 0xF24B4C0B, 0xA464EDB9, 0xF00B2ABB};
  virtual Result GetClassInfo2(int32_t index, FullClassInfo<char>* info) = 0;

  static constexpr Id kThirdId{0x4555A2AB, 0xC1234E57, 0x9B122910, 0x36878931};
  virtual Result GetClassInfoUnicode(int32_t index, FullClassInfo<char16_t>* info) = 0;
  virtual Result SetHostContext(Object* context) = 0;  // the host, for the whole module
};

// ---- The plug-in: sound ----

// What component and controller have in common. Ours are one object.
struct Part : Object {
  static constexpr Id kId{0x22888DDB, 0x156E45AE, 0x8358B348, 0x08190625};
  virtual Result Initialize(Object* context) = 0;
  virtual Result Terminate() = 0;  // all objects of the host are released
};

enum class Media : int32_t { Audio, Events };
enum class Direction : int32_t { Input, Output };

struct BusInfo {
  static constexpr int32_t kMain = 0, kAuxiliary = 1;
  static constexpr uint32_t kDefaultActive = 1;
  Media media;
  Direction direction;
  int32_t channels;
  Text name;
  int32_t type;
  uint32_t flags;
};

struct Routing {
  Media media;
  int32_t bus, channel;
};

struct Component : Part {
  static constexpr Id kId{0xE831FF31, 0xF2D54301, 0x928EBBEE, 0x25697802};
  virtual Result GetControllerClassId(Id* id) = 0;  // where it is another object
  virtual Result SetIoMode(int32_t mode) = 0;
  virtual int32_t GetBusCount(Media media, Direction direction) = 0;
  virtual Result GetBusInfo(Media media, Direction direction, int32_t bus, BusInfo& info) = 0;
  virtual Result GetRoutingInfo(Routing& input, Routing& output) = 0;
  virtual Result ActivateBus(Media media, Direction direction, int32_t bus, uint8_t on) = 0;
  virtual Result SetActive(uint8_t on) = 0;
  virtual Result SetState(Stream* from) = 0;
  virtual Result GetState(Stream* to) = 0;
};

// The speakers of a bus, a bit for each.
using Speakers = uint64_t;
constexpr Speakers kMonoSpeaker = 0x80000, kStereoSpeakers = 0x3;

constexpr int32_t kFloat = 0, kDouble = 1;  // sizes of a sample
constexpr uint32_t kInfiniteTail = UINT32_MAX;

struct ProcessSetup {
  static constexpr int32_t kOffline = 2;  // the host renders, as slowly as it wants
  int32_t mode;
  int32_t sampleSize, longestBlock;
  double sampleRate;
};

struct ProcessData;

struct AudioProcessor : Object {
  static constexpr Id kId{0x42043F99, 0xB7DA453C, 0xA569E79D, 0x9AAEC33D};
  // The host's wish. kNo: not so, it then asks for what there is.
  virtual Result SetBusArrangements(Speakers* inputs, int32_t inputCount, Speakers* outputs,
                                    int32_t outputCount) = 0;
  virtual Result GetBusArrangement(Direction direction, int32_t bus, Speakers& speakers) = 0;
  virtual Result CanProcessSampleSize(int32_t size) = 0;
  virtual uint32_t GetLatencySamples() = 0;
  virtual Result SetupProcessing(ProcessSetup& setup) = 0;
  virtual Result SetProcessing(uint8_t on) = 0;
  virtual Result Process(ProcessData& data) = 0;  // one block
  virtual uint32_t GetTailSamples() = 0;          // how long it sounds after its input has ended
};

// Without it, hosts may leave out the time.
struct ProcessContextRequirements : Object {
  static constexpr Id kId{0x2A654303, 0xEF764E3D, 0x95B5FE83, 0x730EF6D0};
  static constexpr uint32_t kBeatPosition = 0x4, kTempo = 0x40, kTimeSignature = 0x80,
                            kTransport = 0x400;
  virtual uint32_t GetProcessContextRequirements() = 0;
};

// ---- What comes with a block ----

struct AudioBus {
  int32_t channels;
  uint64_t silence;  // a bit for each channel that holds zeros
  union {
    float** floats;  // one pointer a channel
    double** doubles;
  };
};

// How one parameter moves: values from 0 to 1 at frames of the block.
struct ValueQueue : Object {
  static constexpr Id kId{0x01263A18, 0xED074F6F, 0x98C9D356, 0x4686F9BA};
  virtual uint32_t GetParameterId() = 0;
  virtual int32_t GetPointCount() = 0;
  virtual Result GetPoint(int32_t index, int32_t& frame, double& value) = 0;
  virtual Result AddPoint(int32_t frame, double value, int32_t& index) = 0;
};

struct ParameterChanges : Object {
  static constexpr Id kId{0xA4779663, 0x0BB64A56, 0xB44384A8, 0x466FEB9D};
  virtual int32_t GetParameterCount() = 0;
  virtual ValueQueue* GetParameterData(int32_t index) = 0;
  virtual ValueQueue* AddParameterData(const uint32_t& parameter, int32_t& index) = 0;
};

// Channels count from 0, keys are those of MIDI, velocity and pressure go from 0 to 1.
struct NoteOn {
  int16_t channel, key;
  float cents, velocity;
  int32_t length, noteId;  // -1: no id
};
struct NoteOff {
  int16_t channel, key;
  float velocity;
  int32_t noteId;
  float cents;
};
struct PolyPressure {
  int16_t channel, key;
  float pressure;
  int32_t noteId;
};

struct Event {
  static constexpr uint16_t kNoteOn = 0, kNoteOff = 1, kPolyPressure = 3;
  int32_t bus, frame;
  double beatPosition;
  uint16_t flags, type;
  union alignas(8) {
    NoteOn noteOn;
    NoteOff noteOff;
    PolyPressure polyPressure;
    uint8_t room[24];  // the greatest of the others, which aren't for us
  };
};

struct EventList : Object {
  static constexpr Id kId{0x3A2C4214, 0x346349FE, 0xB2C4F397, 0xB9695A44};
  virtual int32_t GetEventCount() = 0;
  virtual Result GetEvent(int32_t index, Event& event) = 0;
  virtual Result AddEvent(Event& event) = 0;
};

// Where the host is in its song. `state` tells which fields hold.
struct ProcessContext {
  static constexpr uint32_t kPlaying = 0x2, kBeatPositionValid = 0x200, kTempoValid = 0x400,
                            kTimeSignatureValid = 0x2000;
  uint32_t state;
  double sampleRate;
  int64_t songFrame, systemTime, endlessFrame;
  double beatPosition;  // quarter notes
  double barPosition, loopStart, loopEnd;
  double tempo;
  int32_t numerator, denominator;
  int32_t rest[6];  // chord, video, MIDI clock
};

// Any pointer may be null.
struct ProcessData {
  int32_t mode, sampleSize;
  int32_t frames;  // 0: parameters only
  int32_t inputCount, outputCount;
  AudioBus *inputs, *outputs;
  ParameterChanges *parameters, *outputParameters;
  EventList *events, *outputEvents;
  ProcessContext* context;
};

// ---- The plug-in: parameters ----

struct ParameterInfo {
  static constexpr int32_t kCanAutomate = 0x1, kIsList = 0x8, kIsHidden = 0x10;
  uint32_t id;  // projects store it
  Text title, shortTitle, unit;
  int32_t steps;  // 0: it moves smoothly, 1: a switch
  double defaultValue;
  int32_t group, flags;
};

struct ComponentHandler;
struct View;

// Values go from 0 to 1, but for "plain" ones.
struct EditController : Part {
  static constexpr Id kId{0xDCD7BBE3, 0x7742448D, 0xA874AACC, 0x979C759E};
  virtual Result SetComponentState(Stream* from) = 0;  // what the component has stored
  virtual Result SetState(Stream* from) = 0;
  virtual Result GetState(Stream* to) = 0;
  virtual int32_t GetParameterCount() = 0;
  virtual Result GetParameterInfo(int32_t index, ParameterInfo& info) = 0;
  virtual Result GetParamStringByValue(uint32_t id, double value, Text text) = 0;
  virtual Result GetParamValueByString(uint32_t id, char16_t* text, double& value) = 0;
  virtual double NormalizedParamToPlain(uint32_t id, double value) = 0;
  virtual double PlainParamToNormalized(uint32_t id, double plain) = 0;
  virtual double GetParamNormalized(uint32_t id) = 0;
  virtual Result SetParamNormalized(uint32_t id, double value) = 0;
  virtual Result SetComponentHandler(ComponentHandler* handler) = 0;  // null at the end
  virtual View* CreateView(const char* name) = 0;
};
constexpr const char* kEditor = "editor";  // the only view that hosts ask for

// Which parameter stands for a MIDI controller. 0 to 127 are those of MIDI.
struct MidiMapping : Object {
  static constexpr Id kId{0xDF0FF9F7, 0x49B74669, 0xB63AB732, 0x7ADBF5E5};
  static constexpr int16_t kPressure = 128, kPitchBend = 129;
  virtual Result GetMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller,
                                             uint32_t& id) = 0;
};

// ---- The plug-in: editor ----

struct Rect {
  int32_t left, top, right, bottom;
};

struct Frame;
constexpr const char* kX11Window = "X11EmbedWindowID";  // the type of a parent

// Sizes are pixels.
struct View : Object {
  static constexpr Id kId{0x5BC32507, 0xD06049EA, 0xA6151B52, 0x2B755B29};
  virtual Result IsPlatformTypeSupported(const char* type) = 0;
  virtual Result Attached(void* parent, const char* type) = 0;  // opens, in the window `parent`
  virtual Result Removed() = 0;
  virtual Result OnWheel(float distance) = 0;
  virtual Result OnKeyDown(char16_t key, int16_t code, int16_t modifiers) = 0;
  virtual Result OnKeyUp(char16_t key, int16_t code, int16_t modifiers) = 0;
  virtual Result GetSize(Rect* size) = 0;  // also before it opens
  virtual Result OnSize(Rect* size) = 0;
  virtual Result OnFocus(uint8_t on) = 0;
  virtual Result SetFrame(Frame* frame) = 0;
  virtual Result CanResize() = 0;
  virtual Result CheckSizeConstraint(Rect* size) = 0;  // makes a wish possible
};

// ---- The host ----

struct ComponentHandler : Object {
  static constexpr Id kId{0x93A0BEA3, 0x0BD045DB, 0x8E890B0C, 0xC1E46AC6};
  static constexpr int32_t kValuesChanged = 0x4, kNamesChanged = 0x10;
  virtual Result BeginEdit(uint32_t id) = 0;  // the user takes hold of a parameter
  virtual Result PerformEdit(uint32_t id, double value) = 0;
  virtual Result EndEdit(uint32_t id) = 0;
  virtual Result RestartComponent(int32_t whatChanged) = 0;
};

// Some handlers can be asked for this.
struct ComponentHandler2 : Object {
  static constexpr Id kId{0xF040B4B3, 0xA36045EC, 0xABCDC045, 0xB4D5A2CC};
  virtual Result SetDirty(uint8_t on) = 0;  // the project needs saving, though no parameter moved
  virtual Result RequestOpenEditor(const char* name) = 0;
  virtual Result StartGroupEdit() = 0;
  virtual Result FinishGroupEdit() = 0;
};

// Around the editor. Can be asked for RunLoop.
struct Frame : Object {
  static constexpr Id kId{0x367FAF01, 0xAFA94693, 0x8D4DA2A0, 0xED0882A3};
  virtual Result ResizeView(View* view, Rect* size) = 0;  // calls OnSize if it agrees
};

struct EventHandler : Object {
  static constexpr Id kId{0x561E65C9, 0x13A0496F, 0x813A2C35, 0x654D7983};
  virtual void OnFileReadable(int32_t file) = 0;
};
struct TimerHandler;

// The host's UI thread calls back from here.
struct RunLoop : Object {
  static constexpr Id kId{0x18C35366, 0x97764F1A, 0x9C5B8385, 0x7A871389};
  virtual Result RegisterEventHandler(EventHandler* handler, int32_t file) = 0;
  virtual Result UnregisterEventHandler(EventHandler* handler) = 0;
  virtual Result RegisterTimer(TimerHandler* handler, uint64_t milliseconds) = 0;
  virtual Result UnregisterTimer(TimerHandler* handler) = 0;
};

// ---- The layout of what both sides read and write ----

static_assert(sizeof(Id) == 16 && alignof(Id) == 1);
static_assert(sizeof(Object) == 8 && sizeof(EditController) == 8);
static_assert(sizeof(FactoryInfo) == 452 && offsetof(FactoryInfo, web) == 64 &&
              offsetof(FactoryInfo, mail) == 320 && offsetof(FactoryInfo, flags) == 448);
static_assert(sizeof(ClassInfo) == 116 && offsetof(ClassInfo, category) == 20 &&
              offsetof(ClassInfo, name) == 52);
static_assert(sizeof(FullClassInfo<char>) == 440 && offsetof(FullClassInfo<char>, flags) == 116 &&
              offsetof(FullClassInfo<char>, maker) == 248);
static_assert(sizeof(FullClassInfo<char16_t>) == 696 &&
              offsetof(FullClassInfo<char16_t>, flags) == 180 &&
              offsetof(FullClassInfo<char16_t>, maker) == 312);
static_assert(sizeof(BusInfo) == 276 && offsetof(BusInfo, name) == 12 &&
              offsetof(BusInfo, type) == 268 && offsetof(BusInfo, flags) == 272);
static_assert(sizeof(Routing) == 12);
static_assert(sizeof(ProcessSetup) == 24 && offsetof(ProcessSetup, sampleRate) == 16);
static_assert(sizeof(ProcessData) == 80 && offsetof(ProcessData, inputs) == 24 &&
              offsetof(ProcessData, parameters) == 40 && offsetof(ProcessData, events) == 56 &&
              offsetof(ProcessData, context) == 72);
static_assert(sizeof(AudioBus) == 24 && offsetof(AudioBus, silence) == 8 &&
              offsetof(AudioBus, floats) == 16 && offsetof(AudioBus, doubles) == 16);
static_assert(sizeof(NoteOn) == 20 && sizeof(NoteOff) == 16 && sizeof(PolyPressure) == 12);
static_assert(sizeof(Event) == 48 && offsetof(Event, beatPosition) == 8 &&
              offsetof(Event, type) == 18 && offsetof(Event, noteOn) == 24 &&
              offsetof(Event, noteOff) == 24 && offsetof(Event, polyPressure) == 24);
static_assert(sizeof(ProcessContext) == 112 && offsetof(ProcessContext, beatPosition) == 40 &&
              offsetof(ProcessContext, tempo) == 72 && offsetof(ProcessContext, numerator) == 80);
static_assert(sizeof(ParameterInfo) == 792 && offsetof(ParameterInfo, title) == 4 &&
              offsetof(ParameterInfo, unit) == 516 && offsetof(ParameterInfo, steps) == 772 &&
              offsetof(ParameterInfo, defaultValue) == 776 &&
              offsetof(ParameterInfo, flags) == 788);
static_assert(sizeof(Rect) == 16);

}  // namespace iplug::vst3
