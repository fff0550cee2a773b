#include "scenario/nvs/scene_map.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <string>

#include "scenario/nvs/scene_operation_names.h"
#include "scenario/nvs/scene_scan.h"

namespace vn {

namespace {
constexpr int32_t kAll = INT32_MAX;  // as a message: behind the last one
constexpr uint32_t kFileEnd = 1;     // as a text's sum: here the file begins or ends

bool isCall(SceneScan::Item item, const SceneScan& scan) {
  return item == SceneScan::Item::kCommand && scan.operation == sceneOperation("Call");
}

uint32_t partSum(std::string_view label) { return label.empty() ? 0 : std::max(checksum(asBytes(label)), 1u); }
}  // namespace

SceneMap::SceneMap(ByteView text, std::vector<uint32_t> messages, std::vector<Label> labels)
    : text_(text), messages_(std::move(messages)), begins_(messages_), labels_(std::move(labels)) {
  std::ranges::sort(begins_);
}

template <class Visit>
void SceneMap::look(uint32_t from, uint32_t to, Visit visit) const {
  SceneScan scan(text_.first(std::min<size_t>(to, text_.size())), from);
  for (SceneScan::Item item; (item = scan.next()) != SceneScan::Item::kEnd;) visit(item, scan);
}

uint32_t SceneMap::offsetOf(int32_t message) const {
  const auto end = static_cast<uint32_t>(text_.size());
  if (message < 0) return 0;
  return message < static_cast<int32_t>(messages_.size()) ? std::min(messages_[message], end) : end;
}

uint32_t SceneMap::endOf(uint32_t offset) const {
  const auto next = std::ranges::upper_bound(begins_, offset);
  const auto end = static_cast<uint32_t>(text_.size());
  return next == begins_.end() ? end : std::min(*next, end);
}

int32_t SceneMap::messageAt(uint32_t offset) const {
  int32_t found = -1;
  for (size_t i = 0; i < messages_.size(); ++i)
    if (messages_[i] <= offset && (found < 0 || messages_[i] >= messages_[found])) found = static_cast<int32_t>(i);
  return found;
}

bool SceneMap::offersChoices(int32_t message) const {
  bool offers = false;
  look(offsetOf(message), endOf(offsetOf(message)), [&](SceneScan::Item item, const SceneScan& scan) {
    offers |= item == SceneScan::Item::kCommand && scan.operation == sceneOperation("Choice");
  });
  return offers;
}

// --- What is kept.

// What the player reads there; pictures, voices and places may change without harm. Saves keep this sum, so it must be
// made of the same words for ever.
uint32_t SceneMap::textSum(int32_t message) const {
  std::string text;
  look(offsetOf(message), endOf(offsetOf(message)), [&](SceneScan::Item item, const SceneScan& scan) {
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
  return std::max(checksum(asBytes(text)), kFileEnd + 1);
}

std::vector<SceneMap::Label> SceneMap::parts() const {
  std::vector<Label> parts{{"", 0}};
  for (const Label& label : labels_) {
    bool begins = false;
    look(offsetOf(messageAt(label.second - (label.second > 0))), label.second,
         [&](SceneScan::Item item, const SceneScan& scan) {
           begins = item == SceneScan::Item::kCommand &&
                    (scan.operation == sceneOperation("Jump") || scan.operation == sceneOperation("Return"));
         });
    if (begins) parts.push_back(label);
  }
  std::ranges::stable_sort(parts, {}, &Label::second);
  return parts;
}

MessageTrace SceneMap::markMessage(int32_t number) const {
  const auto count = static_cast<int32_t>(messages_.size());
  number = std::clamp(number, -1, count);
  MessageTrace mark{.number = number, .texts = {}};
  // Both ends of the file are marks as well.
  for (int32_t i = 0; i < static_cast<int32_t>(mark.texts.size()); ++i) {
    const int32_t message = number - MessageTrace::kAround + i;
    if (message >= -1 && message <= count)
      mark.texts[i] = message < 0 || message == count ? kFileEnd : textSum(message);
  }
  for (const auto& [label, begin] : parts())
    if (begin <= offsetOf(number)) mark.part = partSum(label);
  return mark;
}

// The file and the label, by its name: its place changes.
uint32_t SceneMap::targetOf(const SceneScan& call) const {
  std::string target;
  for (const SceneArg& arg : call.arguments) {
    if (arg.type == SceneArg::kPlace) {
      const auto label = std::ranges::find(labels_, arg.value, &Label::second);
      if (label != labels_.end()) target += label->first;
    }
    target.append(arg.text).append(1, '\0');
  }
  return std::max(checksum(asBytes(target)), 1u);
}

std::vector<uint32_t> SceneMap::callsOf(uint32_t target, uint32_t from, uint32_t to) const {
  std::vector<uint32_t> calls;
  look(from, to, [&](SceneScan::Item item, const SceneScan& scan) {
    if (isCall(item, scan) && targetOf(scan) == target) calls.push_back(static_cast<uint32_t>(scan.position()));
  });
  return calls;
}

std::vector<uint32_t> SceneMap::commands(uint32_t from, uint32_t to) const {
  std::vector<uint32_t> places{from};
  look(from, to, [&](SceneScan::Item item, const SceneScan& scan) {
    if (item != SceneScan::Item::kText) places.push_back(static_cast<uint32_t>(scan.position()));
  });
  return places;
}

PlaceTrace SceneMap::markPlace(uint32_t offset) const {
  const int32_t message = messageAt(offset - (offset > 0));  // another may begin right here
  const uint32_t begin = offsetOf(message), end = offsetOf(kAll);
  const auto counted = [](size_t count) { return static_cast<uint16_t>(std::min<size_t>(count, 0xFFFF)); };
  PlaceTrace trace{.message = markMessage(message)};
  look(begin, offset, [&](SceneScan::Item item, const SceneScan& scan) {
    if (isCall(item, scan) && scan.position() == offset) trace.target = targetOf(scan);
  });
  trace.commands = counted(commands(begin, offset).size() - 1);
  if (!trace.target) return trace;
  trace.inFile = counted(callsOf(trace.target, 0, offset).size());
  trace.ofAll = counted(callsOf(trace.target, 0, end).size());
  trace.inMessage = counted(callsOf(trace.target, begin, offset).size());
  return trace;
}

// --- What is found again.

namespace {
using Sums = std::span<const uint32_t>;

// How many of the texts stand there in the same order, whatever has been put between them.
int32_t commonTexts(Sums before, Sums now) {
  constexpr size_t kMost = 2 * MessageTrace::kAround + 1;
  std::array<int32_t, kMost> row{};  // for the first texts of `now`, their number being the place
  for (const uint32_t text : before) {
    int32_t corner = 0;
    for (size_t i = 0; text != 0 && i < now.size(); ++i) {
      const int32_t above = row[i + 1];
      row[i + 1] = now[i] == text ? corner + 1 : std::max(above, row[i]);
      corner = above;
    }
  }
  return row[now.size()];
}
}  // namespace

// Where most of the texts around are the same: the message's own weighs more than all on one side, but the same words
// may stand somewhere else, too. Among equals the nearest number wins, which is all that counts when everything has
// been written anew.
SceneMap::Found SceneMap::findMessage(const MessageTrace& mark) const {
  constexpr int32_t kAround = MessageTrace::kAround, kOwn = kAround + 1, kReach = 2 * kAround;
  const auto count = static_cast<int32_t>(messages_.size());
  if (mark.number < 0 || count == 0) return {-1, mark.number >= 0};
  std::vector<uint32_t> sums(count + 2 * kReach);  // of message i at i + kReach
  sums[kReach - 1] = sums[kReach + count] = kFileEnd;
  for (int32_t i = 0; i < count; ++i) sums[i + kReach] = textSum(i);
  const Sums texts = mark.texts, all = sums;
  const bool onlyOne = std::ranges::count(sums, texts[kAround]) == 1;

  const int32_t sameNumber = std::min(mark.number, count - 1);
  int32_t best = sameNumber, most = 0;
  bool own = false;
  for (int32_t i = 0; i < count; ++i) {
    const bool same = sums[i + kReach] == texts[kAround];
    const int32_t around = commonTexts(texts.first(kAround), all.subspan(i, kReach)) +
                           commonTexts(texts.last(kAround), all.subspan(i + kReach + 1, kReach));
    const bool certain = i == sameNumber || around >= (same ? 1 : 3) || (same && onlyOne);
    const int32_t score = certain ? around + (same ? kOwn : 0) : 0;
    const bool nearer = std::abs(i - sameNumber) < std::abs(best - sameNumber);
    if (score < most || (score == most && !nearer)) continue;
    best = i, most = score, own = same;
  }
  if (own) return {best, false};
  // Another text: the same message in new words, unless it is one of those that stood around the old one.
  const auto known = std::find(mark.texts.begin(), mark.texts.end(), sums[best + kReach]);
  if (known == mark.texts.end()) return {best, mark.number >= count};
  return {known > mark.texts.begin() + kAround ? best - 1 : best, true};
}

int32_t SceneMap::nearestIn(uint32_t part, int32_t message) const {
  const std::vector<Label> all = parts();
  const auto found = std::ranges::find_if(all, [&](const Label& each) { return partSum(each.first) == part; });
  if (found == all.end()) return -1;
  const uint32_t begin = found->second;
  const auto next = std::ranges::find_if(found, all.end(), [&](const Label& each) { return each.second > begin; });
  const uint32_t end = next == all.end() ? offsetOf(kAll) : next->second;
  const auto holds = [&](uint32_t offset) { return offset >= begin && offset < end; };
  if (message >= 0 && holds(offsetOf(message))) return message;
  const auto first = std::ranges::lower_bound(begins_, begin);
  return first != begins_.end() && holds(*first) ? messageAt(*first) : -1;
}

// As long as the target is called as often as before, the calls only have to be counted. Otherwise the call is sought
// between its message and what was the next one: pages may have been put there.
uint32_t SceneMap::findPlace(const PlaceTrace& trace) const {
  constexpr int32_t kOwn = MessageTrace::kAround;
  const uint32_t textEnd = offsetOf(kAll);
  const std::vector<uint32_t> all = callsOf(trace.target, 0, textEnd);
  if (trace.inFile > 0 && trace.inFile <= all.size() && all.size() == trace.ofAll) return all[trace.inFile - 1];

  const Found found = findMessage(trace.message);
  MessageTrace behind{.number = trace.message.number + 1, .texts = {}};
  std::copy(trace.message.texts.begin() + 1, trace.message.texts.end(), behind.texts.begin());
  const Found next = findMessage(behind);
  const uint32_t begin = offsetOf(found.message);
  const uint32_t end = std::max(begin, behind.texts[kOwn] == kFileEnd ? textEnd : offsetOf(next.message + next.gone));
  const std::vector<uint32_t> calls = callsOf(trace.target, begin, end);
  if (!calls.empty()) return calls[std::clamp<size_t>(trace.inMessage, 1, calls.size()) - 1];
  if (found.gone) return end;
  const std::vector<uint32_t> places = commands(begin, end);
  const size_t left = trace.target && trace.commands > 0 ? trace.commands - 1u : trace.commands;
  return places[std::min(left, places.size() - 1)];
}

uint32_t SceneMap::nearestCall(uint32_t offset) const {
  uint32_t nearest = offset, away = UINT32_MAX;
  look(0, offsetOf(kAll), [&](SceneScan::Item item, const SceneScan& scan) {
    const auto place = static_cast<uint32_t>(scan.position());
    const uint32_t distance = std::max(place, offset) - std::min(place, offset);
    if (isCall(item, scan) && distance < away) nearest = place, away = distance;
  });
  return nearest;
}

}  // namespace vn
