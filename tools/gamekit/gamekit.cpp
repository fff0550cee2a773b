#include "gamekit/gamekit.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <stdexcept>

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

const std::vector<std::string>& Arguments::files(size_t count) const {
  for (const std::string& word : words_)
    if (word.starts_with("--")) throw UsageError("unknown option " + word);
  if (words_.size() != count) throw UsageError("wrong number of arguments");
  return words_;
}

std::string commandLine(const std::string& arguments) {
  std::string program = programName;
  if (program.find('/') != std::string::npos) program = std::filesystem::weakly_canonical(program).string();
  if (program.find(' ') != std::string::npos) program = "'" + program + "'";
  return program + " " + arguments;
}

Bytes readFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  Bytes data(file ? static_cast<size_t>(file.tellg()) : 0);
  file.seekg(0);
  if (!file.read(reinterpret_cast<char*>(data.data()), static_cast<std::streamsize>(data.size())))
    throw std::runtime_error("cannot read " + path);
  return data;
}

void writeFile(const std::string& path, ByteView data) {
  const std::filesystem::path folder = std::filesystem::path(path).parent_path();
  if (!folder.empty()) std::filesystem::create_directories(folder);
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
  file.close();
  if (!file) throw std::runtime_error("cannot write " + path);
}

}  // namespace vn::gamekit
