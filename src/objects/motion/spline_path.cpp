/*
 * Reads a motion written as a short text into a list of keys and computes positions between them.
 * Parse takes the sizes, position and anchors of a node or of a stage's background into a Target;
 * MotionText then walks the text once, changing its running state `now` and storing a copy for
 * each point. Parse puts the state found at the start in front, and buildCurve lays splines
 * through the points if the text asks for them. ComputeEndState uses the same reader but keeps
 * only the final state, from which BeginningOf works backwards.
 */
#include "objects/motion/spline_path.h"

#include "base/number.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "platform/log.h"

namespace vn {

namespace {

constexpr double kStepsPerTurn = 512;

// What a text is read for.
struct Target {
  bool layer = false;
  Size screen, object;
  Point home;       // where a sprite's picture wants to stand
  Point anchor;     // from which a text moves its own
  Point ownAnchor;  // about which the object is turned until a text names another one
  PathKey found;
};

// Gives 1 without a stage, a target surface or a width. A node without an image has its home in
// the middle: 200 wide on a screen of 640, it stands at (640 - 200) >> 1 = 220.
int takeNode(const DrawNode& node, Target& target) {
  const DrawStage* stage = node.list() ? node.list()->stage() : nullptr;
  const DibSurface* screen = stage ? stage->target() : nullptr;
  if (!screen || screen->GetWidth() == 0) return 1;
  target.screen = {screen->GetWidth(), screen->GetHeight()};
  target.object = {node.Width(), node.Height()};
  const auto* sprite = dynamic_cast<const Sprite*>(&node);
  if (sprite && sprite->image()) {
    target.home = {sprite->image()->GetOffsetX(), sprite->image()->GetOffsetY()};
    target.found.zoom = sprite->scale();
    // A whole turn is 1 in a key but 512 steps in the sprite, so 128 becomes 0.25.
    target.found.angle = sprite->angle() / kStepsPerTurn;
  } else {
    target.home = {(target.screen.width - target.object.width) >> 1,
                   (target.screen.height - target.object.height) >> 1};
  }
  // The middle of the screen's lower edge, seen from home: on 640 by 480 with home at (220, 140)
  // this is (100, 340).
  target.anchor = {clampTo32(int64_t{target.screen.width >> 1} - target.home.x),
                   clampTo32(int64_t{target.screen.height} - target.home.y)};
  target.ownAnchor = sprite && sprite->rotated() ? sprite->anchor() : target.anchor;
  target.found.opacity = node.GetOpacity();
  target.found.x = node.GetX();
  target.found.y = node.GetY();
  return 0;
}

// 1 without a target surface, 2 for a layer marked as having no background, 3 without an image.
int takeLayer(const DrawStage& layer, Target& target) {
  if (!layer.target()) return 1;
  if (layer.noBackground) return 2;
  const DibSurface* image = layer.backgroundImage();
  if (!image) return 3;
  target.layer = true;
  target.screen = {layer.target()->GetWidth(), layer.target()->GetHeight()};
  target.object = {image->GetWidth(), image->GetHeight()};
  target.anchor = target.ownAnchor = {target.object.width >> 1, target.object.height >> 1};
  target.found.x = layer.backgroundOffset().x;
  target.found.y = layer.backgroundOffset().y;
  return 0;
}

int takeTarget(const DrawNode* node, const DrawStage* layer, Target& target) {
  if (node) return takeNode(*node, target);
  return layer ? takeLayer(*layer, target) : 1;
}

// Reads one text from left to right.
class MotionText {
 public:
  // The Target is kept by reference and must outlive the reader.
  MotionText(std::string_view text, const Target& target)
      : now(target.found), usedAnchor(target.ownAnchor), text_(text), target_(target), anchor_(target.anchor) {}

  int Read(uint32_t duration);  // 0; 4, 6 as SplinePath::Parse

  std::vector<PathKey> keys;
  // Carried on from point to point, so what a point does not name stays as it was; only swing and
  // bend go back to zero.
  PathKey now;  // how the object is at this place of the text
  Point usedAnchor;
  SplinePath::Depth depth = SplinePath::kKeep;
  bool zooms = false, turns = false, curved = false;
  double largestZoom = 0;
  uint64_t totalTime = 0;

 private:
  bool take(char c) {
    if (!text_.starts_with(c)) return false;
    text_.remove_prefix(1);
    return true;
  }
  size_t digits(size_t from) const {
    while (from < text_.size() && text_[from] >= '0' && text_[from] <= '9') ++from;
    return from;
  }
  size_t sign() const { return text_.starts_with('+') || text_.starts_with('-'); }
  bool readInt(int32_t& value);
  bool readReal(double& value);
  int32_t intOr(int32_t otherwise) {
    readInt(otherwise);
    return otherwise;
  }
  double realOr(double otherwise) {
    readReal(otherwise);
    return otherwise;
  }
  void readPlace(Point base);
  void leaveScreen();
  void swing(int32_t& amount, int32_t& bend, int64_t bendStep);
  bool readModifier();
  int readElement();

