#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

// A dialog of the desktop that is open. Deleting it closes it, without an answer.
struct DesktopDialog {
  virtual ~DesktopDialog() = default;
};

struct PathQuestion {
  enum class Kind { OpenFile, SaveFile, Folder };
  Kind kind = Kind::OpenFile;
  std::string title = "";
  uint64_t owner = 0;                   // the window that it belongs to, 0 none
  std::string name;                     // proposed file name, may be empty
  std::string folder;                   // where the dialog starts, may be empty
  std::vector<std::string> extensions;  // without points; none: all files
};

// What the editor asks of the desktop that it runs on. UI thread.
class Desktop {
 public:
  virtual ~Desktop() = default;

  // Both false when nothing was opened: another kind of address, no such folder, no program.
  bool OpenURL(const std::string& address);  // http and https only
  bool OpenFolder(const std::string& path);

  // The answer comes later from the UI loop, "" when cancelled; it may delete the dialog. Null:
  // no program that shows such dialogs is installed.
  using PathAnswer = std::function<void(const std::string& path)>;
  virtual std::unique_ptr<DesktopDialog> Ask(const PathQuestion& question, PathAnswer answer) = 0;

  static Desktop& Get();
  static void Set(Desktop* desktop);  // tests set their own, null brings the real one back

 protected:
  virtual bool Open(const std::string& target) = 0;  // a web address or a full path
};

// The programs that can show dialogs, as a text for people.
inline constexpr const char* kDialogPrograms = "zenity or kdialog";

}  // namespace iplug
