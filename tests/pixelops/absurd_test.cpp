// Scripts pass corners, matrices, rectangles and depths as they like. Whatever comes, nothing outside the pictures is
// read or written (the sanitizers watch), nothing changes outside of what an operation reports, and every call ends
// soon.
#include <cmath>

#include "pixelops/picture.h"

namespace vn {
namespace {

// Feeds the picture operations with random and extreme arguments and checks what they report
// against what they changed. The generators mix ordinary values, about the size of the pictures,
// with limits and non-numbers. Each test gives a lambda to hold, which makes the pictures, runs
// the lambda and compares the target with a copy from before. The lambda has to return the
// operation's report, because its changed rectangle decides where pixels may differ.
int32_t anyNumber() {
  constexpr int32_t odd[] = {INT32_MIN, INT32_MIN + 1, INT32_MAX, INT32_MAX - 1, -65536, 65536, 32768, -32768, 0, 1,
                             -1};
  // Three of four numbers lie between -40 and 79, near the edges of the pictures. The rest come
  // mostly from the list and sometimes from the whole range.
  return random() % 4 ? randomBelow(120) - 40 : random() % 8 ? odd[random() % std::size(odd)] : int32_t(random());
}
double anyDouble() {
  constexpr double odd[] = {NAN, INFINITY, -INFINITY, 1e300, -1e300, 1e-300, 0, 1e9, -1e9, 32768.5, 1e-6, -1e-6};
  return random() % 5 ? randomBelow(12000) / 100.0 - 40 : odd[random() % std::size(odd)];
}
Rect anyRect() {
  // Half of the rectangles are well formed. The others take four unrelated numbers, so they can be
  // empty, turned round or far outside.
  if (random() % 2) return Rect::at(randomBelow(30), randomBelow(20), 1 + randomBelow(30), 1 + randomBelow(20));
  return {anyNumber(), anyNumber(), anyNumber(), anyNumber()};
}
Point anyPoint() { return {anyNumber(), anyNumber()}; }
Size anySize() { return {anyNumber(), anyNumber()}; }
PointF anyPointF() { return {anyDouble(), anyDouble()}; }

Picture anyPicture() {
  // One picture in five is at most 2 wide, and it may have no width at all; one in twelve has 8
  // bits instead of 32.
  return Picture(randomBelow(5) ? 1 + randomBelow(70) : randomBelow(3), 1 + randomBelow(40), random() % 12 ? 32 : 8);
}

class Absurd : public testing::Test {
 protected:
  // Runs operation(target, source) many times over.
  template <class Operation>
  void hold(Operation operation) {
    for (int i = 0; i < 4000; ++i) {
      Picture target = anyPicture(), source = anyPicture();
      Rect clip = anyRect().intersected(target.GetFullRect());
      // Set before the copy is made, so that both have the same clip; an empty one is not passed
      // on.
      if (random() % 2 && !clip.empty()) target.SetClipRect(&clip);
      const Picture before = target;
      // In one of eight runs the target is its own source. Both sides of the choice are
      // references, so it is the same picture and not a copy.
      const auto drawn = operation(target, random() % 8 ? source : target);
      ASSERT_TRUE(drawn.changed.empty() || target.GetFullRect().contains(drawn.changed));
      // The pixels are compared for 32 bits only; with 8 the report alone is checked.
      if (target.GetBits() == 32) expectUntouchedOutside(before, target, drawn.changed);
      // A fatal failure in the helper ends only the helper, so the loop has to stop by itself.
      if (HasFatalFailure()) return;
    }
  }

