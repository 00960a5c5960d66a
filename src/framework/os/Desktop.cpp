#include "framework/os/Desktop.h"

#include <algorithm>
#include <filesystem>

#include "framework/os/Process.h"
#include "framework/os/Text.h"

namespace iplug {

namespace {

struct ProgramDialog : DesktopDialog {
  std::unique_ptr<Process> process;
};

// "*.wav *.WAV": both programs compare letters exactly.
std::string Patterns(const std::vector<std::string>& extensions) {
  std::string patterns;
  for (const std::string& extension : extensions) {
    patterns += (patterns.empty() ? "*." : " *.") + extension + " *." + ToUpperAscii(extension);
  }
  return patterns;
}

// What people read in place of the patterns: "WAV", "WAV, AIF, AIFF, MP3 ...".
std::string FilterName(const std::vector<std::string>& extensions) {
  constexpr size_t kShown = 4;
  std::string name;
  for (size_t i = 0; i < std::min(extensions.size(), kShown); ++i) {
    name += (i > 0 ? ", " : "") + ToUpperAscii(extensions[i]);
  }
  return extensions.size() > kShown ? name + " ..." : name;
}

std::vector<std::string> ZenityCall(const std::string& program, const PathQuestion& question) {
  std::vector<std::string> call{program, "--file-selection"};
  if (!question.title.empty()) call.push_back("--title=" + question.title);
  if (question.owner != 0) {
    call.push_back("--attach=" + std::to_string(question.owner));
    call.push_back("--modal");
  }
  if (question.kind == PathQuestion::Kind::SaveFile) call.push_back("--save");
  if (question.kind == PathQuestion::Kind::Folder) call.push_back("--directory");
  // A folder ends in a slash, else it would be proposed as a file.
  if (!question.folder.empty()) {
    call.push_back("--filename=" + question.folder + "/" + question.name);
  } else if (!question.name.empty()) {
    call.push_back("--filename=" + question.name);
  }
  if (!question.extensions.empty()) {
    call.push_back("--file-filter=" + FilterName(question.extensions) + " | " +
                   Patterns(question.extensions));
  }
  return call;
}

std::vector<std::string> KdialogCall(const std::string& program, const PathQuestion& question) {
  const char* mode = question.kind == PathQuestion::Kind::OpenFile   ? "--getopenfilename"
                     : question.kind == PathQuestion::Kind::SaveFile ? "--getsavefilename"
                                                                     : "--getexistingdirectory";
  const std::string start = question.folder.empty() ? "." : question.folder;
  std::vector<std::string> call{program};
  if (!question.title.empty()) call.insert(call.end(), {"--title", question.title});
  if (question.owner != 0) {
    call.insert(call.end(), {"--attach", std::to_string(question.owner)});
  }
  call.insert(call.end(), {mode, question.name.empty() ? start : start + "/" + question.name});
  if (!question.extensions.empty()) call.push_back(Patterns(question.extensions));
  return call;
}

class InstalledDesktop : public Desktop {
 public:
  std::unique_ptr<DesktopDialog> Ask(const PathQuestion& question, PathAnswer answer) override {
    std::vector<std::string> call;
    if (const std::string zenity = FindProgram("zenity"); !zenity.empty()) {
      call = ZenityCall(zenity, question);
    } else if (const std::string kdialog = FindProgram("kdialog"); !kdialog.empty()) {
      call = KdialogCall(kdialog, question);
    } else {
      return nullptr;
    }
    auto dialog = std::make_unique<ProgramDialog>();
    dialog->process = Process::Start(call, [answer](int status, const std::string& output) {
      std::string path = status == 0 ? output : "";
      if (path.ends_with('\n')) path.pop_back();
      answer(path);
    });
    if (!dialog->process) return nullptr;
    return dialog;
  }

 protected:
  bool Open(const std::string& target) override {
    return Process::StartDetached({"xdg-open", target});
  }
};

Desktop* replacement = nullptr;

}  // namespace

Desktop& Desktop::Get() {
  static InstalledDesktop installed;
  return replacement ? *replacement : installed;
}

void Desktop::Set(Desktop* desktop) { replacement = desktop; }

bool Desktop::OpenURL(const std::string& address) {
  const std::string scheme = ToLowerAscii(address.substr(0, address.find(':')));
  return (scheme == "http" || scheme == "https") && Open(address);
}

bool Desktop::OpenFolder(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_directory(path, error)) return false;
  const std::filesystem::path full = std::filesystem::absolute(path, error);
  return !error && Open(full.string());
}

}  // namespace iplug
