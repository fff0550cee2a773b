// The text window of scenes: lays a page out first, draws it aside, and then reveals it pixel by pixel as fast as the
// player reads. Ruby, indents and embedded commands belong to the page. A scene has two: the message window, and a
// hidden panel window in which pages are measured for the history. SceneWindows owns them.
//
// In a page, "\0[" begins an embedded command (see SceneInterpreter), "@" and digits are an icon, "@@" is an "@".
#pragma once

#include "objects/windows/ui_window.h"
#include "scenario/nvs/scene_state.h"

namespace vn {

class NvsScene;

class NvsTextWindow : public UiWindow {
 public:
  NvsTextWindow(NvsScene& scene, YgpPluginHost& pictures) : UiWindow(pictures), scene_(scene) {}

  // --- The page.
  void SetPageText(std::string_view text, std::string_view speaker, std::string_view voice);
  void ClearPageText();
  const std::string& pageText() const { return page_; }
  std::string_view speaker() const { return speaker_.view(); }
  std::string_view voice() const { return voice_.view(); }

  // `characterTime` is in milliseconds, 0: at once. 0; 2: another page is still being revealed.
  int ShowPage(uint32_t characterTime, bool newPage);
  bool revealing() const;
  bool FinishPage();  // reveals the rest at once; false: there is none
  int32_t characterCount() const { return characters_; }
  void ShowPageCursor(bool on);

  // Lays a text out without showing it. Its size; empty without characters.
  Size Measure(std::string_view text);

  // --- What embedded commands do, in both passes.
  bool MarkRubyBase();                 // the text that follows gets ruby
  int PutRuby(std::string_view text);  // 0; others: there is no place for it
  int NewLine() override;

 private:
  NvsScene& scene_;
  std::string page_;
  FixedText<17> speaker_;
  FixedText<16> voice_;
  int32_t characters_ = 0;
};

}  // namespace vn