  // Returns the address of the caller's rectangle, so that has to live until the operation is
  // over. One in four is null.
  static const Rect* maybe(const Rect& rect) { return random() % 4 ? &rect : nullptr; }
  static BlendMethod method() { return BlendMethod(random() % 36); }
  static uint8_t opacity() { return random() % 2 ? 255 : random(); }
};

TEST_F(Absurd, CopiesAndBlends) {
  hold([](Picture& to, Picture& from) {
    // A named local and not a temporary, because maybe() passes on its address.
    const Rect part = anyRect();
    return library().BltRect(to, from, anyNumber(), anyNumber(), maybe(part), method(), opacity(), random() % 2);
  });
}

TEST_F(Absurd, Stretches) {
  hold([](Picture& to, Picture& from) {
    const Rect part = anyRect();
    const Size size = anySize();
    // Without a size in one of eight runs; half of the runs copy plainly so that the scaling modes
    // are met without blending too.
    return library().StretchBltRect(to, from, random() % 8 ? &size : nullptr, anyNumber(), anyNumber(), maybe(part),
                                    random() % 2 ? BlendMethod::kCopy : method(), random() % 20, opacity(),
                                    random() % 4 == 0);
  });
}

TEST_F(Absurd, CornersAndMatrices) {
  hold([](Picture& to, Picture& from) {
    const Rect part = anyRect(), clip = anyRect();
    const Corners corners{anyPointF(), anyPointF(), anyPointF()};
    // The first four numbers are divided by 20, which brings ordinary ones to between -2 and 4, so
    // that many results still touch the target. The last two are shifts and stay in pixels.
    const AffineMatrix matrix{anyDouble() / 20, anyDouble() / 20, anyDouble() / 20,
                              anyDouble() / 20, anyDouble(),      anyDouble()};
    const uint32_t mode = random() % 32;
    const bool hold = random() % 4 == 0, clear = random() % 4 == 0;
    return random() % 2 ? library().AffineBltRect(to, from, corners, maybe(part), method(), mode, opacity(), hold,
                                                  clear, 5, maybe(clip))
                        : library().AffineBltMatrixRect(to, from, matrix, maybe(part), method(), mode, opacity(), hold,
                                                        clear, 5, maybe(clip));
  });
}

TEST_F(Absurd, AreasAndBlurs) {
  // These operations work on one picture; the second parameter is there because hold passes two.
  hold([](Picture& picture, Picture&) {
    const Rect area = anyRect();
    const GammaData gamma{
        {float(anyDouble()), anyNumber(), anyNumber()}, {}, {float(anyDouble()), anyNumber(), anyNumber()}};
    // Seven cases for nine numbers: 7 and 8 both go to the blur, which has the most arguments to
    // vary.
    switch (random() % 9) {
      case 0:
        return library().FillRect(picture, random(), maybe(area));
      case 1:
        return library().FillColorOnAlphaRect(picture, random(), opacity(), maybe(area), random() % 2);
      case 2:
        return library().FlipVertical(picture, maybe(area));
      case 3:
        return library().FlipHorizontal8(picture, maybe(area));
      case 4:
        return library().AdjustGammaRect(picture, gamma, maybe(area));
      case 5:
        return library().AdjustGammaAddAlphaRect(picture, gamma, maybe(area));
      case 6:
        return library().FillRect8(picture, 7, maybe(area));
      default:
        return library().BoxBlurRect(picture, anyNumber(), anyNumber(), maybe(area), random() % 2);
    }
  });
}

TEST_F(Absurd, Transitions) {
  hold([](Picture& to, Picture& from) {
    // The rule usually has 8 bits, and one in eight has 32. Its size is drawn apart from the other
    // pictures, so it may be smaller than the area it is used for.
    Picture other = anyPicture(), rule(1 + randomBelow(70), 1 + randomBelow(40), random() % 8 ? 8 : 32);
    const AlphaMode mode = AlphaMode(random() % 4);
    if (random() % 2) {
      return library().CrossFadeRect(to, from, other, opacity(), mode, anyPoint(), anySize(), anyPoint(), anyPoint());
    }
    return library().RuleTransitionRect(to, from, other, rule, opacity(), anyNumber(), mode, anyPoint(), anySize(),
                                        anyPoint(), anyPoint(), anyPoint());
  });
}

}  // namespace
}  // namespace vn
