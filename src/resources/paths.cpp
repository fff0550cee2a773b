/*
 * Translates between engine paths such as C:\GAME\A.TXT and host paths, and decides which of them
 * a game may write, change, start or load. Text functions join and cut engine paths; place()
 * splits a full one into a host root and steps, and find() asks the disk for them. toEngine goes
 * the other way and tests its answer with toHost. Writing and changing first bring over old
 * folders, then resolve, then compare with the allowed roots. lock_ is held for short stretches
 * and never across a call to another method here that takes it.
 */
#include "resources/paths.h"

#include <algorithm>
#include <cstring>

#include "base/text.h"
#include "platform/encoding.h"
#include "platform/log.h"

namespace vn {

namespace {

constexpr auto npos = std::string_view::npos;
constexpr std::string_view kGameFolder = "C:\\GAME\\";

bool isSeparator(char c) { return c == '\\' || c == '/'; }

// Start of the last separator in front of `end`, stepping by characters.
size_t lastSeparator(std::string_view path, size_t end = npos) {
  // Goes forward from the start: the second byte of a two-byte character may look like a
  // backslash, and only from the front can the two be told apart.
  end = std::min(end, path.size());
  size_t found = npos;
  for (size_t at = 0; at < end; at += characterLength(path, at))
    if (isSeparator(path[at])) found = at;
  return found;
}

size_t firstSeparator(std::string_view path, size_t from) {
  return std::min(findCharacter(path, '\\', from), findCharacter(path, '/', from));
}

bool endsInSeparator(std::string_view path) { return !path.empty() && lastSeparator(path) == path.size() - 1; }

// "\\server" or "\\server\": nothing can be cut from it.
bool isServerRoot(std::string_view path) {
  return path.starts_with("\\\\") && firstSeparator(path, 2) >= path.size() - 1;
}

// "\a\..\..\b\\c" gives b, c: a ".." with nothing left to take back is dropped, so no path climbs
// above its drive.
std::vector<std::string> stepsOf(std::string_view path) {
  std::vector<std::string> steps;
  for (size_t at = 0; at < path.size();) {
    const size_t end = std::min(firstSeparator(path, at), path.size());
    const std::string_view step = path.substr(at, end - at);
    if (step == "..") {
      if (!steps.empty()) steps.pop_back();
    } else if (!step.empty() && step != ".") {
      steps.emplace_back(step);
    }
    at = end + 1;
  }
  return steps;
}

bool beginsWithDrive(std::string_view path) {
  return path.size() >= 2 && path[1] == ':' && (path.size() == 2 || isSeparator(path[2])) &&
         ((path[0] >= 'A' && path[0] <= 'Z') || (path[0] >= 'a' && path[0] <= 'z'));
}

constexpr std::string_view kWideDot = "\x81\x44";  // "．"

// Dots of folder names written so that no search for an extension finds them, and back.
std::string replaceAll(std::string text, std::string_view from, std::string_view to) {
  // Compares whole characters, so a byte inside a two-byte one is left alone. The step is measured
  // after the replacement and leaps over what was put in.
  for (size_t at = 0; at < text.size(); at += characterLength(text, at))
    if (std::string_view(text).substr(at, characterLength(text, at)) == from) text.replace(at, from.size(), to);
  return text;
}

// Nothing lies below a folder that is not there ("").
bool liesBelow(const HostPath& path, const HostPath& folder) {
  // The check for '/' keeps "/a/bcd" from lying below "/a/b". A folder does not lie below itself.
  return !folder.empty() && path.size() > folder.size() + 1 && path.starts_with(folder) && path[folder.size()] == '/';
}

HostPath withoutEndingSlash(HostPath path) {
  while (!path.empty() && path.back() == '/') path.pop_back();
  // "/" becomes "", so that a root and '/' + step join with a single slash.
  return path;
}

}  // namespace

// Answers 0 for a path that cannot be made, 1 for an absolute one and 2 for one joined to `base`,
// which has to end in a separator. "..\A.TXT" on "C:\GAME\" cuts the base to "C:\" and gives
// "C:\A.TXT". `out` changes only on success.
int MakeFullPath(std::string& out, std::string_view path, std::string_view base) {
  std::string folder;
  size_t untouched = 0;
  int result = 1;
  if (path.starts_with("\\\\")) {
    untouched = 2;
  } else if (findCharacter(path, ':') == npos) {
    result = 2;
    folder = base;
    while (path.starts_with('.')) {
      const size_t dots = path.starts_with("..") ? 2 : 1;
      if (path.size() == dots || !isSeparator(path[dots])) break;  // a name that begins with a dot
      if (dots == 2 && RemoveLastPathComponent(folder) == PathCut::kNothingToCut) return 0;
      path.remove_prefix(dots + 1);
    }
    if (folder.empty()) return 0;
    // A separator in front does not lead to the root of the drive: "\A.TXT" on "C:\GAME\" gives
    // "C:\GAME\A.TXT".
    if (!path.empty() && isSeparator(path[0])) path.remove_prefix(1);
    untouched = folder.size();
  }
  folder += path;
  if (folder.size() > kMaxPath) return 0;
  for (size_t at = untouched; at < folder.size(); at += characterLength(folder, at))
    if (folder[at] == '/') folder[at] = '\\';
  out = std::move(folder);
  return result;
}

PathCut RemoveLastPathComponent(std::string& path) {
  if (path.size() < 3) return PathCut::kNothingToCut;
  if (isServerRoot(path)) return PathCut::kCut;
  const bool folder = endsInSeparator(path);
  const size_t at = lastSeparator(path, folder ? path.size() - 1 : npos);
  // "C:\" stays as it is and counts as cut, so ".." at the root of a drive is no error.
  if (at == npos) return folder ? PathCut::kCut : PathCut::kNothingToCut;
  path.resize(at + 1);
  return PathCut::kCut;
}

std::string GetFileNamePart(std::string_view path, bool lastFolder) {
  if (isServerRoot(path)) return std::string(lastFolder ? path : "");
  if (!endsInSeparator(path)) return std::string(path.substr(lastSeparator(path) + 1));
  if (!lastFolder) return {};
  const size_t at = lastSeparator(path, path.size() - 1);
  return std::string(at == npos ? path : path.substr(at + 1, path.size() - at - 2));
}

// The last dot of the whole path counts, even in a folder name: "C:\A.B\C" gives "B\C". That is
// why toEngine writes the dots of folders as kWideDot.
std::string GetFileExtension(std::string_view path) {
  const size_t dot = findLastCharacter(path, '.');
  return std::string(dot == npos ? std::string_view() : path.substr(dot + 1));
}

std::string RemoveFileExtension(std::string& path) {
  std::string extension = GetFileExtension(path);
  path.resize(std::min(findLastCharacter(path, '.'), path.size()));
  return extension;
}

// Leaves "C:\GAME\" in `path` and returns "A.TXT" for "C:\GAME\A.TXT". A path without a separator,
// with one at its end or with only a server stays whole and gives no name.
std::string SplitFileName(std::string& path) {
  const size_t at = lastSeparator(path);
  if (at == npos || at == path.size() - 1 || isServerRoot(path)) return {};
  std::string name = path.substr(at + 1);
  path.resize(at + 1);
  return name;
}

void endWithSeparator(std::string& path) {
  if (!endsInSeparator(path)) path += '\\';
}

// "C:\GAME\X\..\\A" becomes "C:\GAME\A", in the same case. Server paths have no drive and give
// nothing; a drive alone gets its separator, "C:" becoming "C:\".
std::optional<std::string> normalisePath(std::string_view path) {
  if (!beginsWithDrive(path)) return std::nullopt;
  std::string result(path.substr(0, 2));
  for (const std::string& step : stepsOf(path.substr(2))) result += '\\' + step;
  if (result.size() == 2 || endsInSeparator(path)) result += '\\';
  return result;
}

constexpr char kLentDrive = 'Y', kOwnFolder[] = "/stagerun";

// The drives that stand for special folders. C: holds the game, Z: is the host's root, and Y: what lend() names.
const PathMapper::Drive PathMapper::kDrives[] = {
    {'D', true, SpecialFolder::kDocuments},
    {'E', true, SpecialFolder::kPictures},
    {'F', true, SpecialFolder::kUserData, kOwnFolder},
    {'G', true, SpecialFolder::kCommonData, kOwnFolder},
    {'H', true, SpecialFolder::kDesktop},
    {'T', true, SpecialFolder::kTemporary},
    {'W', false, SpecialFolder::kSystem},
};

PathMapper::PathMapper(Disk& disk, System& system) : disk_(disk), system_(system) {
  InitBaseDirectory(system.programFolder());
}

void PathMapper::InitBaseDirectory(const HostPath& folder) {
  ScopedHold hold(lock_);
  game_ = withoutEndingSlash(folder);
  base_ = kGameFolder;
}

int PathMapper::SetBaseDirectory(std::string_view path) {
  std::string full;
  if (!MakeFullPath(full, path)) return 1;
  endWithSeparator(full);
  if (full.size() > kMaxPath) return 1;
  ScopedHold hold(lock_);
  // Only the start for relative names moves; C:\GAME still means the same host folder.
  base_ = std::move(full);
  return 0;
}

std::string PathMapper::baseDirectory() const {
  ScopedHold hold(lock_);
  return base_;
}

int PathMapper::MakeFullPath(std::string& out, std::string_view path) const {
  return vn::MakeFullPath(out, path, baseDirectory());
}

std::string PathMapper::specialFolder(SpecialFolder folder) const {
  for (const Drive& drive : kDrives)
    if (drive.folder == folder) return {drive.letter, ':', '\\'};
  return {};
}

HostPath PathMapper::rootOf(const Drive& drive) const {
  ScopedHold hold(lock_);
  HostPath& root = roots_[drive.letter];
  // The system is asked once per drive, and again only while it has no folder to name. An empty
  // root is returned without `own`, which tells place() that the drive leads nowhere.
  if (root.empty()) root = withoutEndingSlash(system_.specialFolder(drive.folder));
  return root.empty() ? root : root + drive.own;
}

HostPath PathMapper::gameFolder() const {
  ScopedHold hold(lock_);
  return game_;
}

// "F:\SAVE\1.DAT" gives the steps SAVE and 1.DAT, the user data folder with kOwnFolder behind it
// as root, and the same without it as oldRoot. Drives without an `own` part get no oldRoot, and
// neither do folders that stay in the old place.
std::optional<PathMapper::Place> PathMapper::place(std::string_view fullPath) const {
  if (!beginsWithDrive(fullPath)) return std::nullopt;
  Place place{{}, stepsOf(fullPath.substr(2))};
  const char letter = fullPath[0] & ~0x20;
  if (letter == 'Z') return place;  // its root is "/"
  if (letter == 'C') {
    if (place.steps.empty() || compareIgnoringCase(place.steps[0], "GAME") != 0) return std::nullopt;
    place.steps.erase(place.steps.begin());
    ScopedHold hold(lock_);
    place.root = game_;
  }
  if (letter == kLentDrive && !place.steps.empty()) {
    ScopedHold hold(lock_);
    for (const auto& [name, path] : lent_)
      if (compareIgnoringCase(place.steps[0], name) == 0) place.root = path;
    place.steps.erase(place.steps.begin());
  }
  for (const Drive& drive : kDrives) {
    if (drive.letter != letter) continue;
    place.root = rootOf(drive);
    if (!*drive.own || place.root.empty()) continue;
    const HostPath old = place.root.substr(0, place.root.size() - std::strlen(drive.own));
    ScopedHold hold(lock_);
    // A folder that keepOldFolder has marked stays where it was, with all below it: the old root
    // becomes the root, and nothing is left to bring over.
    const bool stays = std::any_of(oldFolders_.begin(), oldFolders_.end(), [&](const OldFolder& folder) {
      return folder.root == old && folder.steps.size() <= place.steps.size() &&
             std::equal(folder.steps.begin(), folder.steps.end(), place.steps.begin(),
                        [](const std::string& a, const std::string& b) { return compareIgnoringCase(a, b) == 0; });
    });
    (stays ? place.root : place.oldRoot) = old;
  }
  return place.root.empty() ? std::nullopt : std::optional(std::move(place));
}

std::optional<HostPath> PathMapper::find(const HostPath& root, const Place& place, size_t steps) const {
  // Both spellings are built side by side, since a wide dot may stand for a real dot on disk or
  // for itself. The one as written is tried first.
  HostPath path = root, dotted = root;
  for (size_t i = 0; i < steps; ++i) {
    const std::string& step = place.steps[i];
    const std::string withDots = replaceAll(step, kWideDot, ".");
    path += '/' + toUtf8(step);
    // Nothing that a game writes may become a step upwards here.
    dotted += '/' + toUtf8(withDots == "." || withDots == ".." ? step : withDots);
  }
  if (path.empty()) return "/";
  std::optional<HostPath> found = disk_.find(path);
  return found || dotted == path ? found : disk_.find(dotted);
}

std::optional<HostPath> PathMapper::toExisting(std::string_view fullPath) const {
  const std::optional<Place> place = this->place(fullPath);
  if (!place) return std::nullopt;
  const size_t steps = place->steps.size();
  std::optional<HostPath> found = find(place->root, *place, steps);
  if (found || place->oldRoot.empty()) return found;
  found = find(place->oldRoot, *place, steps);
  // Files come over together with their folder: one that is missing there now has been moved away since.
  const bool movedAway = found && steps > 1 && find(place->root, *place, steps - 1) && !isFolder(*found);
  // With F:\SAVE already in the new place, an old 1.DAT in it is not found any more; an old file
  // at the top of the drive still is.
  return movedAway ? std::nullopt : found;
}

std::optional<HostPath> PathMapper::toHost(std::string_view fullPath) const {
  const std::optional<Place> place = this->place(fullPath);
  if (!place) return std::nullopt;
  // As much of the path as exists, then the names as they are written.
  std::optional<HostPath> path;
  // For C:\GAME\SAVE\NEW.DAT with only SAVE on disk this ends at 1: find() gives the folder and
  // NEW.DAT is added as written. Not even the root has to exist.
  size_t existing = place->steps.size();
  while (!(path = find(place->root, *place, existing)) && existing > 0) --existing;
  if (!path) path = place->root;
  for (size_t i = existing; i < place->steps.size(); ++i)
    *path = withoutEndingSlash(*path) + '/' + toUtf8(place->steps[i]);
  return path;
}

std::optional<std::string> PathMapper::toEngine(const HostPath& hostPath) const {
  const HostPath path = withoutEndingSlash(hostPath);
  // The deepest folder that has an engine path of its own.
  HostPath root;
  std::string result = "Z:";
  const auto consider = [&](const HostPath& folder, std::string prefix) {
    if (folder.size() <= root.size() || !(path == folder || liesBelow(path, folder))) return;
    root = folder;
    result = std::move(prefix);
  };
  {
    ScopedHold hold(lock_);
    consider(game_, "C:\\GAME");
  }
  for (const Drive& drive : kDrives) consider(rootOf(drive), {drive.letter, ':'});
  const std::optional<FileFacts> facts = disk_.facts(path);
  for (size_t at = root.size(); at < path.size();) {
    const size_t end = std::min(path.find('/', at + 1), path.size());
    std::string step;
    if (!fromUtf8Exactly(std::string_view(path).substr(at + 1, end - at - 1), step)) return std::nullopt;
    result += '\\';
    // A folder's dots are widened and a file's own stay, so "/A.B/C.TXT" keeps only the dot in
    // front of TXT.
    result += end < path.size() || (facts && facts->folder) ? replaceAll(step, ".", kWideDot) : step;
    at = end;
  }
  if (result.size() == 2) result += '\\';
  // A name may still mean something else on the way back: one with a backslash in it, or a twin of different case.
  if (result.size() > kMaxPath || toHost(result) != (path.empty() ? "/" : path)) return std::nullopt;
  return result;
}

std::string PathMapper::lend(const HostPath& path) {
  if (std::optional<std::string> own = toEngine(path)) return *own;
  // Games look at the end of the name.
  std::string extension;
  const size_t dot = path.rfind('.');
  if (dot == HostPath::npos || path.find('/', dot) != HostPath::npos || path.size() - dot > 8 ||
      !fromUtf8Exactly(std::string_view(path).substr(dot), extension))
    extension.clear();
  ScopedHold hold(lock_);
  // The count makes the name unique as long as entries are only added. place() finds the path
  // again by this name.
  const std::string name = "FILE" + std::to_string(lent_.size() + 1) + extension;
  lent_.emplace_back(name, path);
  return std::string{kLentDrive, ':', '\\'} + name;
}

// --- What a game may do.

HostPath PathMapper::really(const HostPath& path) const {
  // Without a target, the folder is resolved and the last name put back: with /a/link leading to
  // /b, a new /a/link/c gives /b/c.
  if (std::optional<HostPath> target = disk_.target(path)) return *target;
  const size_t slash = path.rfind('/');
  return slash == HostPath::npos || slash == 0 ? path : really(path.substr(0, slash)) + path.substr(slash);
}

bool PathMapper::belongs(const HostPath& path, Seen roots) const {
  // The roots must be seen the same way as `path` was made, resolved or as named, or the
  // comparison of text fails.
  const auto seen = [&](HostPath root) { return roots == Seen::kFollowed && !root.empty() ? really(root) : root; };
  if (liesBelow(path, seen(gameFolder()))) return true;
  // A folder may be the user's home, where names with a dot in front are the settings of other programs, or his desktop
  // with the starters of others.
  const std::string name = toUpper(path.substr(0, path.find_last_not_of(". ") + 1));  // as some disks take it
  const auto holds = [&](const HostPath& root) {
    // The search for dots starts behind the root: "/home/u/.x/y" is refused for "/home/u", but a
    // dot above the root does not count.
    return liesBelow(path, root) && path.find("/.", root.size()) == HostPath::npos && !name.ends_with(".DESKTOP");
  };
  for (const Drive& drive : kDrives)
    if (drive.writable && holds(seen(rootOf(drive)))) return true;
  ScopedHold hold(lock_);
  return std::any_of(chosen_.begin(), chosen_.end(),
                     [&](const HostPath& chosen) { return path == chosen || holds(chosen); });
}

// On some disks a name means the same with dots behind it.
bool PathMapper::isPlugin(const HostPath& path) const {
  const HostPath game = really(gameFolder());
  if (!liesBelow(path, game)) return false;
  std::string step = path.substr(game.size() + 1, path.find('/', game.size() + 1) - game.size() - 1);
  step.resize(step.find_last_not_of(". ") + 1);
  return compareIgnoringCase(step, kPluginFolder) == 0;
}

// Also what holds such code: it could be moved away, and something else put in its place.
bool PathMapper::isCode(const HostPath& path) const {
  const HostPath program = really(system_.programFolder()), game = really(gameFolder());
  const auto holds = [&](const HostPath& folder) { return path == folder || liesBelow(folder, path); };
  if (isPlugin(path) || holds(game) || holds(program)) return true;
  return path.substr(0, path.rfind('/')) == program && (path.ends_with(".so") || path == really(system_.programFile()));
}

std::optional<HostPath> PathMapper::allowed(std::string_view fullPath, std::optional<HostPath> path, Seen roots) const {
  // Code is tested on the resolved path even if the caller passed it as named, so a link to code
  // is refused as well.
  if (!path || !belongs(*path, roots) || isCode(really(*path))) {
    logWarning("a game may not write here: " + std::string(fullPath));
    return std::nullopt;
  }
  // A special folder comes into being with the first file in it.
  for (const Drive& drive : kDrives)
    if (const HostPath root = rootOf(drive);
        drive.writable && (liesBelow(*path, root) || liesBelow(*path, really(root))))
      disk_.makeFolder(root);
  if (onWriting) onWriting(fullPath);
  return path;
}

std::optional<HostPath> PathMapper::forWriting(std::string_view fullPath, Links links) const {
  // bringOver has to come first: toHost looks only in the new place, and files that have not come
  // over yet would not be seen there. If it fails, nothing may be written.
  std::optional<HostPath> path = bringOver(fullPath) ? toHost(fullPath) : std::nullopt;
  if (links == Links::kFollow) return allowed(fullPath, std::move(path), Seen::kAsNamed);
  if (path) {
    const size_t slash = path->rfind('/');
    // Resolves the folder but not the last name, so that a link itself is what gets written. A
    // slash at 0 leaves an empty folder, not "/".
    path = (slash == 0 ? "" : really(path->substr(0, slash))) + path->substr(slash);
  }
  return allowed(fullPath, std::move(path), Seen::kFollowed);
}

std::optional<HostPath> PathMapper::forChanging(std::string_view fullPath) const {
  const std::optional<HostPath> path = bringOver(fullPath) ? toHost(fullPath) : std::nullopt;
  // Here the last name is resolved too: what changes is what a link leads to, and that must lie in
  // an allowed place.
  return allowed(fullPath, path ? std::optional(really(*path)) : std::nullopt, Seen::kFollowed);
}

std::optional<HostPath> PathMapper::forStarting(std::string_view fullPath) const {
  const std::optional<HostPath> path = toExisting(fullPath);
  if (path) {
    const HostPath meant = really(*path);
    // belongs() takes only what lies below a root, so the roots themselves are tested here.
    const auto isRootOf = [&](const Drive& drive) { return drive.writable && really(rootOf(drive)) == meant; };
    if (belongs(meant, Seen::kFollowed) || meant == really(gameFolder()) ||
        std::any_of(std::begin(kDrives), std::end(kDrives), isRootOf))
      return path;
  }
  logWarning("a game may not start this: " + std::string(fullPath));
  return std::nullopt;
}

std::optional<HostPath> PathMapper::forLoading(std::string_view fullPath) const {
  std::optional<HostPath> path = toHost(fullPath);
  return path && isPlugin(*path = really(*path)) ? path : std::nullopt;
}

void PathMapper::allowWriting(std::string_view fullPath) {
  const std::optional<HostPath> path = toHost(fullPath);
  if (!path) return;
  HostPath meant = really(*path);
  ScopedHold hold(lock_);
  // Kept both as named and resolved, because belongs() compares these as they stand while
  // forWriting may bring either kind.
  chosen_.push_back(*path);
  chosen_.push_back(std::move(meant));
}

// --- Folders of earlier versions, which lay beside those of other programs.

void PathMapper::keepOldFolder(std::string_view fullPath, std::string_view file) {
  std::string folder(fullPath);
  endWithSeparator(folder);
  std::optional<Place> place = this->place(folder + std::string(file));
  if (!place || place->oldRoot.empty() || find(place->root, *place, place->steps.size() - 1) ||
      !find(place->oldRoot, *place, place->steps.size()))
    return;
  {
    place->steps.pop_back();
    ScopedHold hold(lock_);
    oldFolders_.push_back({place->oldRoot, std::move(place->steps)});
  }
  // After the entry is made, because toHost then leads to the old folder; and after the lock is
  // gone, as allowWriting takes it itself.
  allowWriting(folder);
}

// What lay there comes over before a game writes there for the first time: a folder with its files, whole or not at
// all.
bool PathMapper::bringOver(std::string_view fullPath) const {
  const std::optional<Place> place = this->place(fullPath);
  if (!place || place->oldRoot.empty()) return true;
  ScopedHold hold(comingOver_);  // threads may come first together: one copies, and the others find what it has made
  HostPath folder = place->root;
  // From the top down: for F:\SAVE\A\1.DAT first SAVE is copied with its files, then A with its
  // own, and 1.DAT is there when its turn comes. The walk ends where the old place has nothing
  // more.
  for (size_t steps = 1; steps <= place->steps.size(); ++steps) {
    const std::optional<HostPath> old = find(place->oldRoot, *place, steps), now = find(place->root, *place, steps);
    if (!old) break;
    const HostPath fresh = folder + old->substr(old->rfind('/'));
    folder = now.value_or(fresh);
    // What is there already is never overwritten. A file below the first step that is missing came
    // with its folder once and is gone since, so it is not copied again.
    if (now) continue;
    // A file alone lay among those of other programs.
    if (isFolder(*old) ? !copyFolder(*old, fresh)
                       : steps == 1 && !(disk_.makeFolder(place->root) && copyFile(disk_, *old, fresh)))
      return false;
  }
  return true;
}

bool PathMapper::copyFolder(const HostPath& from, const HostPath& to) const {
  if (!disk_.makeFolder(to.substr(0, to.rfind('/')))) return false;
  // Filled under another name and renamed at the end, so a folder cut short never looks like a
  // finished one.
  const HostPath unfinished = disk_.unfinishedFile(to);
  bool whole = disk_.makeFolder(unfinished);
  std::vector<HostPath> copies;
  for (const FileFacts& file : disk_.list(from)) {
    const std::string name = '/' + toUtf8(file.name);
    // Folders inside are left out; bringOver copies those on its way one by one.
    if (file.folder || !whole || !disk_.open(from + name, OpenMode::kRead)) continue;  // nobody could read that one
    // Noted before the copy, so that a half-written file is removed too.
    copies.push_back(unfinished + name);
    whole = copyFile(disk_, from + name, copies.back());
  }
  if (whole && disk_.rename(unfinished, to)) return true;
  for (const HostPath& copy : copies) disk_.remove(copy);
  disk_.remove(unfinished);
  return false;
}

bool PathMapper::isFolder(const HostPath& path) const {
  const std::optional<FileFacts> facts = disk_.facts(path);
  return facts && facts->folder;
}

}  // namespace vn
