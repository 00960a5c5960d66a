// Menus, text entry, boxes and file dialogs of the editor's context.

#include <algorithm>
#include <cassert>
#include <filesystem>
#include <sstream>
#include <utility>

#include "framework/graphics/IGraphics.h"
#include "framework/os/Folders.h"
#include "framework/os/Text.h"

namespace iplug::igraphics {

namespace {

std::vector<std::string> Words(const std::string& text) {
  std::istringstream stream(text);
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);
  return words;
}

// The path with the first extension added when it has none of them.
std::string WithExtension(const std::string& path, const std::vector<std::string>& extensions) {
  const std::string own = ToLowerAscii(std::filesystem::path(path).extension().string());
  const auto isOwn = [&](const std::string& extension) {
    return own == "." + ToLowerAscii(extension);
  };
  const bool complete =
      extensions.empty() || std::any_of(extensions.begin(), extensions.end(), isOwn);
  return complete ? path : path + "." + extensions.front();
}

}  // namespace

// ---- Popup menus ----

void IGraphics::SetPopupPresenter(PopupPresenter* presenter) {
  assert(!mPresenter);
  mPresenter.reset(presenter);
  ++mVisibilityChanges;
  Connect(*presenter);
  presenter->OnAttached();
}

void IGraphics::CreatePopupMenu(IControl* control, IPopupMenu& menu, const IRECT& anchor) {
  OutsideDraw([=, this, &menu] { DoCreatePopupMenu(control, menu, anchor); });
}

void IGraphics::DoCreatePopupMenu(IControl* control, IPopupMenu& menu, const IRECT& anchor) {
  if (menu.Count() == 0 || !mPresenter || !mPresenter->IsFree() || mPopup.control) return;
  const IParam* param = control->GetParam();
  mPopup = {.control = control, .savedValue = param ? param->OwnNormalized() : control->GetValue()};
  if (param) mDelegate->BeginInformHostOfParamChangeFromUI(control->GetParamIdx());
  mPointer.HidePointer(false, false);
  mPointer.MovePress(control, mPresenter.get());
  mPresenter->Open(menu, anchor);
}

void IGraphics::PreviewPopupItem(IPopupMenu& menu) {
  IControl* control = mPopup.control;
  if (!control || (!control->GetParam() && !control->WantsPopupHoverPreview())) return;
  if (mPopup.previewedMenu == &menu && mPopup.previewedItem == menu.ChosenIndex()) return;
  mPopup.previewedMenu = &menu;
  mPopup.previewedItem = menu.ChosenIndex();
  control->OnPopupMenuHover(&menu);
}

void IGraphics::SetControlValueAfterPopupMenu(IPopupMenu* menu) {
  const PopupRequest popup = std::exchange(mPopup, {});
  IControl* control = popup.control;
  if (!control) return;
  const bool chosen = menu && menu->ChosenIndex() >= 0;
  if (!chosen) {
    control->SetValue(popup.savedValue);
    control->SetDirty(true);
    control->OnPopupMenuHoverEnd();
  }
  control->OnPopupMenuSelection(chosen ? menu : nullptr);
  if (control->GetParam()) mDelegate->EndInformHostOfParamChangeFromUI(control->GetParamIdx());
}

// ---- Text entry and boxes ----

void IGraphics::CreateTextEntry(IControl* control, const IText& style, const IRECT& r,
                                const std::string& text) {
  OutsideDraw([=, this] {
    mTextEntry->Open(control, style, r, text);
    if (mWindow) mWindow->FocusKeyboard();
  });
}

IControl* IGraphics::TextEntryOwner() const { return mTextEntry->Owner(); }

void IGraphics::ShowMessageBox(const std::string& text, const std::string& caption,
                               BoxButtons buttons, BoxAnswer answer) {
  OutsideDraw([=, this] {
    mPointer.CancelAll();  // held keys end: their release won't arrive
    mMessageBox->Show(text, caption, buttons, answer);
  });
}

// ---- Desktop ----

// A dialog that wasn't told where to begin does so where the user was last.
void IGraphics::AskForPath(PathQuestion question, PathAnswer answer) {
  static std::string lastFolder = HomeFolder();
  if (question.folder.empty()) question.folder = lastFolder;
  question.title = question.kind == PathQuestion::Kind::SaveFile ? "Save As"
                   : question.kind == PathQuestion::Kind::Folder ? "Choose a Folder"
                                                                 : "Open";
  if (mWindow) question.owner = reinterpret_cast<uintptr_t>(mWindow->NativeId());
  OutsideDraw([=, this] {
    mPointer.CancelAll();  // held keys end: their release won't arrive
    const auto dialog = mDialogs.emplace(mDialogs.end());
    *dialog = Desktop::Get().Ask(question, [=, this](const std::string& path) {
      const PathAnswer reply = answer;  // what holds this function ends with the dialog
      mDialogs.erase(dialog);
      if (!path.empty()) lastFolder = std::filesystem::path(path).parent_path().string();
      reply(path);
    });
    if (*dialog) return;
    mDialogs.erase(dialog);
    ShowMessageBox(std::string("To choose files, please install ") + kDialogPrograms + ".", "Error",
                   kOK, [answer](int) { answer(""); });
  });
}

void IGraphics::PromptForFile(const std::string& name, const std::string& folder, FilePrompt kind,
                              const std::string& extensions, PathAnswer answer,
                              const std::string& kept) {
  PathQuestion question{.name = name, .folder = folder, .extensions = Words(extensions)};
  if (kind == FilePrompt::Open) {
    AskForPath(question, std::move(answer));
    return;
  }
  question.kind = PathQuestion::Kind::SaveFile;
  AskForPath(question, [=, this](const std::string& typed) {
    const std::string path = typed.empty() ? "" : WithExtension(typed, question.extensions);
    std::error_code error;
    if (path.empty() || !std::filesystem::exists(path, error) ||
        std::filesystem::equivalent(path, kept, error)) {
      answer(path);
      return;
    }
    const std::filesystem::path full(path);
    ShowMessageBox(full.filename().string() + " exists already. Overwrite?", "Save", kYesNo,
                   [=, this](int result) {
                     if (result == kResultYes) {
                       answer(path);
                     } else {
                       PromptForFile(full.filename().string(), full.parent_path().string(), kind,
                                     extensions, answer, kept);
                     }
                   });
  });
}

void IGraphics::PromptForFolder(const std::string& folder, PathAnswer answer) {
  AskForPath({.kind = PathQuestion::Kind::Folder, .name = "", .folder = folder, .extensions = {}},
             std::move(answer));
}

bool IGraphics::OpenURL(const std::string& address) { return Desktop::Get().OpenURL(address); }
bool IGraphics::OpenFolder(const std::string& path) { return Desktop::Get().OpenFolder(path); }

}  // namespace iplug::igraphics
