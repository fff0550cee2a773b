#include "framework/settings_files.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"

namespace vn {

namespace {

template <class Length, class Record>
void readRecord(ByteReader& file, Record& record) {
  const ByteView data = file.bytes(file.read<Length>());
  std::copy_n(data.begin(), std::min(data.size(), sizeof record), reinterpret_cast<uint8_t*>(&record));
}

template <class Length, class Record>
void writeRecord(ByteWriter& file, const Record& record) {
  file.write(static_cast<Length>(sizeof record));
  file.write(record);
}

// A file with one record and nothing else.
template <class Length, class Record>
bool readOnlyRecord(ByteView file, Record& record) {
  ByteReader reader(file);
  readRecord<Length>(reader, record);
  return reader.ok();
}

template <class Length, class Record>
Bytes writeOnlyRecord(const Record& record) {
  ByteWriter file;
  writeRecord<Length>(file, record);
  return file.take();
}

// Length 0 is an empty text; the zero byte may be missing.
template <class Length>
void readText(ByteReader& file, std::string& text) {
  const size_t length = file.read<Length>();
  const std::string_view stored = file.fixedText(length);
  if (file.ok()) text = stored;
}

template <class Length>
void writeText(ByteWriter& file, std::string_view text) {
  text = cutToBytes(text, static_cast<Length>(-1) - 1);
  file.write(static_cast<Length>(text.empty() ? 0 : text.size() + 1));
  if (!text.empty()) file.zeroText(text);
}

}  // namespace

bool readAppFile(ByteView file, AppRecord& app) { return readOnlyRecord<uint16_t>(file, app); }
Bytes writeAppFile(const AppRecord& app) { return writeOnlyRecord<uint16_t>(app); }

bool readInfoFile(ByteView file, GameTexts& texts) {
  ByteReader reader(file);
  if (reader.left() >= 3) {
    texts.major = reader.u8();
    texts.minor = reader.u8();
    texts.revision = reader.u8();
  }
  for (std::string* text : {&texts.name, &texts.title, &texts.copyright, &texts.webAddress, &texts.saveFolderName})
    readText<uint8_t>(reader, *text);
  return reader.ok();
}

Bytes writeInfoFile(const GameTexts& texts) {
  ByteWriter file;
  for (const uint8_t number : {texts.major, texts.minor, texts.revision}) file.u8(number);
  for (const std::string* text :
       {&texts.name, &texts.title, &texts.copyright, &texts.webAddress, &texts.saveFolderName})
    writeText<uint8_t>(file, *text);
  return file.take();
}

bool readUserFile(ByteView file, Settings& settings, std::string& chosenFolder) {
  ByteReader reader(file);
  readRecord<uint16_t>(reader, settings.user);
  readRecord<uint16_t>(reader, settings.screen);
  readRecord<uint16_t>(reader, settings.game);
  readText<uint16_t>(reader, chosenFolder);
  return reader.ok();
}

Bytes writeUserFile(const Settings& settings, const std::string& chosenFolder) {
  ByteWriter file;
  writeRecord<uint16_t>(file, settings.user);
  writeRecord<uint16_t>(file, settings.screen);
  writeRecord<uint16_t>(file, settings.game);
  writeText<uint16_t>(file, chosenFolder);
  return file.take();
}

bool readConfigFile(ByteView file, AppConfig& config) {
  const bool whole = readOnlyRecord<uint32_t>(file, config);
  *std::rbegin(config.fontFace) = 0;
  return whole;
}
Bytes writeConfigFile(const AppConfig& config) { return writeOnlyRecord<uint32_t>(config); }

}  // namespace vn
