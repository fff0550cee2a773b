#include "scenario/nvs/scene_map.h"

#include <algorithm>
#include <string>
#include <tuple>

#include "base/text.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/nvs/scene_scan.h"

namespace vn {

namespace {

// Its length with what closes it, so that pages may be joined and split.
size_t sentenceLength(std::string_view text) {
  constexpr uint16_t kEnds[] = {0x8142, 0x8148, 0x8149, 0x8163, 0x8176, 0x8178};  // 。？！…」』
  bool ends = false;
  for (size_t at = 0; at < text.size(); at += characterLength(text, at)) {
    const bool isEnd = std::ranges::find(kEnds, characterAt(text, at)) != std::end(kEnds);
    if (ends && !isEnd) return at;
    ends = isEnd;
  }
  return text.size();
}

// What changes nothing, or belongs to the words around it.
constexpr uint32_t kNoSteps[] = {
    sceneOperation("MessageId"),  sceneOperation("WindowStep"), sceneOperation("EndPage"),
    sceneOperation("WaitChoice"), sceneOperation("SetSpeaker"), sceneOperation("TextWaitMark"),
    sceneOperation("InsertText"), sceneOperation("LoadScript"), sceneOperation("UnloadScript"),
    sceneOperation("Jump"),       sceneOperation("Return")};

bool isStep(uint32_t operation) {
  return operation > sceneOperation("Nop") && operation < kSceneOperationCount &&
         std::ranges::find(kNoSteps, operation) == std::end(kNoSteps);
}

// `add` gets its sum, and how much of the text is left behind it.
template <class Add>
void forSentences(std::string_view text, Add add) {
  while (!text.empty()) {
    const std::string_view sentence = text.substr(0, sentenceLength(text));
    text.remove_prefix(sentence.size());
    add(checksum(asBytes(sentence)), text.size());
  }
}

}  // namespace

Surroundings PlaceTrace::steps() const {
  const auto known = [](const auto& steps) {
    return SceneSteps(steps.begin(), std::ranges::find(steps, SceneStep{0}));
  };
  return {known(before), known(behind), own};
}

SceneSteps StepsOfText(std::string_view text) {
  SceneSteps steps;
  forSentences(text, [&](uint32_t sum, size_t) { steps.push_back(makeStep(kTextStep, sum)); });
  return steps;
}

SceneMap::SceneMap(std::string_view name, ByteView text, std::vector<uint32_t> messages, std::vector<Label> labels)
    : text_(text), messages_(std::move(messages)), labels_(std::move(labels)) {
  readSteps(name);
}

uint32_t SceneMap::offsetOf(int32_t message) const {
  const auto end = static_cast<uint32_t>(text_.size());
  if (message < 0) return 0;
  return message < static_cast<int32_t>(messages_.size()) ? std::min(messages_[message], end) : end;
}

int32_t SceneMap::messageAt(uint32_t offset) const {
  int32_t found = -1;
  for (size_t i = 0; i < messages_.size(); ++i)
    if (messages_[i] <= offset && (found < 0 || messages_[i] >= messages_[found])) found = static_cast<int32_t>(i);
  return found;
}

bool SceneMap::offersChoices(int32_t message) const {
  SceneScan scan(text_, offsetOf(message));
  scan.next();  // its number
  for (SceneScan::Item item; (item = scan.next()) != SceneScan::Item::kEnd;) {
    if (item != SceneScan::Item::kCommand) continue;
    if (scan.operation == sceneOperation("Choice")) return true;
    if (scan.operation == sceneOperation("MessageId")) break;
  }
  return false;
}

// Saves keep these sums, so they must be made of the same for ever. Numbers of places, messages and flags change.
void SceneMap::readSteps(std::string_view name) {
  uint32_t part = 0, own = 0;
  int32_t message = -1;
  const auto add = [&](uint8_t kind, uint32_t sum, size_t end) {
    const auto place = static_cast<uint32_t>(end);
    steps_.push_back(
        {.sum = makeStep(kind, sum), .end = place, .next = place, .part = part, .own = ++own, .message = message});
  };
  const auto beginPart = [&](std::string_view label, size_t at) {
    part = static_cast<uint32_t>(steps_.size());
    add(kLabelStep, checksum(asBytes(label)), at);
    own = 0;
  };
  beginPart(toUpper(name), 0);
  std::vector<Label> labels = labels_;
  std::ranges::stable_sort(labels, {}, &Label::second);
  auto label = labels.begin();
  SceneScan scan(text_);
  for (bool left = true;;) {  // by a jump or a return
    for (; label != labels.end() && label->second <= scan.position(); ++label)
      if (std::exchange(left, false)) beginPart(label->first, scan.position());
    const SceneScan::Item item = scan.next();
    if (item == SceneScan::Item::kEnd) return;
    const size_t end = scan.position();
    left = false;
    if (item == SceneScan::Item::kText) {
      forSentences(scan.text, [&](uint32_t sum, size_t left) { add(kTextStep, sum, end - left); });
      continue;
    }
    if (item == SceneScan::Item::kCode) {
      add(kCodeStep, checksum(scan.code), end);
      continue;
    }
    const bool jumps = scan.operation == sceneOperation("Jump"), calls = scan.operation == sceneOperation("Call");
    left = jumps || scan.operation == sceneOperation("Return");
    const bool endsPage = scan.operation == sceneOperation("EndPage") || scan.operation == sceneOperation("WaitChoice");
    if (endsPage) steps_.back().next = static_cast<uint32_t>(end);
    const bool beginsPage = scan.operation == sceneOperation("MessageId");
    if (beginsPage) message = messageAt(static_cast<uint32_t>(end));
    if (endsPage || beginsPage) own = 0;
    if (isStep(scan.operation)) add(static_cast<uint8_t>(scan.operation), wordsOf(scan), end);
    const bool branches = scan.operation < sceneOperation("Nop");
    if (!jumps && !calls && !branches) continue;
    scan.arguments.resize(2);
    const auto& [place, file] = std::tie(scan.arguments[0], scan.arguments[1]);
    ways_.push_back({steps_.size(), calls, file.text, place.text, place.value});
  }
}

uint32_t SceneMap::wordsOf(const SceneScan& command) const {
  ByteWriter words;
  for (const SceneArg& arg : command.arguments) {
    if (arg.type == SceneArg::kPlace) {
      const auto label = std::ranges::find(labels_, arg.value, &Label::second);
      if (label != labels_.end()) words.text(label->first);
    }
    words.text(arg.text);
    // A called part may move to another file.
    if (command.operation == sceneOperation("Call") && !words.data().empty()) break;
    words.u8(0);
    if (arg.type != SceneArg::kPlace && command.operation != sceneOperation("Choice")) words.u32(arg.value);
  }
  return checksum(words.data());
}

size_t SceneMap::stepsBefore(uint32_t offset) const {
  return std::ranges::upper_bound(steps_, offset, {}, &Step::end) - steps_.begin();
}

size_t SceneMap::stepAt(const Way& way) const {
  const auto label = std::ranges::find(labels_, way.label, &Label::first);
  return stepsBefore(label == labels_.end() ? way.offset : label->second) - 1;
}

PlaceTrace SceneMap::mark(uint32_t offset) const {
  const size_t place = stepsBefore(offset);
  const Step& last = steps_[place - 1];
  PlaceTrace trace;
  trace.before[0] = steps_[last.part].sum;
  const size_t first = std::max(last.part + size_t{1}, place - std::min(place, PlaceTrace::kAround - 1));
  for (size_t i = first; i < place; ++i) trace.before[1 + i - first] = steps_[i].sum;
  for (size_t i = place; i < steps_.size() && i < place + PlaceTrace::kAround && steps_[i].part == last.part; ++i)
    trace.behind[i - place] = steps_[i].sum;
  const bool pageHasEnded = last.next > last.end && last.next <= offset;
  if (!pageHasEnded) trace.own = last.own;
  return trace;
}

}  // namespace vn
