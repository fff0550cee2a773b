#include "gamekit/gamekit.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "base/text.h"
#include "gamekit/mistakes.h"
#include "platform/encoding.h"
#include "platform/utf8.h"

namespace vn::gamekit {

bool Arguments::flag(std::string_view name) { return std::erase(words_, name) > 0; }

std::string Arguments::value(std::string_view name) {
  const std::string start = std::string(name) + '=';
  const auto found =
      std::find_if(words_.begin(), words_.end(), [&](const auto& word) { return word.starts_with(start); });
  if (found == words_.end()) return {};
  const std::string value = found->substr(start.size());
  words_.erase(found);
  return value;
}

const std::vector<std::string>& Arguments::files(size_t count, size_t most) const {
  for (const std::string& word : words_)
    if (word.starts_with("--")) throw UsageError("unknown option " + word);
  if (words_.size() < count || words_.size() > std::max(count, most)) throw UsageError("wrong number of arguments");
  return words_;
}

std::string commandLine(const std::string& arguments) {
  std::string program = programName;
  if (program.find('/') != std::string::npos) program = std::filesystem::weakly_canonical(program).string();
  if (program.find(' ') != std::string::npos) program = "'" + program + "'";
  return program + " " + arguments;
}

std::string inCapitals(const std::string& utf8) { return toUtf8(toUpper(fromUtf8(utf8))); }

Bytes readFile(const std::string& path, size_t most) {
  if (!std::filesystem::exists(path)) throw std::runtime_error("there is no file " + path);
  if (std::filesystem::is_directory(path)) throw std::runtime_error(path + " is a folder");
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  Bytes data(file ? std::min(static_cast<size_t>(file.tellg()), most) : 0);
  file.seekg(0);
  if (!file.read(reinterpret_cast<char*>(data.data()), static_cast<std::streamsize>(data.size())))
    throw std::runtime_error("cannot read " + path);
  return data;
}

// What word processors put between words and lines would vanish from the screen.
static std::string withPlainBlanks(const std::string& text) {
  static constexpr std::string_view kHardBlank = "\u00A0";
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool isHard = text.compare(i, kHardBlank.size(), kHardBlank) == 0,
               isKept = text[i] == '\n' || text[i] == '\t';
    if (isHard) ++i;
    if (text[i] == '\r')
      plain += text.compare(i, 2, "\r\n") == 0 ? '\r' : '\n';
    else
      plain += isHard || (!isKept && std::iscntrl(static_cast<unsigned char>(text[i]))) ? ' ' : text[i];
  }
  return plain;
}

std::string readSource(const std::string& path, const std::string& name) {
  std::string text(asText(readFile(path)));
  if (text.starts_with(kUtf8Mark)) text.erase(0, kUtf8Mark.size());
  int line = 1;
  for (size_t at = 0; at < text.size();) {
    const size_t length = utf8Length(text, at);
    if (length == 0 || text[at] == '\0')
      throw ScriptSourceError(name + ":" + std::to_string(line), "this is no UTF-8: save the file in that encoding");
    line += text[at] == '\n';
    at += length;
  }
  return withPlainBlanks(text);
}

void writeFile(const std::string& path, ByteView data) {
  const std::filesystem::path folder = std::filesystem::path(path).parent_path();
  if (!folder.empty()) std::filesystem::create_directories(folder);
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
  file.close();
  if (!file) throw std::runtime_error("cannot write " + path);
}

void checkResult(const std::string& path, std::initializer_list<std::string_view> ends) {
  const std::string name = inCapitals(path);
  check(std::ranges::any_of(ends, [&](std::string_view end) { return name.ends_with(end); }),
        "the result's name ends with " + std::string(*ends.begin()) + ", and not as " + path);
}

void writeName(ByteWriter& to, const std::string& name) {
  check(name.size() <= ByteWriter::kLongestShortText, "the name " + toUtf8(name) + " is too long");
  to.shortText(name);
}

void forEachLine(const std::string& source,
                 const std::function<void(const std::string& first, std::istringstream& words)>& read) {
  std::istringstream lines(source);
  std::string line;
  for (int number = 1; std::getline(lines, line); ++number) {
    std::istringstream words(line);
    std::string first;
    words >> first;
    if (first.starts_with("//")) continue;
    try {
      read(first, words);
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("line " + std::to_string(number) + ": " + error.what());
    }
  }
}

void check(bool right, const std::string& wrong) {
  if (!right) throw std::runtime_error(wrong);
}

}  // namespace vn::gamekit
