#include "objects/windows/ui_window_ex.h"

#include <algorithm>

#include "base/text.h"
#include "framework/settings.h"
#include "objects/text/text_scan.h"
#include "objects/widgets/cell_animation.h"
#include "platform/threads.h"

namespace vn {

namespace {
constexpr uint8_t kBadTag = 255;
constexpr int32_t kLargestFont = 500;  // fills any window
}  // namespace

class UiWindowEx::StepTask : public TimedTask {
 public:
  explicit StepTask(UiWindowEx* window) : window_(window) {}
  bool Update(uint32_t now) override {
    if (window_) window_->update(now);
    return !window_;
  }

 private:
  Weak<UiWindowEx> window_;
};

// --- A message begins.

int UiWindowEx::StartText(bool maySkip) {
  if (waitMarkStrip_ && !waitMarkStrip_->Ready()) return 3;
  return begin(false, maySkip);
}

int UiWindowEx::ShowWholeText() { return begin(true, true); }

int UiWindowEx::begin(bool wholeText, bool maySkip) {
  if (!task_) {
    auto task = std::make_unique<StepTask>(this);
    task_ = task.get();
    services_.tasks.Add(std::move(task));
  }
  state_ = kReady;
  services_.input.messages.Begin(*this);
  setLetterHeight({});
  beginPage(NextPage::kNew);
  if (!IsVisible()) Show(true);
  if (!showName()) {
    finish(kFinished);  // nothing of it is written
    return 2;
  }
  if (wholeText) {
    showPage();
    finish(kFinished);
    return 0;
  }

  const AppConfig& config = services_.settings.config;
  skipsRead_ = false;
  if (services_.text.messageRead()) {
    pace_ = {config.readAtOnce != 0, config.readSpeed};
    skipsRead_ = config.skipRead && maySkip && !services_.input.HasTurned() && !services_.dialogOpen();
    if (skipBox_) skipBox_->SetEnabled(true);
  } else {
    pace_ = {config.unreadAtOnce != 0, config.unreadSpeed};
    if (skipBox_ && config.skipButtonReadOnly) skipBox_->SetChecked(false);
    if (skipBox_) skipBox_->SetEnabled(!config.skipButtonReadOnly);
  }
  nextStep_.reset();
  if (skips()) skip();
  return 0;
}

// False when the second field does not fit where scripts take it to.
bool UiWindowEx::showName() {
  constexpr size_t kLongestField = 15;
  constexpr uint8_t kSpread = 4;
  const std::string name = services_.text.GetNameField(1).value_or("");
  nameShown_ = nameWindow_ && !name.empty();
  if (nameWindow_) {
    nameWindow_->NewPage(true);
    if (nameAlignment_ < kSpread) {
      nameWindow_->DrawStringAligned(name, nameAlignment_);
    } else {
      nameWindow_->DrawStringSpread(name, {0, 0, nameWindow_->GetWidth(), nameWindow_->GetHeight()});
    }
    nameWindow_->Show(nameShown_);
  }
  secondName_ = services_.text.GetNameField(2).value_or("");
  if (secondName_.size() <= kLongestField) return true;
  secondName_.clear();
  return false;
}

// --- It is written.

bool UiWindowEx::skips() const {
  const bool keyCounts = !services_.settings.config.skipReadTextOnly || services_.text.messageRead();
  return skipsRead_ || (keyCounts && services_.skipKeyDown()) || (skipBox_ && skipBox_->IsChecked());
}

// A page in each frame, so that nothing is lost to a player who stops skipping.
void UiWindowEx::skip() {
  showPage();
  if (nextPage_ == NextPage::kNone) {
    finish(kSkipped);
  } else {
    state_ = kTyping;
  }
}

void UiWindowEx::update(uint32_t now) {
  waited_ = state_ == kWaiting;
  controlled_ = false;
  // Whoever skips or clicks on another screen has nothing to do with the message.
  if (!IsEnabled() || state_ >= kFinished || !services_.input.messages.IsPresent(*this)) return;
  if (skips()) {
    skip();
  } else if (!waited_ && (!nextStep_ || hasCome(*nextStep_, now))) {
    state_ = kTyping;
    step(pace_.atOnce);
    nextStep_ = now + pace_.interval;
  }
}

bool UiWindowEx::GoOn() {
  if (controlled_) return true;
  if (state_ == kTyping && clickCompletes) {
    step(true);
  } else if (state_ == kWaiting && waited_) {
    endWait();
  } else {
    return false;
  }
  return true;
}

void UiWindowEx::endWait() {
  showWaitMark(false);
  state_ = kTyping;
}

int UiWindowEx::step(bool atOnce) {
  const Writing writing(*this);
  beginPage(nextPage_);
  for (;;) {
    const MessageToken token = services_.text.NextToken();
    switch (token.kind) {
      case MessageToken::kText:
        if (putCharacter(token) > 0) {
          nextPage_ = NextPage::kOfSameText;
          return wait(MessageToken::kWaitEnd);
        }
        if (token.endsLine() || atOnce) break;
        lastStop_ = MessageToken::kText;
        return 0;
      case MessageToken::kWait:
      case MessageToken::kWaitPage:
      case MessageToken::kWaitEnd:
        return wait(token.kind);
      case MessageToken::kPage:
        beginPage(NextPage::kNew);
        break;
      case MessageToken::kEnd:
        lastStop_ = MessageToken::kEnd;
        finish(kFinished);
        return 0;
      case MessageToken::kMalformed:
        if (!services_.text.SkipSign()) finish(kFinished);
        lastStop_ = kBadTag;
        return 1;
      default:
        putTag(token);
        if (token.kind != MessageToken::kQuote || atOnce) break;
        lastStop_ = MessageToken::kText;
        return 0;
    }
  }
}

int UiWindowEx::wait(MessageToken::Kind kind) {
  lastStop_ = static_cast<uint8_t>(kind);
  state_ = kWaiting;
  showWaitMark(true);
  return 0;
}

void UiWindowEx::showPage() {
  const Writing writing(*this);
  showWaitMark(false);
  beginPage(nextPage_);
  for (bool more = true; more;) {
    const MessageToken token = services_.text.NextToken();
    switch (token.kind) {
      case MessageToken::kText:
        more = putCharacter(token) <= 0;
        if (!more) nextPage_ = NextPage::kOfSameText;
        break;
      case MessageToken::kPage:
        nextPage_ = NextPage::kNew;
        more = false;
        break;
      case MessageToken::kEnd:
        more = false;
        break;
      case MessageToken::kMalformed:
        more = services_.text.SkipSign();
        break;
      default:
        putTag(token);
    }
  }
}

void UiWindowEx::finish(State state) {
  state_ = state;
  setLetterHeight({});
}

int UiWindowEx::ControlText(uint8_t command) {
  if (!task_ || (command == 3 && state_ != kWaiting)) return 1;
  controlled_ = true;
  if (command < 2) endWait();
  switch (command) {
    case 0:
      step(true);
      return 0;
    case 1:
      do step(true);
      while (lastStop_ <= MessageToken::kWait && state_ != kFinished);
      return 0;
    case 2:
      showPage();
      finish(kFinished);
      return 0;
    case 3:
      endWait();
      return 0;
    default:
      return 2;
  }
}

// --- What is written.

int UiWindowEx::putCharacter(const MessageToken& token) {
  const size_t end = services_.text.position();
  lineFrom_ = token.endsLine() ? end : end - token.length;
  if (token.endsLine()) return NewLine();
  const std::string line = messageLineFrom(services_.text.body(), lineFrom_);
  std::string_view left = line;
  const int result = PutCharacter(left);
  if (result > 0) services_.text.Seek(lineFrom_);  // it waits for the next page
  return result;
}

void UiWindowEx::putTag(const MessageToken& token) {
  if (token.kind == MessageToken::kNumber) setLetterHeight(letterHeightAfter(token.number));
  if (token.kind != MessageToken::kQuote || !font_) return;
  // In one piece, so what does not fit into this line goes into the next one.
  const int32_t width = font_->MeasureString(writtenText(token.text)).size.width;
  const int32_t start = vertical_ ? margins_.top : margins_.left;
  lineFrom_ = services_.text.position() - token.length;
  if (along(pen_) > start && along(pen_) + width > lineEnd() && width <= lineEnd() - start) NewLine();
  DrawString(token.text, -1, -1);
}

int32_t UiWindowEx::letterHeightAfter(int32_t change) const {
  return static_cast<int32_t>(std::clamp<int64_t>(int64_t{letterHeight()} + change, 1, kLargestFont));
}

int UiWindowEx::NewLine() {
  const int result = UiWindow::NewLine();
  if (result == 0) makeRoomForLine(lineFrom_);
  return result;
}

// Letters of all sizes stand on the line's bottom, and the largest of them say where that is.
void UiWindowEx::makeRoomForLine(size_t from) {
  const std::string_view text = services_.text.body();
  if (!font_ || text.find('<', from) == text.npos) return;
  const Writing writing(*this);
  const Point pen = pen_;
  const uint16_t before = lastCharacter_;
  const std::optional<int32_t> height = letterHeight_;
  int32_t number = services_.text.tagNumber(), tallest = letterHeight();
  for (bool more = true; more;) {
    const MessageToken token = messageTokenAt(text, from, number);
    const bool written = token.kind == MessageToken::kText || token.kind == MessageToken::kQuote;
    if (token.kind == MessageToken::kNumber) {
      number = token.number;
      setLetterHeight(letterHeightAfter(number));
    } else if (written) {
      if (token.endsLine() || (token.kind == MessageToken::kText && breaksBefore(messageLineFrom(text, from)))) break;
      tallest = std::max(tallest, letterHeight());
      (vertical_ ? pen_.y : pen_.x) += font_->MeasureString(writtenText(token.text)).size.width + layout.characterGap;
      lastCharacter_ = token.kind == MessageToken::kText ? characterAt(token.text, 0) : uint16_t{0};
    }
    more =
        token.kind != MessageToken::kPage && token.kind != MessageToken::kEnd && token.kind != MessageToken::kMalformed;
    from += token.length;
  }
  setLetterHeight(tallest);
  UpdateLineHeight();
  setLetterHeight(height);
  pen_ = pen;
  lastCharacter_ = before;
}

// --- The page, and what stands around it.

void UiWindowEx::beginPage(NextPage how) {
  nextPage_ = NextPage::kNone;
  if (how == NextPage::kNone) return;
  NewPage(true);
  makeRoomForLine(services_.text.position());
  if (how == NextPage::kOfSameText) return;
  nameShown_ = false;
  if (nameWindow_) nameWindow_->Show(false);
}

void UiWindowEx::NewPage(bool redraw) {
  if (redraw) showWaitMark(false);  // what it covers belongs to the old page
  UiWindow::NewPage(redraw);
}

void UiWindowEx::showWaitMark(bool on) {
  if (waitMark_) waitMark_->Cancel();
  waitMark_.reset();
  if (on) waitMark_ = CellAnimation::Begin(services_.tasks, waitMarkStrip_.get(), nullptr, {});
}

void UiWindowEx::SetWaitMarkStrip(ImageStrip* strip) {
  showWaitMark(false);
  waitMarkStrip_ = strip;
}

void UiWindowEx::SetNameWindow(UiWindow* window, uint8_t alignment) {
  nameWindow_ = window;
  nameAlignment_ = alignment;
  nameShown_ = false;
}

int UiWindowEx::MoveTo(int32_t x, int32_t y) {
  const Point from{GetX(), GetY()};
  const int result = UiWindow::MoveTo(x, y);
  if (nameWindow_) {
    nameWindow_->MoveTo(clampTo32(int64_t{nameWindow_->GetX()} + GetX() - from.x),
                        clampTo32(int64_t{nameWindow_->GetY()} + GetY() - from.y));
  }
  return result;
}

void UiWindowEx::Show(bool visible) {
  UiWindow::Show(visible);
  if (nameWindow_) nameWindow_->Show(visible && nameShown_);
}

void UiWindowEx::ReleaseResources(bool keepPlace) {
  showWaitMark(false);
  letterHeight_.reset();
  if (task_) task_->Cancel();
  task_.reset();
  state_ = kReady;
  UiWindow::ReleaseResources(keepPlace);
}

int UiWindowEx::SetWindowColor(uint8_t tint, uint32_t color, uint8_t alpha, bool redraw) {
  if (nameWindow_) nameWindow_->SetWindowColor(tint, color, alpha, redraw);
  return UiWindow::SetWindowColor(tint, color, alpha, redraw);
}

}  // namespace vn
