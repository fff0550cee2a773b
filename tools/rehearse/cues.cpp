/*
 * Turns the text of a rehearsal into actions with times. readCues splits it into lines, finds each
 * cue by name in kCues and lets that entry's reader check the words behind it. A reader does
 * nothing yet: it returns a function that acts on a Stage later, mostly by putting window events
 * into the offline platform, or none when the words make no sense. The actions around held keys
 * share the key and the press count in the Stage.
 */
#include "rehearse/cues.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "platform/keys.h"
#include "platform/typed_text.h"
#include "platform/utf8.h"
#include "rehearse/picture.h"

namespace vn {

namespace {

using Act = std::function<void(Stage&)>;
using Kind = WindowEvent::Kind;

constexpr std::string_view kKeyNames = "a key as SDL names it: Return, Escape, PageDown, Left Ctrl, F5, A";
constexpr uint32_t kLatest = 0x7FFFFFFF;  // half of the clock's range, in which times can be compared

// Drops "\r" too, so lines that end in "\r\n" read the same. The result is a view into `text` and
// lives no longer than that.
std::string_view trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r";
  const size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

// Takes the first word off `text`.
std::string_view takeWord(std::string_view& text) {
  // Without a blank the whole text is the word and nothing remains. `text` must not begin with a
  // blank, or the word would be empty.
  const std::string_view word = text.substr(0, text.find_first_of(" \t"));
  text = trimmed(text.substr(word.size()));
  return word;
}

// The word is gone from `text` even when it is no number. The whole word has to be one: "12px",
// "+1" and a value too large for the type give nothing.
template <class Number>
std::optional<Number> takeNumber(std::string_view& text) {
  const std::string_view word = takeWord(text);
  Number number{};
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  if (word.empty() || error != std::errc() || end != word.data() + word.size()) return std::nullopt;
  return number;
}

Act put(WindowEvent event) {
  return [event](Stage& stage) { stage.platform.put(event); };
}

Act picture(std::string_view name) {
  // Only a plain name passes, so the picture lands directly in OUT.
  if (name.empty() || name.find('/') != name.npos || name == "." || name == "..") return nullptr;
  // The name is copied, because the view points into the text of the cues and the action runs
  // later.
  return [name = std::string(name)](Stage& stage) {
    const Size size = stage.platform.pictureSize();
    if (!savePicture(stage.out + "/" + name, size, stage.platform.window().shownPicture()))
      logError("cannot save the picture " + fromUtf8(name));
  };
}

Act move(std::string_view rest) {
  // The two are read in the order in which they are declared, so x is the first number.
  const auto x = takeNumber<int32_t>(rest), y = takeNumber<int32_t>(rest);
  if (!x || !y || !rest.empty()) return nullptr;
  return put({.kind = WindowEvent::kPointer, .position = {*x, *y}});
}

Act buttons(std::string_view name, std::vector<Kind> kinds) {
  static constexpr std::string_view kNames[] = {"left", "right", "middle"};
  const auto found = std::find(std::begin(kNames), std::end(kNames), name);
  if (found == std::end(kNames)) return nullptr;
  // The button's code is its index in kNames: 0 for left, 1 for right, 2 for middle.
  return [code = static_cast<int32_t>(found - std::begin(kNames)), kinds = std::move(kinds)](Stage& stage) {
    // Asked when the cue runs, so earlier moves count. Before the pointer has a place, a default
    // Point stands in for it.
    const Point position = stage.platform.window().pointer().value_or(Point{});
    for (const Kind kind : kinds) stage.platform.put({.kind = kind, .code = code, .position = position});
  };
}

Act wheel(std::string_view rest) {
  const auto steps = takeNumber<int32_t>(rest);
  if (!steps || !rest.empty()) return nullptr;
  return put({.kind = WindowEvent::kWheel, .code = *steps});
}

// As keyboards do, until it is let go or another one is pressed.
void repeat(Stage& stage, uint32_t delay) {
  constexpr uint32_t kPause = 33;
  // Each repeat arranges the next one. The copied count tells the presses apart: when the same key
  // is let go and held again, heldKey matches but the count does not, and the old chain ends. A
  // hold at 1000 repeats at 1500, 1533, 1566 and so on.
  stage.platform.at(stage.platform.time() + delay, [&stage, press = stage.presses] {
    if (stage.heldKey == 0 || stage.presses != press) return;
    stage.platform.put({.kind = Kind::kKeyDown, .code = stage.heldKey, .repeated = true});
    repeat(stage, kPause);
  });
}

// "tap" presses and lets, "hold" only presses and "let" only lets. An unknown key name gives no
// action.
Act keys(std::string_view name, bool presses, bool lets) {
  const int32_t code = keyFromName(name);
  if (code == 0) return nullptr;
  return [=](Stage& stage) {
    constexpr uint32_t kDelay = 500;
    if (presses) {
      stage.platform.put({.kind = Kind::kKeyDown, .code = code});
      stage.heldKey = code;
      ++stage.presses;
    }
    // A tap ends here within the same moment and never repeats. Letting a key other than the one
    // pressed last leaves that one repeating.
    if (lets) {
      stage.platform.put({.kind = Kind::kKeyUp, .code = code});
      if (stage.heldKey == code) stage.heldKey = 0;
    } else {
      // Only "hold" gets here. The press has been counted above, and repeat remembers that new
      // count.
      repeat(stage, kDelay);
    }
  };
}

Act type(std::string_view text) {
  if (text.empty()) return nullptr;
  return put(typedText(text));
}

Act drop(std::string_view path) {
  if (path.empty()) return nullptr;
  return [path = std::string(path)](Stage& stage) {
    // The game's folder is known only from the Stage, so a relative path is completed when the cue
    // runs.
    stage.platform.put({.kind = WindowEvent::kDrop, .files = {path.starts_with('/') ? path : stage.game + "/" + path}});
  };
}

// For cues that take nothing: a word behind them makes them invalid.
Act put(std::string_view rest, Kind kind) { return rest.empty() ? put({.kind = kind}) : nullptr; }

Act stop(std::string_view rest) {
  if (!rest.empty()) return nullptr;
  return [](Stage& stage) {
    // An empty reason means that nothing holds the program up, and the exit code is 0. Otherwise
    // the reason is logged and the code tells of a standstill.
    const std::string reason = stage.platform.standstill();
    if (!reason.empty()) logError(reason);
    stage.finish(reason.empty() ? 0 : kStandstillCode);
  };
}

// Every cue behind its time, with what it takes. One that cannot be understood gives no action.
constexpr struct {
  // `words` goes into the message for a cue that was not understood; empty means that nothing may
  // follow the name.
  std::string_view name, words;
  Act (*read)(std::string_view rest);
} kCues[] = {
    {"picture", "a name, as TITLE.png",
     picture},  // the picture as shown, as a file in OUT: PNG, or by its name a 24-bit bitmap
    {"move", "a place, as 640 360", move},  // the pointer, in game pixels
    {"click", "left, right or middle",
     [](std::string_view button) {
       return buttons(button, {Kind::kButtonDown, Kind::kButtonUp});
     }},
    {"press", "left, right or middle", [](std::string_view button) { return buttons(button, {Kind::kButtonDown}); }},
    {"release", "left, right or middle", [](std::string_view button) { return buttons(button, {Kind::kButtonUp}); }},
    {"wheel", "a number of steps", wheel},  // up is positive
    {"tap", kKeyNames, [](std::string_view key) { return keys(key, true, true); }},
    {"hold", kKeyNames, [](std::string_view key) { return keys(key, true, false); }},
    {"let", kKeyNames, [](std::string_view key) { return keys(key, false, true); }},
    {"type", "a text", type},  // as an input method would commit it
    {"drop", "a file", drop},  // in the game's folder, or a whole host path
    {"close", "", [](std::string_view rest) { return put(rest, Kind::kClose); }},
    {"end", "", [](std::string_view rest) { return put(rest, Kind::kSessionEnd); }},
    {"stop", "", stop},  // ends the rehearsal, whatever the program does
};

}  // namespace

// Stops at the first bad line. `cues` then still holds what the lines before it gave.
bool readCues(std::string_view text, Cues& cues, std::string& error) {
  if (text.starts_with(kUtf8Mark)) text.remove_prefix(kUtf8Mark.size());
  // Empty lines and remarks count too, so the number is the one an editor shows.
  for (int number = 1; !text.empty(); ++number) {
    const std::string_view line = text.substr(0, text.find('\n'));
    // The last line may have no line break; without the limit, the step over it would go beyond
    // the end.
    text.remove_prefix(std::min(text.size(), line.size() + 1));
    const bool isAscii = std::ranges::all_of(line, [](char c) { return (c & 0x80) == 0; });
    if (!isAscii && !isUtf8(line)) {
      error = "line " + std::to_string(number) + ": this is no UTF-8: save the file in that encoding";
      return false;
    }
    std::string_view rest = trimmed(line);
    if (rest.empty() || rest.starts_with('#')) continue;
    // Works on a copy, as `rest` must stay whole for the lines that begin with a time. A bare
    // "answer" falls through and is reported as a cue without one.
    if (std::string_view answer = rest; takeWord(answer) == "answer" && !answer.empty()) {
      cues.answers.push_back(fromUtf8(answer));
      continue;
    }
    // Time and name come off in this order, and what is left in `rest` is what the reader gets.
    const auto time = takeNumber<uint32_t>(rest);
    const std::string_view name = takeWord(rest);
    const auto cue =
        std::find_if(std::begin(kCues), std::end(kCues), [&](const auto& cue) { return cue.name == name; });
    // The conditions are tested from left to right, so neither an absent time nor the end of the
    // table is used.
    Act act = time && *time <= kLatest && cue != std::end(kCues) ? cue->read(rest) : nullptr;
    if (!act) {
      const std::string behind = "behind '" + std::string(name) + "' ";
      // The first case that fits is told. "answer" is not in the table, so it has to come before
      // the unknown cues. "100 close now" ends in "behind 'close' stands nothing".
      error = "line " + std::to_string(number) + ": " + std::string(trimmed(line)) + ": " +
              (!time                    ? "a cue begins with its time in milliseconds"
               : name == "answer"       ? "an answer has no time"
               : cue == std::end(kCues) ? "there is no cue '" + std::string(name) + "'"
               : cue->words.empty()     ? behind + "stands nothing"
                                        : behind + "stands " + std::string(cue->words));
      return false;
    }
    // Cues stay in the order of the text, and their times need not rise.
    cues.list.push_back({*time, std::move(act)});
  }
  return true;
}

}  // namespace vn
