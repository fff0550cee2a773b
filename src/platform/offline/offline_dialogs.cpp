#include "platform/offline/offline_dialogs.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <string_view>

#include "platform/encoding.h"
#include "platform/log.h"

namespace vn {

namespace {

constexpr std::string_view kText = "text ", kFile = "file ";

bool agrees(const std::string& answer) { return answer == "yes" || answer == "ok"; }
bool refuses(const std::string& answer) { return answer == "no" || answer == "cancel"; }

std::optional<int32_t> numberOf(const std::string& answer) {
  int32_t number = 0;
  const auto [end, error] = std::from_chars(answer.data(), answer.data() + answer.size(), number);
  if (error != std::errc() || end != answer.data() + answer.size()) return std::nullopt;
  return number;
}

// A sheet whose rows nobody touches.
class UntouchedSheet : public Sheet {
 public:
  bool tabs(const std::vector<std::string>&, int32_t&) override { return false; }
  void text(const std::string&) override {}
  bool button(const std::string&, bool) override { return false; }
  bool check(const std::string&, bool&, bool) override { return false; }
  bool radio(const std::string&, int32_t&, int32_t, bool) override { return false; }
  bool slider(const std::string&, int32_t&, const Range&, bool) override { return false; }
  bool choice(const std::string&, int32_t&, const std::vector<std::string>&) override { return false; }
  bool field(const std::string&, bool, bool) override { return false; }
  int32_t buttons(const std::vector<std::string>&, int32_t) override { return -1; }
  void column(int32_t) override {}
  void textArea(const std::string&, int32_t) override {}
  void sameRow() override {}
  void line() override {}
  void beginPage(int32_t, int32_t) override {}
  void endPage() override {}
  std::optional<int32_t> pressedKey() override { return std::nullopt; }
  void close(int32_t result) override { this->result = result; }

  std::optional<int32_t> result;
};

}  // namespace

void OfflineDialogs::answer(const std::string& answer) {
  ScopedHold hold(lock_);
  answers_.push_back(answer);
}

std::string OfflineDialogs::next(const std::string& question, const std::string& refusal,
                                 const std::function<bool(const std::string&)>& fits) {
  std::string answer;
  {
    ScopedHold hold(lock_);
    if (!answers_.empty()) {
      answer = answers_.front();
      answers_.pop_front();
    }
  }
  const bool fitting = !answer.empty() && fits(answer);
  if (!fitting && !answer.empty()) logWarning("the answer \"" + answer + "\" does not fit the dialog");
  if (!fitting) answer = refusal;
  std::fprintf(stderr, "%s [%s]\n", toUtf8(question).c_str(), toUtf8(answer).c_str());
  report_(OfflinePlatform::Happening::kDialog, question, answer);
  return answer;
}

bool OfflineDialogs::box(BoxRequest& request) {
  return agrees(next(request.text.empty() ? request.title : request.text,
                     request.buttons == Buttons::kYesNo ? "no" : "cancel",
                     [](const std::string& answer) { return agrees(answer) || refuses(answer); }));
}

bool OfflineDialogs::text(TextRequest& request) {
  const std::string answer =
      next(request.text.empty() ? request.title : request.text, "cancel",
           [](const std::string& answer) { return answer.starts_with(kText) || agrees(answer) || refuses(answer); });
  if (refuses(answer)) return false;
  request.value = acceptText(request, answer.starts_with(kText) ? answer.substr(kText.size()) : request.value);
  return true;
}

std::optional<std::string> OfflineDialogs::file(const FileRequest& request, bool folder, bool existing) {
  // The path behind an answer: a name lies in the dialog's folder, and "ok" takes what the dialog suggests.
  const auto pathOf = [&](const std::string& answer) {
    const std::string name = answer.starts_with(kFile) ? toUtf8(answer.substr(kFile.size())) : request.name;
    const bool whole = name.starts_with('/') || request.folder.empty();
    const std::string path =
        whole ? name : request.folder + (request.folder.ends_with('/') || name.empty() ? "" : "/") + name;
    return existing ? disk_.find(path).value_or(path) : path;
  };
  const std::string answer = next(request.title, "cancel", [&](const std::string& answer) {
    if (refuses(answer)) return true;
    if (!answer.starts_with(kFile) && !agrees(answer)) return false;
    const auto facts = disk_.facts(pathOf(answer));
    return facts ? facts->folder == folder : !existing;
  });
  if (refuses(answer)) return std::nullopt;
  if (request.chosenFilter) *request.chosenFilter = 0;
  return pathOf(answer);
}

std::optional<std::string> OfflineDialogs::openFile(const FileRequest& request) { return file(request, false, true); }

std::optional<std::string> OfflineDialogs::saveFile(const FileRequest& request) {
  auto path = file(request, false, false);
  const bool hasExtension = path && path->find('.', path->rfind('/') + 1) != std::string::npos;
  if (path && !hasExtension && !request.extension.empty()) *path += "." + toUtf8(request.extension);
  return path ? disk_.find(*path).value_or(*path) : path;
}

std::optional<std::string> OfflineDialogs::chooseFolder(const FileRequest& request) {
  return file(request, true, true);
}

int32_t OfflineDialogs::sheet(const std::string&, const std::string& name, PointerGoes,
                              const std::function<void(Sheet&)>& draw) {
  UntouchedSheet sheet;
  {
    ScopedHold hold(lock_);
    ++sheetsOpen_;
  }
  draw(sheet);
  {
    ScopedHold hold(lock_);
    --sheetsOpen_;
  }
  const std::string answer = next(
      name, "cancel", [](const std::string& answer) { return numberOf(answer) || agrees(answer) || refuses(answer); });
  if (sheet.result) return *sheet.result;
  return agrees(answer) ? 1 : numberOf(answer).value_or(0);
}

bool OfflineDialogs::open() const {
  ScopedHold hold(lock_);
  return sheetsOpen_ > 0;
}

}  // namespace vn