  void add(PathKey::Kind kind, int32_t x = 0, int32_t y = 0) {
    PathKey& key = keys.emplace_back();
    key.kind = kind;
    key.x = x;
    key.y = y;
  }
  int addAnchor() {
    add(PathKey::kAnchor, anchor_.x, anchor_.y);
    anchorKey_ = keys.size();
    return 0;
  }
  // An anchor takes effect only when a zoom or a turn follows it; until then usedAnchor keeps the
  // target's own. The key is found by number because keys can move in memory as the vector grows.
  void useAnchor() {
    if (anchorKey_ == 0) return;
    keys[anchorKey_ - 1].isUsed = true;
    usedAnchor = anchor_;
  }

  std::string_view text_;
  const Target& target_;
  Point anchor_;
  size_t anchorKey_ = 0;  // the last one, counted from 1
  int32_t step_ = 25, swingStep_ = 50;
  uint32_t duration_ = 0;
};

// Computed in 64 bits and then clamped, so a huge count stops at the limit instead of wrapping.
void move(int32_t& value, int64_t step, int32_t times) { value = clampTo32(value + step * times); }

// Without a digit nothing is taken, not even a sign, and `value` stays as it was, on which intOr
// relies. The number is capped after each digit, so a long one cannot overflow.
bool MotionText::readInt(int32_t& value) {
  const size_t first = sign(), end = digits(first);
  if (end == first) return false;
  int64_t number = 0;
  for (size_t i = first; i < end; ++i) number = std::min<int64_t>(number * 10 + (text_[i] - '0'), INT32_MAX);
  value = static_cast<int32_t>(text_.starts_with('-') ? -number : number);
  text_.remove_prefix(end);
  return true;
}

bool MotionText::readReal(double& value) {
  const size_t first = sign();
  size_t end = digits(first);
  if (end == first) return false;
  if (end < text_.size() && text_[end] == '.') end = digits(end + 1);
  value = vn::realOr(text_.substr(0, end), 0);
  text_.remove_prefix(end);
  return true;
}

// A missing number leaves its coordinate alone: "10" sets only x, ",20" only y.
void MotionText::readPlace(Point base) {
  int32_t value;
  if (readInt(value)) now.x = clampTo32(int64_t{base.x} + value);
  if (take(',') && readInt(value)) now.y = clampTo32(int64_t{base.y} + value);
}

// "!" and where to. Anything else leaves at the bottom and is read on.
void MotionText::leaveScreen() {
  const Size screen = target_.screen, object = target_.object;
  const Point home = target_.home;
  if (take('l')) {
    now.x = -object.width;
    now.y = home.y;
  } else if (take('r') || take('i')) {
    now.x = screen.width;
    now.y = home.y;
  } else if (take('u')) {
    now.y = -object.height;
  } else {
    if (take('c')) {
      now.x = home.x;
    } else {
      take('d');
    }
    now.y = screen.height;
  }
}

// With swingStep_ at 50, "$2" adds 100 to the swing and takes 2 * 25 = 50 from the bend.
void MotionText::swing(int32_t& amount, int32_t& bend, int64_t bendStep) {
  const int32_t times = intOr(1);
  move(amount, swingStep_, times);
  move(bend, -bendStep, times);
}

// A modifier of a point; false when something else stands there.
bool MotionText::readModifier() {
  const Size screen = target_.screen, object = target_.object;
  const Point home = target_.home;
  const char c = text_.empty() ? ' ' : text_[0];
  // This list and the cases below must agree: a letter that is only listed would reach the default
  // and act as 'i'.
  if (c == ' ' || std::string_view("<>-+$%[]^_pPZRO!lrcudi").find(c) == std::string_view::npos) return false;
  text_.remove_prefix(1);
  switch (c) {
    case '<':
      move(now.x, -int64_t{step_}, intOr(1));
      break;
    case '>':
      move(now.x, step_, intOr(1));
      break;
    case '-':
      move(now.y, -int64_t{step_}, intOr(1));
      break;
    case '+':
      move(now.y, step_, intOr(1));
      break;
    case '$':
      swing(now.swing.x, now.bend.x, swingStep_ / 2);
      break;
    case '%':
      swing(now.swing.y, now.bend.y, swingStep_ / 2);
      break;
    case '[':
      swing(now.swing.x, now.bend.x, swingStep_);
      break;
    case ']':
      swing(now.swing.x, now.bend.x, 0);
      break;
    case '^':
      swing(now.swing.y, now.bend.y, swingStep_);
      break;
    case '_':
      swing(now.swing.y, now.bend.y, 0);
      break;
    case 'p':
      readPlace(home);
      break;
    case 'P':
      readPlace({});
      break;
    case 'Z':
      now.zoom = realOr(1);
      if (now.zoom == 0) now.zoom = Sprite::kVanished;
      largestZoom = std::max(largestZoom, now.zoom);
      zooms = true;
      useAnchor();
      break;
    case 'R':
      now.angle = realOr(0);
      turns = true;
      useAnchor();
      break;
    case 'O':
      now.opacity = static_cast<uint8_t>(intOr(255));
      break;
    case '!':
      leaveScreen();
      break;
    case 'l':
      // A quarter of the screen to the left of home: 220 on a screen of 640 becomes 60.
      now.x = target_.layer ? 0 : home.x - (screen.width >> 2);
      if (!target_.layer) now.y = home.y;
      break;
    case 'r':
      now.x = target_.layer ? object.width - screen.width : home.x + (screen.width >> 2);
      if (!target_.layer) now.y = home.y;
      break;
    case 'c':
      now.x = target_.layer ? (object.width - screen.width) >> 1 : home.x;
      now.y = target_.layer ? (object.height - screen.height) >> 1 : home.y;
      break;
    case 'u':
      now.y = 0;
      break;
    case 'd':
      now.y = target_.layer ? object.height - screen.height : screen.height - object.height;
      break;
    default:  // 'i'
      // Halved while positive and then negated, so that odd differences round towards zero: 480
      // against 485 gives -2, where shifting -5 would give -3.
      now.y = screen.height >= object.height ? (screen.height - object.height) >> 1
                                             : -((object.height - screen.height) >> 1);
  }
  return true;
}

// Everything but points.
int MotionText::readElement() {
  int32_t value;
  // Sets the time for the points that follow. No sign can stand here, since Read tries the
  // modifiers first and they claim '+' and '-'.
  if (readInt(value)) {
    duration_ = static_cast<uint32_t>(value);
    add(PathKey::kDuration, value);
    return 0;
  }
  const char c = text_[0];
  text_.remove_prefix(1);
  switch (c) {
    case ' ':
      return 0;
    case 'A': {
      double power = 0;
      const bool given = readReal(power);
      add(PathKey::kEasing);
      // Keeps a missing number apart from a given 0; the power itself travels in the key's zoom.
      keys.back().hasPower = given;
      keys.back().zoom = power;
      return 0;
    }
    case 'B':
      depth = SplinePath::kBack;
      add(PathKey::kToBack);
      return 0;
    case 'F':
      depth = SplinePath::kFront;
      add(PathKey::kToFront);
      return 0;
    case 'L':
      swingStep_ = intOr(50);
      add(PathKey::kSwingStep, swingStep_);
      return 0;
    case 'M':
      step_ = intOr(25);
      add(PathKey::kStep, step_);
      return 0;
    case 'N':
      add(PathKey::kStraight);
      return 0;
    case 'S':
      curved = true;
      add(PathKey::kCurved);
      return 0;
    case 'o':
      // 'o' shifts the anchor from where it is, while 'z' sets it anew, by default to the middle
      // of the object.
      if (readInt(value)) move(anchor_.x, 1, value);
      if (take(',') && readInt(value)) move(anchor_.y, 1, value);
      return addAnchor();
    case 'z':
      anchor_.x = intOr(target_.object.width / 2);
      anchor_.y = target_.object.height / 2;
      if (take(',')) readInt(anchor_.y);
      return addAnchor();
    case 't': {
      int32_t last;
      if (!readInt(value)) return 6;
      while (take(' ') || take(',')) {
      }
      if (!readInt(last)) return 6;
      // Holds the lowest value and how many there are: "t100 300" gives 100 and 201.
      add(PathKey::kRandomDuration, value, clampTo32(int64_t{last} - value + 1));
      return 0;
    }
    default:
      return 4;
  }
}

// Modifiers that follow each other directly make one point: ">2+1" is one, ">2 +1" is two. Points
// are numbered from 1, as Parse puts the start before them.
int MotionText::Read(uint32_t duration) {
  const std::string_view whole = text_;
  duration_ = duration;
  int32_t points = 0;
  while (!text_.empty()) {
    now.swing = now.bend = {};
    if (readModifier()) {
      while (readModifier()) {
      }
      now.index = ++points;
      keys.push_back(now);
      totalTime += duration_;
    } else if (const int code = readElement()) {
      logWarning("a motion cannot be read on behind " + std::string(whole.substr(0, whole.size() - text_.size())));
      return code;
    }
  }
  return 0;
}

}  // namespace

// Clears first, so a failure leaves no keys of an earlier text. 1 to 3 come from the target, 4 and
// 6 from the reader; 5 is a text without keys, such as one of spaces only.
int SplinePath::Parse(std::string_view text, const DrawNode* node, const DrawStage* layer) {
  Clear();
  Target target;
  if (!text.data()) return 1;
  if (const int code = takeTarget(node, layer, target)) return code;
  MotionText read(text, target);
  read.largestZoom = target.found.zoom;
  if (const int code = read.Read(defaultDuration)) return code;
  if (read.keys.empty()) return 5;
  keys_ = std::move(read.keys);
  keys_.insert(keys_.begin(), target.found);
  startAnchor = target.ownAnchor;
  endAnchor = read.usedAnchor;
  depth = read.depth;
  zooms = read.zooms;
  turns = read.turns;
  largestZoom = read.largestZoom;
  totalTime = read.totalTime;
  for (size_t i = 1; i < keys_.size(); ++i) {
    if (keys_[i].kind == PathKey::kPoint) last_ = static_cast<int32_t>(i);
  }
  if (read.curved) buildCurve();
  return 0;
}

// defaultDuration is kept because Parse calls this before it hands that value to the reader.
void SplinePath::Clear() {
  const uint32_t duration = defaultDuration;
  *this = SplinePath();
  defaultDuration = duration;
}

// Fewer than two keys are refused and the old ones stay. For a curve the points must carry their
// index, by which At finds the piece.
int SplinePath::SetKeys(std::vector<PathKey> keys, bool curved) {
  if (keys.size() < 2) return 1;
  keys_ = std::move(keys);
  if (curved) buildCurve();
  return 0;
}

// The points are followed by the first two once more, without the start: a way that is walked again and again has no
// corner where it begins anew.
void SplinePath::buildCurve() {
  std::vector<double> x, y;
  for (const PathKey& key : keys_) {
    if (key.kind != PathKey::kPoint) continue;
    x.push_back(key.x);
    y.push_back(key.y);
  }
  if (x.size() < 3) return;
  for (std::vector<double>* values : {&x, &y}) {
    // Copied before the insertion, which may move the values. Start, A, B becomes Start, A, B, A,
    // B.
    const double first = (*values)[1], second = (*values)[2];
    values->insert(values->end(), {first, second});
  }
  curveX_ = Spline(std::move(x));
  curveY_ = Spline(std::move(y));
  curved_ = true;
}

// Follows the curve only if the caller asks for it and one was built. `beside` is added before
// truncating, so both fractions count together.
Point SplinePath::At(const PathKey& from, const PathKey& to, double part, bool curved, PointF beside) const {
  if (curved && curved_) {
    return {truncated(curveX_.at(from.index, part) + beside.x), truncated(curveY_.at(from.index, part) + beside.y)};
  }
  const auto between = [&](double a, double b) { return (b - a) * part + a; };
  return {truncated(between(from.x, to.x) + beside.x), truncated(between(from.y, to.y) + beside.y)};
}

// Reads with duration 0, as only the final state matters. Zoom and angle start at 0 instead of the
// sprite's values; zooms and turns tell whether the text named them. `end` is written only on
// success.
int SplinePath::ComputeEndState(std::string_view text, const DrawNode* node, const DrawStage* layer, EndState& end) {
  Target target;
  if (!text.data()) return 1;
  if (const int code = takeTarget(node, layer, target)) return code;
  target.found.zoom = target.found.angle = 0;
  MotionText read(text, target);
  if (read.Read(0) != 0) return 4;
  end = {{read.now.x, read.now.y}, read.usedAnchor, read.now.opacity, read.now.zoom,
         read.now.angle,           read.depth,      read.zooms,       read.turns};
  return 0;
}

// Mirrors the end about the present place: here 100 and end 140 give 60, from where a text of
// relative steps leads to 100. If the text cannot be read, the present place is returned. Without
// a node there must be a layer.
Point SplinePath::BeginningOf(std::string_view text, const DrawNode* node, const DrawStage* layer) {
  const Point here = node ? Point{node->GetX(), node->GetY()} : layer->backgroundOffset();
  EndState end;
  if (ComputeEndState(text, node, layer, end) != 0) return here;
  return {clampTo32(2 * int64_t{here.x} - end.at.x), clampTo32(2 * int64_t{here.y} - end.at.y)};
}

}  // namespace vn
