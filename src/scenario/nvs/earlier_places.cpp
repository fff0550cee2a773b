// The places of saves of earlier versions, which knew only the messages around them, or nothing but the page's words.
#include <algorithm>
#include <cstdlib>

#include "scenario/nvs/scene_map.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/nvs/scene_scan.h"

namespace vn {

uint32_t SceneMap::endOf(int32_t message) const {
  uint32_t end = offsetOf(INT32_MAX);
  for (const uint32_t begin : messages_)
    if (begin > offsetOf(message) || message < 0) end = std::min(end, begin);
  return end;
}

template <class Visit>
void SceneMap::look(uint32_t from, uint32_t to, Visit visit) const {
  SceneScan scan(text_.first(std::min<size_t>(to, text_.size())), from);
  for (SceneScan::Item item; (item = scan.next()) != SceneScan::Item::kEnd;) visit(item, scan);
}

// What the player reads there, made of the same words as in those saves.
uint32_t SceneMap::textSum(int32_t message) const {
  std::string text;
  look(offsetOf(message), endOf(message), [&](SceneScan::Item item, const SceneScan& scan) {
    if (item == SceneScan::Item::kText) text += scan.text;
    if (item != SceneScan::Item::kCommand) return;
    const bool speaker = scan.operation == sceneOperation("SetSpeaker");
    if (!speaker && scan.operation != sceneOperation("Choice") && scan.operation != sceneOperation("InsertText"))
      return;
    for (const SceneArg& arg : scan.arguments) {
      text.append(arg.text).append(1, '\0');
      if (speaker) break;  // the voice follows
    }
  });
  return std::max(checksum(asBytes(text)), 2u);
}

// First the message, then the command in it.
SceneMap::Found SceneMap::find(const EarlierTrace& trace) const {
  constexpr uint32_t kFileEnd = 1;
  constexpr auto kOwn = static_cast<ptrdiff_t>(EarlierTrace::kAround);
  const auto count = static_cast<int32_t>(messages_.size());
  const auto steps = [](auto from, auto to) {
    SceneSteps steps;
    for (; from != to; ++from)
      if (*from != 0) steps.push_back(makeStep(kTextStep, *from));
    return steps;
  };
  std::vector<uint32_t> now{kFileEnd}, numbers(count + 2);
  for (int32_t i = 0; i < count; ++i) now.push_back(textSum(i));
  now.push_back(kFileEnd);
  for (int32_t i = 0; i < count + 2; ++i) numbers[i] = i;
  const auto own = trace.texts.begin() + kOwn + 1;
  const PlaceFit fit = FitPlace(steps(trace.texts.begin(), own), steps(own, trace.texts.end()), 1,
                                steps(now.begin(), now.end()), numbers, std::max(trace.message, -1) + 1);
  const int32_t message = static_cast<int32_t>(fit.behind) - 2;
  Found found{.offset = endOf(message), .own = fit.own, .around = fit.around, .inPart = true};
  if (!fit.own) return found;
  if (trace.commands == 0) found.offset = offsetOf(message);
  // The call with its number among those of its target there, or else the command with its number.
  int32_t commands = 0, calls = 0;
  bool isCall = false;
  look(offsetOf(message), endOf(message), [&](SceneScan::Item item, const SceneScan& scan) {
    if (item == SceneScan::Item::kText || isCall) return;
    isCall = item == SceneScan::Item::kCommand && trace.target != 0 && scan.operation == sceneOperation("Call") &&
             targetOf(scan) == trace.target && ++calls == trace.inMessage;
    if (isCall || ++commands == trace.commands) found.offset = static_cast<uint32_t>(scan.position());
  });
  return found;
}

uint32_t SceneMap::targetOf(const SceneScan& call) const {
  std::string target;
  for (const SceneArg& arg : call.arguments) {
    const auto label = std::ranges::find(labels_, arg.value, &Label::second);
    if (arg.type == SceneArg::kPlace && label != labels_.end()) target += label->first;
    target.append(arg.text).append(1, '\0');
  }
  return std::max(checksum(asBytes(target)), 1u);
}

uint32_t SceneMap::findWords(int32_t message, std::string_view words) const {
  int32_t best = std::clamp(message, -1, static_cast<int32_t>(messages_.size()) - 1);
  size_t away = SIZE_MAX;
  for (int32_t i = 0; i < static_cast<int32_t>(messages_.size()) && !words.empty(); ++i) {
    std::string text;
    look(offsetOf(i), endOf(i), [&](SceneScan::Item item, const SceneScan& scan) {
      if (item == SceneScan::Item::kText) text += scan.text;
    });
    const auto distance = static_cast<size_t>(std::abs(i - message));
    if (text == words && distance < away) best = i, away = distance;
  }
  return endOf(best);
}

uint32_t SceneMap::nearestCall(uint32_t offset) const {
  uint32_t nearest = offset, away = UINT32_MAX;
  look(0, offsetOf(INT32_MAX), [&](SceneScan::Item item, const SceneScan& scan) {
    const auto place = static_cast<uint32_t>(scan.position());
    const uint32_t distance = std::max(place, offset) - std::min(place, offset);
    if (item != SceneScan::Item::kCommand || scan.operation != sceneOperation("Call") || distance >= away) return;
    nearest = place, away = distance;
  });
  return nearest;
}

}  // namespace vn
