/*
 * Lets the player pick a host file or folder in a modal dialog and hands back its path.
 * chooseFile() owns the dialog and one Chooser for the length of the call, and the dialog runs
 * Chooser::draw() to describe itself until the controls are closed. draw() changes folders through
 * enter(), which rereads the rows, or passes the choice to accept(), which stores result_ before
 * it closes with 1. Any other end counts as giving up. Paths and rows stay in the host's UTF-8,
 * while the request's texts are in code page 932, so they are converted where the two meet.
 */
#include "platform/sdl/file_chooser.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "base/text.h"
#include "platform/encoding.h"
#include "platform/sdl/dialog.h"

namespace vn {
namespace {

namespace fs = std::filesystem;

// The cast to unsigned char matters: std::tolower is undefined for negative values, which bytes of
// UTF-8 names can be where char is signed.
std::string lower(std::string text) {
  for (char& c : text) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return text;
}

// `patterns` is a list like "*.SAV;*.DAT"; an empty one takes every name.
bool matchesAny(const std::string& name, const std::string& patterns) {
  if (patterns.empty()) return true;
  for (size_t from = 0; from < patterns.size();) {
    // With "*.SAV; *.DAT" the first pass takes 0 to 5, then `from` skips the semicolon and the
    // blank to 7. After the last pattern find() gives npos, which min() cuts to the end.
    const size_t to = std::min(patterns.find(';', from), patterns.size());
    if (matchesPattern(name, std::string_view(patterns).substr(from, to - from))) return true;
    from = patterns.find_first_not_of("; ", to);
  }
  return false;
}

class Chooser {
 public:
  Chooser(Dialogs& dialogs, Disk& disk, const FileRequest& request, Choose what)
      : dialogs_(dialogs), disk_(disk), request_(request), what_(what) {
    std::error_code error;
    folder_ = request.folder;
    if (folder_.empty() || !fs::is_directory(folder_, error)) {
      const char* home = std::getenv("HOME");
      folder_ = home ? home : "/";
    }
    folder_ = fs::absolute(folder_, error).lexically_normal();
    // With a slash at its end, parent_path() would give the same folder again and going up would
    // seem to do nothing. The root is its own parent and stays.
    if (!folder_.has_filename()) folder_ = folder_.parent_path();
    name_ = request.name;
    read();
  }

  void draw(Controls& controls);
  std::optional<std::string> result() const { return result_; }
  int32_t filter() const { return filter_; }

 private:
  void read();
  void enter(const fs::path& folder);
  fs::path asItIs(const fs::path& path) const { return disk_.find(path.string()).value_or(path.string()); }
  void accept(Controls& controls);
  std::string shownFolder(float width) const;

