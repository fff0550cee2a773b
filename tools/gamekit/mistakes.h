// Everything that is wrong in a set of sources, to be told at once.
#pragma once

#include <stdexcept>
#include <string>
#include <vector>

namespace vn::gamekit {

// "main.script:12: there is no variable or constant 'gol'"
struct ScriptSourceError : std::runtime_error {
  explicit ScriptSourceError(const std::string& text) : std::runtime_error(text) {}
  ScriptSourceError(const std::string& where, const std::string& what)
      : std::runtime_error(where + ": " + what), place(where), message(what) {}
  std::string place, message;
};

// Games cannot show a character, of which a text has mostly many.
struct CharacterError : ScriptSourceError {
  using ScriptSourceError::ScriptSourceError;
};

class Mistakes {
 public:
  // What is wrong in several places has one line, with the first message of that `kind`.
  void add(const std::string& place, const std::string& message, const std::string& kind);
  void add(const ScriptSourceError& error) { add(error.place, error.message, error.message); }
  void add(const Mistakes& others);
  bool none() const { return list_.empty(); }
  void tell() const;  // throws a ScriptSourceError with all lines, when there are any

 private:
  struct Mistake {
    std::string kind, message;
    std::vector<std::string> places;
  };
  std::vector<Mistake> list_;
};

}  // namespace vn::gamekit
