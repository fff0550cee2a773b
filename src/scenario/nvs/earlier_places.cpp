// The places of saves of earlier versions, which knew only the messages around them.
#include <algorithm>
#include <numeric>

#include "scenario/nvs/scene_map.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/nvs/scene_scan.h"

namespace vn {

// Takes the nearest message start beyond this message's own, or the bound from offsetOf(INT32_MAX)
// when none follows. With starts at 100, 250 and 400, message 0 ends at 250. A negative number
// means the stretch before the first message, which ends at 100.
uint32_t SceneMap::endOf(int32_t message) const {
  uint32_t end = offsetOf(INT32_MAX);
  for (const uint32_t begin : messages_)
    if (begin > offsetOf(message) || message < 0) end = std::min(end, begin);
  return end;
}

// Only the tail of the text is cut off, never the front, so positions stay offsets into the whole
// text; find stores them as such.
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
    // The zero byte after each argument keeps "ab", "c" apart from "a", "bc".
    for (const SceneArg& arg : scan.arguments) {
      text.append(arg.text).append(1, '\0');
      if (speaker) break;  // the voice follows
    }
  });
  // 0 and 1 are taken: EarlierTrace::steps reads 0 as no message known and 1 as the end of the
  // file. A real sum is therefore raised to at least 2.
  return std::max(checksum(asBytes(text)), 2u);
}

constexpr SceneStep kFileEnd = makeStep(kLabelStep, 1);

Surroundings EarlierTrace::steps() const {
  const auto known = [](auto from, auto to) {
    SceneSteps steps;
    for (; from != to; ++from)
      if (*from != 0) steps.push_back(*from == 1 ? kFileEnd : makeStep(kTextStep, *from));
    return steps;
  };
  // The first half holds kAround entries and the message itself at index kAround; the second half
  // holds what came after it.
  const auto behind = texts.begin() + kAround + 1;
  return {known(texts.begin(), behind), known(behind, texts.end()), 1};
}

// The file end in front shifts everything by one: message i stands at step i + 1. find depends on
// this.
SceneSteps SceneMap::textSteps() const {
  SceneSteps steps{kFileEnd};
  for (size_t i = 0; i < messages_.size(); ++i) steps.push_back(makeStep(kTextStep, textSum(static_cast<int32_t>(i))));
  steps.push_back(kFileEnd);
  return steps;
}

// First the message, then the command in it.
SceneMap::Found SceneMap::find(const EarlierTrace& trace) const {
  const SceneSteps now = textSteps();
  std::vector<uint32_t> numbers(now.size());
  std::iota(numbers.begin(), numbers.end(), 0);
  Found found{.fit = FitPlace(trace.steps(), now, numbers, std::max(trace.message, -1) + 1)};
  // Undoes that shift, and one more because `behind` is the step after the place. Message 3 is
  // step 4, behind it lies step 5, and 5 - 2 gives 3 again.
  const int32_t message = static_cast<int32_t>(found.fit.behind) - 2;
  // The end of the message is the fallback. It stands when the message itself was not recognised,
  // or when neither the call nor the numbered command turns up below.
  found.offset = endOf(message);
  if (!found.fit.own) return found;
  if (trace.commands == 0) found.offset = offsetOf(message);
  // The call with its number among those of its target there, or else the command with its number.
  int32_t commands = 0, calls = 0;
  bool isCall = false;
  look(offsetOf(message), endOf(message), [&](SceneScan::Item item, const SceneScan& scan) {
    if (item == SceneScan::Item::kText || isCall) return;
    // `calls` grows only for calls with the same target, so inMessage 2 means the second call of
    // that target, whatever stands between.
    isCall = item == SceneScan::Item::kCommand && trace.target != 0 && scan.operation == sceneOperation("Call") &&
             targetOf(scan) == trace.target && ++calls == trace.inMessage;
    // A matching call overwrites an offset that the command's number set earlier, and then ends
    // the search. The number alone decides only if no call matches.
    if (isCall || ++commands == trace.commands) found.offset = static_cast<uint32_t>(scan.position());
  });
  return found;
}

// A label's name goes into the sum instead of its offset, so the sum survives when the label
// moves. 0 is kept for "no target", hence the minimum of 1.
uint32_t SceneMap::targetOf(const SceneScan& call) const {
  std::string target;
  for (const SceneArg& arg : call.arguments) {
    const auto label = std::ranges::find(labels_, arg.value, &Label::second);
    if (arg.type == SceneArg::kPlace && label != labels_.end()) target += label->first;
    target.append(arg.text).append(1, '\0');
  }
  return std::max(checksum(asBytes(target)), 1u);
}

}  // namespace vn
