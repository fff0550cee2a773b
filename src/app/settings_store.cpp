#include "app/settings_store.h"

#include <algorithm>

#include "app/machine_text.h"
#include "app/messages.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "resources/file_system.h"

namespace vn {

namespace {

constexpr char kUserFile[] = "USER.CFG", kConfigFile[] = "APP_CFG.DAT", kGameSaves[] = "SAVEDATA\\";
// Lies in the folder that the player chose. Games cannot make files of such a name outside their own places, so none
// can give itself a folder by writing it into the settings.
constexpr char kChosenMark[] = "/.savedata";
constexpr int kLargestScreen = 4096;

}  // namespace

bool SettingsStore::ReadGameFiles() {
  MemoryBlock file;
  const auto load = [&](const char* name) {
    if (files_.LoadFile(name, heapBlocks(), file) == 0) return true;
    tellMissing(name);
    return false;
  };
  const auto isSide = [](int side) { return side > 0 && side <= kLargestScreen; };
  AppRecord& app = settings.app;
  if (!load("SCRIPT\\YX_APP.SYS") || !readAppFile(file.bytes(), app) || !isSide(app.screenWidth) ||
      !isSide(app.screenHeight)) {
    messages_.Show(sjis("アプリケーション設定ファイルの読み込みに失敗"), Icon::kError);
    return false;
  }
  if (!load("SCRIPT\\YX_APP.INF") || !readInfoFile(file.bytes(), texts)) {
    messages_.Show(sjis("アプリケーション情報ファイルの読み込みに失敗"), Icon::kError);
    return false;
  }
  messages_.caption = texts.name;
  return true;
}

bool SettingsStore::FindPlayerFiles() {
  gameFolder_ = files_.paths().baseDirectory();
  uint8_t& mode = settings.app.saveMode;
  if (settings.app.preferDocuments && mode == kGameFolder) mode = kDocuments;
  if (!prepareUserFolder()) return false;
  if (!readUserSettings()) {
    tellMissing(kUserFile);
    messages_.Show(sjis("環境設定ファイルの読み込みに失敗"), Icon::kError);
    return false;
  }
  const std::string chosenBefore = chosenFolder_;
  if (!findSaveFolder()) return false;
  allowLinkedFolder();

  AppConfig& config = settings.config;
  for (const std::string& folder : {saveFolder, gameFolder_ + kGameSaves}) {  // the player's own, else the game's
    MemoryBlock file;
    if (files_.LoadFile(folder + kConfigFile, heapBlocks(), file) != 0) continue;
    if (!readConfigFile(file.bytes(), config)) logWarning(folder + kConfigFile + " is damaged");
    break;
  }
  if (config.startInWindow && settings.screen.screenMode == kFullScreen) settings.screen.screenMode = kWindowScreen;
  if (config.resolutionMethod == 0) config.resolutionMethod = 1;
  if (config.drawingMethod == 0) config.drawingMethod = 1;
  if (chosenFolder_ != chosenBefore) Save();
  return true;
}

bool SettingsStore::prepareUserFolder() {
  const uint8_t mode = settings.app.saveMode;
  if (mode == kGameFolder) userFolder = placeOfGame();
  if (mode == kGameFolder || mode > kCommonData) return true;

  PathMapper& paths = files_.paths();
  SpecialFolder place = mode == kDocuments    ? SpecialFolder::kDocuments
                        : mode == kCommonData ? SpecialFolder::kCommonData
                                              : SpecialFolder::kUserData;
  if (mode == kCommonData && !paths.toExisting(paths.specialFolder(place))) place = SpecialFolder::kUserData;
  userFolder = paths.specialFolder(place) + folderName() + '\\';
  paths.keepOldFolder(userFolder, kUserFile);
  if (exists(userFolder + kUserFile)) return true;
  if (exists(userFolder)) {
    if (!askToUse(userFolder, mode == kChosenFolder)) return false;
  } else if (!makeFolder(userFolder)) {
    return true;
  }
  MemoryBlock file;
  if (const auto path = paths.forWriting(userFolder + kUserFile, Links::kFollow);
      path && files_.LoadFile(kUserFile, heapBlocks(), file) == 0)
    replaceFile(files_.disk(), *path, file.bytes(), Links::kFollow);
  return true;
}

// Games also lie where their player has no right to write. What he keeps of such a one lies among his own data. Only
// that right counts, and neither what lies where nor what the disk takes today: so he finds his saves again at each
// start. In a place that is new he begins with a copy of what lies in the other one, and stays there until it is made.
std::string SettingsStore::placeOfGame() const {
  PathMapper& paths = files_.paths();
  Disk& disk = files_.disk();
  const auto saves = paths.toHost(gameFolder_ + kGameSaves);
  if (!saves) return gameFolder_;
  const std::string own = paths.specialFolder(SpecialFolder::kUserData) + folderName();
  const auto before = paths.toExisting(own + '\\' + kGameSaves);
  const auto target = disk.target(*saves);  // none on a disk that is missing
  if (disk.mayWrite(*saves) && (!before || !target || disk.facts(*target) || paths.copyFolder(*before, *target)))
    return gameFolder_;
  const auto to = paths.forWriting(own + '\\' + kGameSaves, Links::kFollow);
  if (!to) return gameFolder_;
  if (!disk.facts(*to)) {
    // An earlier version kept them apart for each copy of the game in which somebody else had saved.
    const std::string earlier = own + formatted(" %08X\\", checksum(asBytes(target.value_or(*saves))));
    if (!paths.copyFolder(paths.toExisting(earlier + kGameSaves).value_or(*saves), *to)) return gameFolder_;
  }
  logInfo("The player's files of this game lie in " + shown(own));
  return own + '\\';
}

// The player's own file, else the one that comes with the game, on disk or in an archive. A damaged one gives what can
// be read, and an empty one nothing: the rest keeps its defaults.
bool SettingsStore::readUserSettings() {
  bool there = false;
  for (const std::string& name : {userFolder + kUserFile, std::string(kUserFile)}) {
    MemoryBlock file;
    const bool read = files_.LoadFile(name, heapBlocks(), file) == 0;
    if (!read && !exists(name)) continue;
    there = true;
    if (!readUserFile(file.bytes(), settings, chosenFolder_)) logWarning(name + " is damaged");
    if (read) break;
  }
  return there;
}

bool SettingsStore::findSaveFolder() {
  const uint8_t mode = settings.app.saveMode;
  if (mode == kChosenFolder) return chooseSaveFolder();
  saveFolder = mode > kCommonData ? gameFolder_ : userFolder;
  if (mode == kGameFolder) {
    saveFolder += kGameSaves;
    makeFolder(saveFolder);
  }
  return true;
}

// Scripts write files of theirs beside the saves, also where the player has put a link to another place. One that leads
// to where other programs keep their settings is for the saves alone: it may have come with the game.
void SettingsStore::allowLinkedFolder() {
  const auto folder = files_.paths().toExisting(saveFolder);
  const auto target = folder ? files_.disk().target(*folder) : std::nullopt;
  if (target && *target != *folder && target->find("/.") == HostPath::npos) files_.paths().allowWriting(saveFolder);
}

bool SettingsStore::chooseSaveFolder() {
  PathMapper& paths = files_.paths();
  paths.keepOldFolder(chosenFolder_, kChosenMark + 1);  // its name without the slash
  const auto known = chosenFolder_.empty() ? std::nullopt : paths.toExisting(chosenFolder_);
  if (known && files_.disk().facts(*known + kChosenMark)) {
    paths.allowWriting(chosenFolder_);
    saveFolder = chosenFolder_ + '\\';
    return true;
  }
  if (!chosenFolder_.empty() &&
      !messages_.AskYesNo(shown(chosenFolder_) + sjis("\nセーブデータ作成フォルダが見つかりません。\n"
                                                      "新しくセーブデータ作成フォルダを設定しますか？"),
                          Icon::kQuestion))
    return refuseToStart();

  const std::string documents = paths.specialFolder(SpecialFolder::kDocuments);
  const auto chosen =
      messages_.ChooseFolder({.title = sjis("「") + texts.name + sjis("」\nセーブデータ作成フォルダの選択"),
                              .folder = paths.toExisting(documents).value_or("")});
  std::string folder = chosen ? paths.toEngine(*chosen).value_or("") : "";
  if (folder.empty()) return refuseToStart();
  endWithSeparator(folder);
  folder += folderName();
  if (exists(folder) && !askToUse(folder, false)) return false;
  paths.allowWriting(folder);
  if (!exists(folder) && !makeFolder(folder)) return refuseToStart();
  files_.disk().open(*paths.toHost(folder) + kChosenMark, OpenMode::kCreateAlways);
  chosenFolder_ = folder;
  saveFolder = folder + '\\';
  return true;
}

bool SettingsStore::refuseToStart() {
  messages_.Show(sjis("セーブデータ作成フォルダがないため、起動できません。"), Icon::kWarning);
  return false;
}

bool SettingsStore::askToUse(const std::string& folder, bool forSettings) {
  const std::string name = sjis("「") + texts.name + sjis("」");
  const std::string question =
      forSettings ? sjis(
                        "の環境設定データを作成します。\n"
                        "作成する設定ファイルと同名のファイルが存在する場合、上書きされます。\nよろしいですか？")
                  : sjis(
                        "のセーブデータを作成します。\n作成するセーブファイルと同名のファイルが存在する場合、\n"
                        "上書きされる可能性があります。\nよろしいですか？");
  if (messages_.AskYesNo(shown(folder) + sjis("\nに、") + name + question, Icon::kQuestion)) return true;
  messages_.Show(shown(folder) + sjis("\nを移動させるか名前を変更して、セーブデータを保存できる状態にしてから、\n") +
                     name + sjis("を再度、実行して下さい。"),
                 Icon::kWarning);
  return false;
}

bool SettingsStore::makeFolder(const std::string& folder) {
  Disk& disk = files_.disk();
  if (const auto path = files_.paths().forWriting(folder, Links::kFollow); path && disk.makeFolder(*path)) {
    const FileReplacement trial(disk, *path + kChosenMark);  // gone again
    if (trial.file() && trial.file()->writeAt(0, asBytes("?")) == 1) return true;
  }
  cannotSave_ = true;
  messages_.Show(shown(folder) + sjis("\nセーブデータ作成フォルダの作成に失敗しました。\n"
                                      "セーブデータの作成、アプリケーション設定の保存を行うことができません。"),
                 Icon::kError);
  return false;
}

bool SettingsStore::exists(const std::string& path) const {
  const std::optional<HostPath> place = files_.paths().toHost(path);
  return place && files_.disk().facts(*place);
}

std::string SettingsStore::shown(const std::string& folder) const {
  return fromUtf8(files_.paths().toHost(folder).value_or(""));
}

void SettingsStore::tellMissing(const char* name) const {
  logError("there is no " + std::string(name) + " in " + shown(files_.paths().baseDirectory()));
}

// It comes from the game's data and may hold folders ("COMPANY\GAME"), but no way up.
std::string SettingsStore::folderName() const {
  std::string name = texts.saveFolderName.empty() ? texts.name + " SaveData" : texts.saveFolderName;
  std::replace(name.begin(), name.end(), ':', '_');
  const std::string path = "X:\\" + name;
  const auto plain = normalisePath(path);
  if (!name.empty() && plain && plain->size() == path.size()) return name;
  logWarning("the game's save folder has an unusable name: " + name);
  return "SaveData";
}

bool SettingsStore::Save() {
  if (settings.app.saveMode > kCommonData || saveFolder.empty()) return true;
  if (!settings.config.saveWindowPosition) settings.screen.left = settings.screen.top = -1;
  const bool user =
      write(userFolder + kUserFile, writeUserFile(settings, chosenFolder_), "環境設定ファイルの保存に失敗");
  const bool config =
      write(saveFolder + kConfigFile, writeConfigFile(settings.config), "アプリケーション設定ファイルの保存に失敗");
  return user && config;
}

bool SettingsStore::write(const std::string& path, const Bytes& data, const char* failure) {
  const auto host = files_.paths().forWriting(path, Links::kFollow);
  if (host && replaceFile(files_.disk(), *host, data, Links::kFollow)) return true;
  if (!cannotSave_) messages_.Show(sjis(failure), Icon::kError);
  return false;
}

Size SettingsStore::windowSize() const {
  const Size screen{settings.app.screenWidth, settings.app.screenHeight};
  const uint8_t preset = settings.config.windowSizePreset;
  if (preset != 1 && preset != 2) return screen;
  const int32_t height = preset == 1 ? 576 : 450;
  return {screen.width * height / screen.height, height};
}

}  // namespace vn