  Dialogs& dialogs_;
  Disk& disk_;
  const FileRequest& request_;
  const Choose what_;
  fs::path folder_;
  std::string name_;
  int32_t filter_ = 0, row_ = -1;
  std::vector<std::string> rows_;  // folders end in '/'
  std::optional<std::string> result_;
  bool first_ = true;
};

// Fills rows_ from folder_. The mark is dropped because the old row number would point at another
// name. A folder that can't be opened leaves the list empty.
void Chooser::read() {
  rows_.clear();
  row_ = -1;
  const auto filter = static_cast<size_t>(filter_);
  const std::string patterns = filter < request_.filters.size() ? request_.filters[filter].patterns : "";
  std::error_code error;
  for (fs::directory_iterator at(folder_, fs::directory_options::skip_permission_denied, error), end;
       !error && at != end; at.increment(error)) {
    const std::string name = at->path().filename().string();
    std::error_code ignored;
    if (name.starts_with('.')) continue;
    if (at->is_directory(ignored)) {
      rows_.push_back(name + '/');
    } else if (what_ != Choose::kFolder && matchesAny(fromUtf8(name), patterns)) {
      rows_.push_back(name);
    }
  }
  // Folders come first, then names without regard to ASCII case.
  std::sort(rows_.begin(), rows_.end(), [](const std::string& a, const std::string& b) {
    const bool folderA = a.ends_with('/'), folderB = b.ends_with('/');
    return folderA != folderB ? folderA : lower(a) < lower(b);
  });
}

void Chooser::enter(const fs::path& folder) {
  folder_ = folder.lexically_normal();
  if (!folder_.has_filename() && folder_.has_relative_path()) folder_ = folder_.parent_path();
  read();
}

void Chooser::accept(Controls& controls) {
  std::error_code error;
  if (what_ == Choose::kFolder) {
    // A marked row wins over the folder on show. Rows end in a slash, which is cut off again
    // unless the path is just the root.
    result_ = (row_ >= 0 ? folder_ / rows_[static_cast<size_t>(row_)] : folder_).lexically_normal().string();
    if (result_->size() > 1 && result_->ends_with('/')) result_->pop_back();
    controls.close(1);
    return;
  }
  if (name_.empty()) return;
  // A typed absolute path replaces folder_ here, as operator/ does that. If the name turns out to
  // be a folder, ".." for example, the dialog goes there and stays open.
  fs::path path = folder_ / name_;
  if (const fs::path folder = asItIs(path); fs::is_directory(folder, error)) {
    name_.clear();
    enter(folder);
    return;
  }
  // With the extension "sav", "game" becomes "game.sav", but "v1.2" already counts as having one
  // and stays. The look-up is repeated since the path may be a new one.
  if (!path.has_extension() && !request_.extension.empty()) path += '.' + toUtf8(request_.extension);
  path = asItIs(path);
  const bool exists = fs::exists(path, error);
  BoxRequest box;
  box.title = request_.title;
  box.icon = Icon::kWarning;
  const std::string quoted = sjis("「") + fromUtf8(path.filename().string()) + sjis("」");
  const bool hasFolder = fs::is_directory(path.parent_path(), error);
  if (!hasFolder || (what_ == Choose::kFileToOpen && !exists)) {
    const std::string missing =
        hasFolder ? quoted : sjis("フォルダ「") + fromUtf8(path.parent_path().lexically_normal().string()) + sjis("」");
    box.text = missing + sjis("が見つかりません。");
    dialogs_.box(box);
    return;
  }
  if (what_ == Choose::kFileToSave && exists) {
    box.text = quoted + sjis("は既に存在します。\n上書きしますか？");
    box.buttons = Buttons::kYesNo;
    box.defaultNo = true;
    // A "no" leaves the dialog open with the name still in its field.
    if (!dialogs_.box(box)) return;
  }
  result_ = path.lexically_normal().string();
  controls.close(1);
}

std::string Chooser::shownFolder(float width) const {
  std::string shown = folder_.string();
  // Drops folders from the front until the text fits: "/home/user/games" becomes ".../user/games",
  // then ".../games". Searching from 5 passes over the slash behind the dots. The last name stays
  // even if it is too wide.
  for (size_t at = shown.find('/', 1); at != std::string::npos && ImGui::CalcTextSize(shown.c_str()).x > width;
       at = shown.find('/', 5)) {
    shown = "..." + shown.substr(at);
  }
  return shown;
}

void Chooser::draw(Controls& controls) {
  // With em() at 16 and a room of 640 by 480, the list gets 544 by 160.
  const float width = std::min(em() * 36, static_cast<float>(controls.room.width) - em() * 6),
              height = std::clamp(static_cast<float>(controls.room.height) - em() * 20, em() * 6, em() * 16);
  if (controls.button(sjis("上へ"), folder_.has_relative_path())) enter(folder_.parent_path());
  controls.sameRow();
  ImGui::AlignTextToFramePadding();
  controls.text(fromUtf8(shownFolder(width - em() * 7)));

  // Asked for in the first description only, or the focus would jump back each time.
  if (std::exchange(first_, false)) controls.focusNext(what_ == Choose::kFileToSave ? 1 : 0);
  const int32_t before = row_;
  const bool chosen = controls.list(rows_, row_, {static_cast<int32_t>(width), static_cast<int32_t>(height)});
  const std::string row = row_ >= 0 ? rows_[static_cast<size_t>(row_)] : "";
  // Copied only when the mark moves, so that a name being typed isn't overwritten at the next
  // description.
  if (row_ != before && !row.ends_with('/')) name_ = row;
  if (chosen && row.ends_with('/')) {
    enter(folder_ / row);
  } else if (chosen) {
    accept(controls);
    return;
  }

  if (what_ != Choose::kFolder) {
    ImGui::AlignTextToFramePadding();
    controls.text(sjis("ファイル名"));
    controls.sameRow();
    controls.textField(name_, std::max(em() * 8, width - (ImGui::GetCursorPosX() - ImGui::GetCursorStartPos().x)), 0);
  }
  if (request_.filters.size() > 1 && what_ != Choose::kFolder) {
    std::vector<std::string> names;
    for (const FileFilter& filter : request_.filters) names.push_back(filter.name);
    if (controls.choice(sjis("種類"), filter_, names)) read();
  }
  ImGui::Dummy({0, 0});
  const char* label = what_ == Choose::kFileToOpen ? "開く" : what_ == Choose::kFileToSave ? "保存" : "選択";
  const int32_t pressed = controls.buttons({sjis(label), sjis("キャンセル")}, 0);
  if (pressed == 0) accept(controls);
  if (pressed == 1 || controls.escape()) controls.close(0);
}

}  // namespace

std::optional<std::string> chooseFile(SdlWindow& window, Dialogs& dialogs, Disk& disk, const FileRequest& request,
                                      Choose what) {
  Dialog dialog(window);
  dialog.title = request.title;
  if (dialog.title.empty()) {
    dialog.title = sjis(what == Choose::kFileToOpen ? "開く" : what == Choose::kFileToSave ? "保存" : "フォルダの選択");
  }
  dialog.cross = true;
  Chooser chooser(dialogs, disk, request, what);
  // An empty result differs from 1 as well, so the cross and the cancel button end alike, and
  // chosenFilter is left untouched.
  if (dialog.run([&](Controls& controls) { chooser.draw(controls); }) != 1) return std::nullopt;
  if (request.chosenFilter) *request.chosenFilter = chooser.filter();
  return chooser.result();
}

}  // namespace vn
