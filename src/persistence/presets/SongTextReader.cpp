// Reads an arrangement from the lines of a preset's text.
#include <algorithm>

#include "dsp/Slots.h"
#include "framework/os/Text.h"
#include "persistence/presets/SongText.h"
#include "plugin/arrangement/ProjectLimits.h"

namespace zarvine {

namespace {

using iplug::ScriptFields;

// Compares as a double and narrows to float only afterwards; 0 and kLongestProject themselves are
// allowed. The code behind a Fail counts on it not returning.
float Beat(ScriptFields& fields, const char* name) {
  const double beat = fields.Number(name);
  if (beat < 0 || beat > ProjectLimits::kLongestProject) {
    fields.Fail(std::string(name) + " lies within 0 and " +
                std::to_string(int(ProjectLimits::kLongestProject)));
  }
  return float(beat);
}

// 0 is the track of what belongs to no oscillator.
size_t Track(ScriptFields& fields) {
  const auto track = size_t(fields.Whole("the track", 0, kOscillators));
  // Number 1 in the text is index 0, number 3 is index 2. SongWriter::Write does the reverse, so
  // the two have to change together.
  return track == 0 ? size_t(kGlobalTrack) : track - 1;
}

// Reads beat and value, then a bend if a number follows, then a curve's name if anything is left.
// PointText leaves out a bend of 0 and the type Power, so a new AutomationPoint has to start with
// just these.
AutomationPoint ReadPoint(ScriptFields& fields) {
  AutomationPoint point;
  point.beat = Beat(fields, "the beat");
  const double value = fields.Number("the value");
  if (value < 0 || value > 1) fields.Fail("the value lies within 0 and 1");
  point.value = float(value);
  if (fields.AtNumber()) point.curve = float(fields.Number("the bend"));
  if (fields.AtEnd()) return point;
  const std::string_view type = fields.Word("the curve");
  const auto known = std::find(std::begin(kCurveNames), std::end(kCurveNames), type);
  if (known == std::end(kCurveNames)) fields.Fail("no curve is called " + std::string(type));
  // The place in kCurveNames is the value of CurveType, so names and enumerators must stay in the
  // same order; PointText looks names up by it too.
  point.type = CurveType(known - kCurveNames);
  return point;
}

}  // namespace

// Returns false for an unknown first word alone; trouble within a known line goes to Fail. Lines
// act on the project at once, so their order counts: notes need an item above them, clips their
// audio track.
bool SongReader::ReadLine(std::string_view command, Fields& fields) {
  if (command == "tempo") {
    mProject.tempo = fields.Number("the tempo");
    if (mProject.tempo < kSlowestTempo || mProject.tempo > kFastestTempo) {
      fields.Fail("the tempo lies within 20 and 360");
    }
  } else if (command == "meter") {
    std::string meter = fields.Rest("the meter");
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
  const float start = Beat(fields, "the start"), end = Beat(fields, "the end");
  mProject.regions.push_back({start, end, fields.Rest("the name")});
}

void SongReader::Mute(Fields& fields) {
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
    // SongWriter puts notes below the first item of a link only, so later ones copy them here. The
    // search stays within one track: after `item 1 0 4 link 2` and its notes, `item 1 8 4 link 2`
    // gets the same notes.
    for (const SeqItem& other : items) {
      if (other.linkId == item.linkId) item.notes = other.notes;
    }
  }
  // Growing the vector can move its items and leave an older pointer dangling. mItem is set anew
  // in the same step, so it holds as long as nothing else adds items during the reading.
  mItem = &items.emplace_back(std::move(item));
}

void SongReader::Notes(Fields& fields) {
  if (!mItem) fields.Fail("notes stand below an item");
  // Notes are added to what the item has, so a second line of notes extends the first.
  iplug::ReadList(fields.Rest("a note"), fields.Line(), [&](Fields& note) {
    SeqNote read;
    read.start = Beat(note, "the beat");
    read.length = Beat(note, "the length");
    read.pitch = int(note.Whole("the key", 0, 127));
    read.velocity = int(note.Whole("the velocity", 1, 127));
    mItem->notes.push_back(read);
  });
}

void SongReader::Curve(Fields& fields) {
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
  // The first equals sign parts the target's name from the points, so no target's name may contain
  // one.
  const size_t equals = rest.find('=');
  if (equals == std::string::npos) fields.Fail("= is missing");
  AutomationLane lane;
  lane.name = iplug::Trimmed(std::string_view(rest).substr(0, equals));
  lane.target = mNames.FindTarget(lane.name);
  // Volume and pan go with audio tracks and the other targets with numbered tracks, so `curve 1`
  // with the pan target fails just as an unknown name does.
  const bool isOfAudio = lane.target == kVolumeTarget || lane.target == kPanTarget;
  if (lane.target == kNoTarget || ofAudio != isOfAudio) {
    fields.Fail("that track can't move " + lane.name);
  }
  iplug::ReadList(std::string_view(rest).substr(equals + 1), fields.Line(),
                  [&](Fields& point) { lane.points.push_back(ReadPoint(point)); });
  lanes.push_back(std::move(lane));
}

AudioTrackSlot& SongReader::AudioTrackOf(Fields& fields) {
  const auto tracks = int64_t(mProject.audioTracks.size());
  return mProject.audioTracks[size_t(fields.Whole("the audio track", 1, tracks)) - 1];
}

void SongReader::AudioTrack(Fields& fields) {
  const auto known = mProject.audioTracks.size();
  // One more than the known count is allowed and adds a track, so numbers can't leave gaps: with 2
  // tracks, 1 and 2 change one, 3 adds one and 4 is out of range.
  const auto track = size_t(fields.Whole("the audio track", 1, int64_t(known) + 1));
  if (track > known) mProject.audioTracks.emplace_back();
  mProject.audioTracks[track - 1].gain = float(fields.Number("the gain"));
  mProject.audioTracks[track - 1].name = fields.Rest("the name");
}

// Takes the options off the front in a fixed order: from, rate, stretched, reversed. `clip 1 0 8
// from 2 stretched a b.wav` gives offset 2, no resampling and the file `a b.wav`. ClipText has to
// keep this order, as each word is looked for once.
void SongReader::Clip(Fields& fields) {
  AudioTrackSlot& track = AudioTrackOf(fields);
  SeqItem clip;
  clip.start = Beat(fields, "the start");
  clip.length = Beat(fields, "the length");
  std::string rest = fields.Rest("the file");
  const auto take = [&](std::string_view word) {
    // The words are passed with their trailing space, so a file called `ratefile.wav` isn't taken
    // for an option.
    if (!rest.starts_with(word)) return false;
    rest = iplug::Trimmed(std::string_view(rest).substr(word.size()));
    return true;
  };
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

}  // namespace zarvine
