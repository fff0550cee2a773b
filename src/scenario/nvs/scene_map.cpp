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

SceneWay wayOf(const SceneScan& scan) {
  const auto argument = [&](size_t i) { return i < scan.arguments.size() ? scan.arguments[i] : SceneArg(); };
  return {.call = scan.operation == sceneOperation("Call"),
          .file = argument(1).text,
          .label = argument(0).text,
          .offset = argument(0).value,
          .behind = static_cast<uint32_t>(scan.position())};
}

uint32_t partSum(std::string_view label) { return label.empty() ? 0 : std::max(checksum(asBytes(label)), 1u); }
}  // namespace

SceneMap::SceneMap(ByteView text, std::vector<uint32_t> messages, std::vector<Label> labels)
    : text_(text),
      messages_(std::move(messages)),
      begins_([this] {
        std::vector<uint32_t> begins = messages_;
        std::ranges::sort(begins);
        return begins;
      }()),
      labels_(std::move(labels)),
      parts_(findParts()) {}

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

std::vector<SceneMap::Label> SceneMap::findParts() const {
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
  for (const auto& [label, begin] : parts_)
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

// Code has the addresses of its variables written into it when it runs, and these change from build to build.
static uint32_t codeSum(const SceneScan& scan) {
  constexpr int kTables = 5;
  Bytes code(scan.code.begin(), scan.code.end());
  ByteReader links(scan.links);
  for (int table = 0; table < kTables; ++table) {
    for (uint32_t left = links.u32(); left > 0 && links.ok(); --left) {
      const uint32_t at = links.u32();
      links.u32();
      if (links.ok() && code.size() >= 4 && at <= code.size() - 4) std::fill_n(code.begin() + at, 4, uint8_t{0});
    }
  }
  return checksum(code);
}

// Saves keep these sums, so they must be made of the same for ever. Numbers of places, messages and flags change.
std::vector<SceneMap::Step> SceneMap::steps(uint32_t from, uint32_t to) const {
  std::vector<Step> steps;
  uint32_t next = from;
  look(from, to, [&](SceneScan::Item item, const SceneScan& scan) {
    const auto behind = static_cast<uint32_t>(scan.position());
    const auto add = [&](uint32_t sum) { steps.push_back({behind, std::max(sum, 1u), next, 0, {}}); };
    if (item == SceneScan::Item::kText) return add(checksum(asBytes(scan.text)));
    next = behind;
    if (item == SceneScan::Item::kCode) return add(codeSum(scan));
    if (scan.operation == sceneOperation("EndPage") && !steps.empty()) steps.back().next = behind;
    if (scan.operation < sceneOperation("Nop") || scan.operation == sceneOperation("MessageId") ||
        scan.operation == sceneOperation("EndPage"))
      return;
    ByteWriter words;
    words.u32(scan.operation);
    if (isCall(item, scan)) {
      add(checksum(words.data()));
      steps.back().target = targetOf(scan);
      steps.back().call = wayOf(scan);
      return;
    }
    for (const SceneArg& arg : scan.arguments) {
      words.zeroText(arg.text);
      if (arg.type != SceneArg::kPlace && scan.operation != sceneOperation("Choice")) words.u32(arg.value);
    }
    add(checksum(words.data()));
  });
  return steps;
}

PlaceNeighbours SceneMap::markNeighbours(uint32_t offset) const {
  PlaceNeighbours neighbours;
  // Of its own part: the others may stand in any order.
  const uint32_t last = offset - (offset > 0), end = endOfPart(last);
  const auto begin = std::ranges::upper_bound(parts_, last, {}, &Label::second) - 1;
  const std::vector<Step> all = steps(begin->second, end);
  const auto next = std::ranges::upper_bound(all, offset, {}, &Step::behind);
  auto before = neighbours.before.rbegin();
  for (auto step = next; step != all.begin() && before != neighbours.before.rend();) *before++ = (--step)->sum;
  auto behind = neighbours.behind.begin();
  for (auto step = next; step != all.end() && behind != neighbours.behind.end(); ++step) *behind++ = step->sum;
  return neighbours;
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
  if (own) return {best, false, true};
  // Another text: the same message in new words, unless it is one of those that stood around the old one.
  const auto known = std::find(mark.texts.begin(), mark.texts.end(), sums[best + kReach]);
  if (known == mark.texts.end()) return {best, mark.number >= count};
  return {known > mark.texts.begin() + kAround ? best - 1 : best, true};
}

bool SceneMap::holds(const MessageTrace& mark) const {
  constexpr int32_t kOwn = MessageTrace::kAround;
  const auto stands = [&](int32_t from, int32_t step) {  // one of the texts on this side
    for (int32_t i = 1; i <= kOwn && mark.texts[kOwn + i * step] > kFileEnd; ++i)
      for (int32_t other = from + step;
           other >= 0 && other < static_cast<int32_t>(messages_.size()) && std::abs(other - from) <= kOwn;
           other += step)
        if (textSum(other) == mark.texts[kOwn + i * step]) return true;
    return false;
  };
  const auto inPart = [&](uint32_t offset) {  // which may begin the file here
    return std::ranges::any_of(labels_, [&](const Label& label) {
      return partSum(label.first) == mark.part && label.second <= offset && offset < endOfPart(label.second);
    });
  };
  for (int32_t i = 0; i < static_cast<int32_t>(messages_.size()); ++i)
    if (textSum(i) == mark.texts[kOwn] && (stands(i, -1) || stands(i, 1) || inPart(offsetOf(i)))) return true;
  return false;
}

// What a page without commands is.
int32_t SceneMap::findWords(int32_t number, std::string_view words) const {
  int32_t best = number;
  size_t away = SIZE_MAX;
  for (int32_t i = 0; i < static_cast<int32_t>(messages_.size()) && !words.empty(); ++i) {
    std::string text;
    look(offsetOf(i), endOf(offsetOf(i)), [&](SceneScan::Item item, const SceneScan& scan) {
      if (item == SceneScan::Item::kText) text += scan.text;
    });
    const auto distance = static_cast<size_t>(std::abs(i - number));
    if (text == words && distance < away) best = i, away = distance;
  }
  return best;
}

int32_t SceneMap::nearestIn(uint32_t part, int32_t message) const {
  const auto found = std::ranges::find_if(parts_, [&](const Label& each) { return partSum(each.first) == part; });
  if (found == parts_.end()) return -1;
  const uint32_t begin = found->second, end = endOfPart(begin);
  const auto holds = [&](uint32_t offset) { return offset >= begin && offset < end; };
  if (message >= 0 && holds(offsetOf(message))) return message;
  const auto first = std::ranges::lower_bound(begins_, begin);
  return first != begins_.end() && holds(*first) ? messageAt(*first) : -1;
}

// The place where most of what stood around it still does. Its own command counts as well, or a call that leads to
// where the old one did; so does a place between its message and the next one.
std::optional<uint32_t> SceneMap::findAmong(const PlaceNeighbours& neighbours, uint32_t from, uint32_t to,
                                            uint32_t target, const Leads& leads) const {
  constexpr size_t kReach = 2 * PlaceNeighbours::kAround;
  constexpr int32_t kLeast = 3;
  const std::vector<Step> all = steps(0, offsetOf(kAll));
  const bool isCalled = std::ranges::any_of(all, [&](const Step& step) { return step.target == target; });
  const auto isOwn = [&](const Step& step) {
    if (target == 0) return step.sum == neighbours.before.back() ? Leading::kYes : Leading::kNo;
    if (step.target == target) return Leading::kYes;
    const Leading leading = step.call ? leads(*step.call) : Leading::kNo;
    return leading == Leading::kMaybe && isCalled ? Leading::kNo : leading;
  };
  std::vector<uint32_t> sums(all.size() + 2 * kReach);
  for (size_t i = 0; i < all.size(); ++i) sums[i + kReach] = all[i].sum;
  const Sums before = neighbours.before, behind = neighbours.behind, now = sums;
  std::optional<uint32_t> best;
  int32_t most = 0;
  for (size_t i = 0; i < all.size(); ++i) {
    const Leading own = isOwn(all[i]);
    const bool gone = own == Leading::kNo, inside = all[i].behind > from && all[i].behind <= to;
    const int32_t score = commonTexts(before.first(before.size() - 1), now.subspan(i + gone, kReach)) +
                          commonTexts(behind, now.subspan(i + kReach + 1, kReach)) + static_cast<int32_t>(own) + inside;
    if (score > most) best = gone ? all[i].next : all[i].behind, most = score;
  }
  return most >= kLeast ? best : std::nullopt;
}

// Without neighbours that are known: as long as the target is called as often as before, the calls only have to be
// counted. Otherwise the call is sought between its message and what was the next one: pages may have been put there.
uint32_t SceneMap::findPlace(const PlaceTrace& trace, const PlaceNeighbours& neighbours, const Leads& leads) const {
  constexpr int32_t kOwn = MessageTrace::kAround;
  const uint32_t textEnd = offsetOf(kAll);
  const Found found = findMessage(trace.message);
  MessageTrace behind{.number = trace.message.number + 1, .texts = {}};
  std::copy(trace.message.texts.begin() + 1, trace.message.texts.end(), behind.texts.begin());
  const Found next = findMessage(behind);
  const uint32_t begin = offsetOf(found.message);
  const uint32_t end = std::max(begin, behind.texts[kOwn] == kFileEnd ? textEnd : offsetOf(next.message + next.gone));
  if (neighbours.known())
    if (const auto place = findAmong(neighbours, begin, end, trace.target, leads)) return *place;

  const std::vector<uint32_t> all = callsOf(trace.target, 0, textEnd);
  if (trace.inFile > 0 && trace.inFile <= all.size() && all.size() == trace.ofAll) return all[trace.inFile - 1];
  const std::vector<uint32_t> calls = callsOf(trace.target, begin, end);
  if (!calls.empty()) return calls[std::clamp<size_t>(trace.inMessage, 1, calls.size()) - 1];

  // It may have another name there.
  const std::vector<uint32_t> places = commands(begin, end);
  const auto away = [&](const SceneWay& way) {
    return std::abs(static_cast<int32_t>(std::ranges::find(places, way.behind) - places.begin()) - trace.commands);
  };
  std::optional<SceneWay> nearest;
  for (const SceneWay& way : trace.target ? ways(begin, end) : std::vector<SceneWay>()) {
    const Leading leading = way.call ? leads(way) : Leading::kNo;
    const bool own = leading == Leading::kYes || (leading == Leading::kMaybe && all.empty() && away(way) == 0);
    if (own && (!nearest || away(way) < away(*nearest))) nearest = way;
  }
  if (nearest) return nearest->behind;
  if (found.gone) return end;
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

// --- The ways through the story.

std::vector<SceneWay> SceneMap::ways(uint32_t from, uint32_t to) const {
  std::vector<SceneWay> ways;
  look(from, to, [&](SceneScan::Item item, const SceneScan& scan) {
    const bool leaves = scan.operation < sceneOperation("Nop") || scan.operation == sceneOperation("Call") ||
                        scan.operation == sceneOperation("Jump");
    if (item == SceneScan::Item::kCommand && leaves) ways.push_back(wayOf(scan));
  });
  return ways;
}

std::optional<uint32_t> SceneMap::placeOf(const SceneWay& way) const {
  if (way.label.empty()) return std::min(way.offset, offsetOf(kAll));
  const auto label = std::ranges::find(labels_, way.label, &Label::first);
  return label == labels_.end() ? std::nullopt : std::optional(label->second);
}

uint32_t SceneMap::endOfPart(uint32_t offset) const {
  const auto next = std::ranges::upper_bound(parts_, offset, {}, &Label::second);
  return next == parts_.end() ? offsetOf(kAll) : next->second;
}

}  // namespace vn
