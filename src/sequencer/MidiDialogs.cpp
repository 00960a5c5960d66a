// MIDI files in and out of the arrangement's window.
#include "framework/core/Clock.h"
#include "framework/os/Files.h"
#include "media/MediaPaths.h"
#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

namespace {

constexpr const char* kImport = "Import MIDI";
constexpr const char* kExport = "Export MIDI";
constexpr const char* kMidiFiles = "mid midi";  // new ones get the first ending

}  // namespace

void MidiSeqOverlay::ChooseMidiFile() {
  if (std::exchange(mFileDialogOpen, true)) return;
  GetUI()->PromptForFile("", "", FilePrompt::Open, kMidiFiles, [this](const std::string& path) {
    mFileDialogOpen = false;
    ImportMidiFile(path);
  });
}

void MidiSeqOverlay::ImportMidiFile(const std::string& dropped) {
  const std::string path = NormalizeDroppedPath(dropped);
  if (path.empty()) return;
  edit.CloseNoteEditor();
  MidiFileData file;
  if (!LoadMidiFile(path, file)) {
    ShowMessage("Could not read MIDI file or the file contains no notes.", kImport);
  } else if (file.tracks.size() == 1) {
    edit.ImportMidiTracks(file, {SeqModel::IsOscTrack(edit.activeTrack) ? edit.activeTrack : 0});
  } else {
    importDialog.Open(std::move(file));
  }
  SetDirty(false);
}

void MidiSeqOverlay::ApplyMidiImport() {
  importDialog.Close();
  edit.ImportMidiTracks(importDialog.file, importDialog.assignment.Slots());
  SetDirty(false);
}

void MidiSeqOverlay::ExportMidiFile() {
  if (mFileDialogOpen) return;
  const std::vector<uint8_t> bytes = edit.BuildMidiExport();
  if (bytes.empty())
    return ShowMessage("No MIDI notes found in the OSC tracks to export.", kExport);
  mFileDialogOpen = true;
  const std::string name = iplug::LocalTime("Zarvine_Midi_%Y%m%d_%H%M%S.mid");
  GetUI()->PromptForFile(
      name, "", FilePrompt::Save, kMidiFiles, [=, this](const std::string& path) {
        mFileDialogOpen = false;
        const std::string_view content(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        if (path.empty() || iplug::WriteWholeFile(path, content)) return;
        ShowMessage("Could not save the MIDI file. Check the destination and available disk space.",
                    kExport);
      });
}

}  // namespace zarvine
