/*
 * Turns the arrangement's lines of a preset into a project and back. ReadLine takes one line, puts
 * it straight into mProject and returns false for a command that isn't its own. The order of lines
 * matters: notes go to the item read last, which mItem points to, a linked item copies notes from
 * those above it, and an audio track must be there before clips or curves name it. WriteSongText
 * puts out its lines in an order that meets these needs.
 */
#include "persistence/presets/SongText.h"

#include <algorithm>

#include "dsp/Slots.h"
#include "framework/os/Text.h"
#include "plugin/arrangement/ProjectLimits.h"

namespace zarvine {

namespace {

using iplug::ScriptFields;

struct TargetName {
  const char* name;
  int target;
};
// What a curve can move besides parameters. Curve searches here before it asks for a parameter,
// and the writer looks up the same table by target.
constexpr TargetName kTargets[] = {{"Volume", kVolumeTarget},
                                   {"Pan", kPanTarget},
                                   {"Pitch Bend", kPitchBendTarget},
                                   {"Mod Wheel", kModWheelTarget}};
// The position is the enum's value, in both directions, so a new CurveType needs its name at the
// same place.
constexpr const char* kCurveNames[] = {"linear", "power", "bezier", "instant"};  // by CurveType

// Checks the number as a double, before it is narrowed to the float that the project keeps.
float Beat(ScriptFields& fields, const char* name) {
  const double beat = fields.Number(name);
  if (beat < 0 || beat > ProjectLimits::kLongestProject) {
    fields.Fail(std::string(name) + " lies within 0 and " +
                std::to_string(int(ProjectLimits::kLongestProject)));
  }
  return float(beat);
}

std::string Text(float value) { return iplug::FormatG(double(value)); }

// 0 is the track of what belongs to no oscillator.
size_t Track(ScriptFields& fields) {
  // "1" gives index 0, "0" gives kGlobalTrack.
  const auto track = size_t(fields.Whole("the track", 0, kOscillators));
  return track == 0 ? size_t(kGlobalTrack) : track - 1;
}
// The way back from Track: index 1 gives "2", kGlobalTrack gives "0".
std::string TrackText(int track) { return std::to_string(track == kGlobalTrack ? 0 : track + 1); }

}  // namespace

bool SongReader::ReadLine(std::string_view command, Fields& fields) {
  if (command == "tempo") {
    mProject.tempo = fields.Number("the tempo");
    if (mProject.tempo < kSlowestTempo || mProject.tempo > kFastestTempo) {
      fields.Fail("the tempo lies within 20 and 360");
    }
  } else if (command == "meter") {
    std::string meter = fields.Rest("the meter");
    // "3/4" becomes "3 4", which fields of its own can read as two whole numbers. They keep the
    // line number for messages.
    std::replace(meter.begin(), meter.end(), '/', ' ');
    ScriptFields parts(meter, fields.Line());
    mProject.timeSigNumerator =
        int(parts.Whole("the beats", 1, ProjectLimits::kLargestTimeSignature));
    mProject.timeSigDenominator =
        int(parts.Whole("the beat's value", 1, ProjectLimits::kLargestTimeSignature));
  } else if (command == "length") {
    mProject.length = Beat(fields, "the length");
  } else if (command == "loop") {
    mProject.loopStart = Beat(fields, "the start");
    mProject.loopEnd = Beat(fields, "the end");
  } else if (command == "region") {
    Region(fields);
  } else if (command == "mute") {
    Mute(fields);
  } else if (command == "item") {
    Item(fields);
  } else if (command == "notes") {
    Notes(fields);
  } else if (command == "curve") {
    Curve(fields);
  } else if (command == "audio") {
    AudioTrack(fields);
  } else if (command == "clip") {
    Clip(fields);
  } else {
    return false;
  }
  return true;
}

void SongReader::Region(Fields& fields) {
  // The two are read in the order they are declared in, and the name takes the rest, so it may
  // hold blanks.
  const float start = Beat(fields, "the start"), end = Beat(fields, "the end");
  mProject.regions.push_back({start, end, fields.Rest("the name")});
}

void SongReader::Mute(Fields& fields) {
  // A number means an oscillator's track, or 0 for the global one. An audio track needs the word
  // before its number.
  if (fields.AtNumber()) {
    mProject.tracks[Track(fields)].muted = true;
  } else if (fields.Word("a track") == "audio") {
    AudioTrackOf(fields).muted = true;
  } else {
    fields.Fail("a track's number expected, or audio and its number");
  }
}

void SongReader::Item(Fields& fields) {
  std::vector<SeqItem>& items = mProject.tracks[Track(fields)].items;
  SeqItem item;
  item.start = Beat(fields, "the start");
  item.length = Beat(fields, "the length");
  if (!fields.AtEnd()) {
    if (fields.Word("link") != "link") fields.Fail("link expected");
    item.linkId = int(fields.Whole("the link", 1, ProjectLimits::kLargestId));
    // Looks at this track alone. After "item 1 0 16 link 3" with one note, "item 1 16 16 link 3"
    // starts with a copy of that note. It is a copy, so notes lines below the second item don't
    // reach the first.
    for (const SeqItem& other : items) {
      if (other.linkId == item.linkId) item.notes = other.notes;
    }
  }
  // Growing the vector may move its elements, so mItem is set anew with each item. Other code that
  // adds items would have to do the same.
  mItem = &items.emplace_back(std::move(item));
}

void SongReader::Notes(Fields& fields) {
  // No item has been read yet. Later on, several notes lines below one item add up.
  if (!mItem) fields.Fail("notes stand below an item");
  iplug::ReadList(fields.Rest("a note"), fields.Line(), [&](Fields& note) {
    SeqNote read;
    read.start = Beat(note, "the beat");
    read.length = Beat(note, "the length");
    read.pitch = int(note.Whole("the key", 0, 127));
    // Starts at 1, since MIDI takes a note-on with velocity 0 for a note-off.
    read.velocity = int(note.Whole("the velocity", 1, 127));
    mItem->notes.push_back(read);
  });
}

void SongReader::Curve(Fields& fields) {
  // As for mute, a number means an oscillator's or the global track, otherwise "audio" has to
  // follow.
  const bool ofAudio = !fields.AtNumber();
  if (ofAudio && fields.Word("a track") != "audio") fields.Fail("a track expected");
  // Their track comes up open, so that people see what moves.
  const auto open = [](auto& track) -> std::vector<AutomationLane>& {
    track.lanesShown = true;
    return track.lanes;
  };
  std::vector<AutomationLane>& lanes =
      ofAudio ? open(AudioTrackOf(fields)) : open(mProject.tracks[Track(fields)]);
  const std::string rest = fields.Rest("what it moves");
  const size_t equals = rest.find('=');
  if (equals == std::string::npos) fields.Fail("= is missing");
  AutomationLane lane;
  lane.name = iplug::Trimmed(std::string_view(rest).substr(0, equals));
  const auto named = std::find_if(std::begin(kTargets), std::end(kTargets),
                                  [&](const TargetName& t) { return t.name == lane.name; });
  lane.target = named != std::end(kTargets) ? named->target : mNames.FindParam(lane.name);
  // An audio track moves just its volume and pan. The others take parameters, from 0 up, or
  // targets no higher than kPitchBendTarget, so this rests on the order of the target numbers.
  // kNoTarget is ruled out separately.
  const bool fits = ofAudio ? lane.target == kVolumeTarget || lane.target == kPanTarget
                            : lane.target >= 0 || lane.target <= kPitchBendTarget;
  if (!fits || lane.target == kNoTarget) fields.Fail("that track can't move " + lane.name);
  iplug::ReadList(std::string_view(rest).substr(equals + 1), fields.Line(), [&](Fields& point) {
    AutomationPoint read;
    read.beat = Beat(point, "the beat");
    const double value = point.Number("the value");
    if (value < 0 || value > 1) point.Fail("the value lies within 0 and 1");
    read.value = float(value);
    // Bend and curve type may each be missing, but the bend comes first: "16 0.9 -0.5 bezier" has
    // both, "16 0.9 bezier" just the type.
    if (point.AtNumber()) read.curve = float(point.Number("the bend"));
    if (!point.AtEnd()) {
      const std::string_view type = point.Word("the curve");
      const auto known = std::find(std::begin(kCurveNames), std::end(kCurveNames), type);
      if (known == std::end(kCurveNames)) point.Fail("no curve is called " + std::string(type));
      read.type = CurveType(known - kCurveNames);
    }
    lane.points.push_back(read);
  });
  // Added once all points are read, so a bad point leaves no half lane behind.
  lanes.push_back(std::move(lane));
}

// Accepts just the tracks that exist so far, so an audio line has to stand above the first use of
// its track.
AudioTrackSlot& SongReader::AudioTrackOf(Fields& fields) {
  const auto tracks = int64_t(mProject.audioTracks.size());
  return mProject.audioTracks[size_t(fields.Whole("the audio track", 1, tracks)) - 1];
}

void SongReader::AudioTrack(Fields& fields) {
  const auto known = mProject.audioTracks.size();
  // One more than there are is allowed and adds a track. With one track, "audio 2" makes the
  // second and "audio 3" fails, so the numbers have no gaps.
  const auto track = size_t(fields.Whole("the audio track", 1, int64_t(known) + 1));
  if (track > known) mProject.audioTracks.emplace_back();
  mProject.audioTracks[track - 1].gain = float(fields.Number("the gain"));
  mProject.audioTracks[track - 1].name = fields.Rest("the name");
}

// The words before the file are taken in one fixed order: from, rate, stretched, reversed. In
// "from 2 reversed Voices/a.wav" the first sets the offset to 2, the second the direction, and
// "Voices/a.wav" remains. A word out of order would become part of the path.
void SongReader::Clip(Fields& fields) {
  AudioTrackSlot& track = AudioTrackOf(fields);
  SeqItem clip;
  clip.start = Beat(fields, "the start");
  clip.length = Beat(fields, "the length");
  std::string rest = fields.Rest("the file");
  // The words are passed with their blank, so a file called "fromage.wav" isn't mistaken for
  // "from".
  const auto take = [&](std::string_view word) {
    if (!rest.starts_with(word)) return false;
    rest = iplug::Trimmed(std::string_view(rest).substr(word.size()));
    return true;
  };
  // Reads the number at the front of rest and leaves what follows it there.
  const auto takeNumber = [&](const char* name) {
    ScriptFields number(rest, fields.Line());
    const double value = number.Number(name);
    rest = number.Rest("the file");
    return float(value);
  };
  if (take("from ")) clip.offset = takeNumber("the beat");
  if (take("rate ")) clip.rate = takeNumber("the rate");
  if (take("stretched ")) clip.resample = false;
  if (take("reversed ")) clip.reverse = true;
  clip.filePath = rest;
  track.clips.push_back(std::move(clip));
}

std::string WriteSongText(const ProjectSnapshot& project, const PresetNames& names) {
  const ProjectSnapshot fresh;
  std::string text;
  const auto line = [&](const std::string& content) { text += content + "\n"; };
  if (project.tempo != fresh.tempo) line("tempo " + iplug::FormatG(project.tempo));
  if (project.timeSigNumerator != 4 || project.timeSigDenominator != 4) {
    line("meter " + std::to_string(project.timeSigNumerator) + "/" +
         std::to_string(project.timeSigDenominator));
  }
  if (project.length != fresh.length) line("length " + Text(project.length));
  // A loop that ends at 0 counts as none.
  if (project.loopEnd > 0) line("loop " + Text(project.loopStart) + " " + Text(project.loopEnd));
  for (const SeqRegion& region : project.regions) {
    line("region " + Text(region.start) + " " + Text(region.end) + " " + region.name);
  }

  // Serves both kinds of track; the first argument is the track as the text names it, such as "2"
  // or "audio 1".
  const auto curves = [&](const std::string& track, const std::vector<AutomationLane>& lanes) {
    for (const AutomationLane& lane : lanes) {
      const auto named = std::find_if(std::begin(kTargets), std::end(kTargets),
                                      [&](const auto& t) { return t.target == lane.target; });
      // A lane without a target has no name to write, and one without points has nothing to say.
      if (lane.target == kNoTarget || lane.points.empty()) continue;
      std::string points;
      for (const AutomationPoint& point : lane.points) {
        points += (points.empty() ? "" : ", ") + Text(point.beat) + " " + Text(point.value);
        if (point.curve != 0) points += " " + Text(point.curve);
        // Power goes unnamed: a point at beat 16 with value 0.9 and bend -0.5 becomes "16 0.9
        // -0.5".
        if (point.type != CurveType::Power) {
          points += std::string(" ") + kCurveNames[size_t(point.type)];
        }
      }
      line("curve " + track + " " +
           (named != std::end(kTargets) ? named->name : names.ParamName(lane.target)) + " = " +
           points);
    }
  };
  for (int t = 0; t < kUnusedTrack; ++t) {
    const TrackSlot& track = project.tracks[size_t(t)];
    const std::string number = TrackText(t);
    if (track.muted) line("mute " + number);
    // Starts empty on each track, because the reader copies linked notes within one track.
    std::vector<int> links;  // whose notes are written
    for (const SeqItem& item : track.items) {
      const bool isLinked = item.linkId > 0;
      line("item " + number + " " + Text(item.start) + " " + Text(item.length) +
           (isLinked ? " link " + std::to_string(item.linkId) : ""));
      // The reader fills this item from the first of its link. Writing the notes again would
      // double them.
      if (isLinked && std::find(links.begin(), links.end(), item.linkId) != links.end()) continue;
      if (isLinked) links.push_back(item.linkId);
      std::string notes;
      for (const SeqNote& note : item.notes) {
        notes += (notes.empty() ? "" : ", ") + Text(note.start) + " " + Text(note.length) + " " +
                 std::to_string(note.pitch) + " " + std::to_string(note.velocity);
      }
      // Has to follow its item directly, as the reader adds notes to the last item it read.
      if (!notes.empty()) line("notes " + notes);
    }
    curves(number, track.lanes);
  }

  for (size_t t = 0; t < project.audioTracks.size(); ++t) {
    const AudioTrackSlot& track = project.audioTracks[t];
    const std::string number = std::to_string(t + 1);
    // From the second track on the line is needed even at a gain of 1, since it is what makes the
    // reader add the track. It stands before the track's mute, clips and curves, which need the
    // track.
    if (t > 0 || track.gain != 1)
      line("audio " + number + " " + Text(track.gain) + " " + track.name);
    if (track.muted) line("mute audio " + number);
    for (const SeqItem& clip : track.clips) {
      // The optional words stand in the order in which Clip takes them, and the path comes last
      // because it may hold blanks.
      line("clip " + number + " " + Text(clip.start) + " " + Text(clip.length) +
           (clip.offset != 0 ? " from " + Text(clip.offset) : "") +
           (clip.rate != 1 ? " rate " + Text(clip.rate) : "") +
           (clip.resample ? "" : " stretched") + (clip.reverse ? " reversed" : "") + " " +
           clip.filePath);
    }
    curves("audio " + number, track.lanes);
  }
  return text;
}

}  // namespace zarvine
