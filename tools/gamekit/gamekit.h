// What all sub-commands of gamekit share: arguments, and files of the host. Whatever goes wrong is thrown as a
// std::runtime_error, whose text the user reads; a UsageError shows how the sub-command is called, too.
#pragma once

#include <functional>
#include <initializer_list>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace vn::gamekit {

struct UsageError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class Arguments {
 public:
  explicit Arguments(std::vector<std::string> words) : words_(std::move(words)) {}
  bool flag(std::string_view name);          // "--name"
  std::string value(std::string_view name);  // "--name=value"; empty when it is not given
  // What is left: `count` words, or up to `most`, and no further option.
  const std::vector<std::string>& files(size_t count, size_t most = 0) const;

 private:
  std::vector<std::string> words_;
};

// "gamekit ARGUMENTS" as the user can type it anywhere.
std::string commandLine(const std::string& arguments);
inline std::string programName = "gamekit";  // as it was started

std::string inCapitals(const std::string& utf8);  // names of files, as games compare them

Bytes readFile(const std::string& path, size_t most = SIZE_MAX);
// A text in UTF-8, without the mark that some editors write before it. Another encoding is a mistake in file `name`.
std::string readSource(const std::string& path, const std::string& name);
void writeFile(const std::string& path, ByteView data);  // with its folders
// Who names two sources loses neither: the name of a result ends as such files do.
void checkResult(const std::string& path, std::initializer_list<std::string_view> ends);

// Into data of games, in their own encoding.
void writeName(ByteWriter& to, const std::string& name);

// For sources whose lines are words with blanks between, and "//" before what nobody reads. `read` gets each line's
// first word, which an empty line does not have, and the others; what it throws gets the line's number.
void forEachLine(const std::string& source,
                 const std::function<void(const std::string& first, std::istringstream& words)>& read);
void check(bool right, const std::string& wrong);  // throws `wrong`

}  // namespace vn::gamekit
