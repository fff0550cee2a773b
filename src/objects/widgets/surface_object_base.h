// A clickable picture. Its frames stand side by side in one image, and the one that is shown tells what pointer and
// keys do to it. Buttons, check boxes and radio buttons derive from it. The factory owns them.
#pragma once

#include <optional>

#include "objects/compositor/sprite.h"
#include "objects/widgets/button_press.h"
#include "objects/widgets/drawn_object.h"
#include "objects/widgets/request.h"

namespace vn {

enum class ButtonState : uint8_t { kNormal, kHover, kPressed, kDisabled };

struct PictureLook {
  int32_t x = 0, y = 0;
  uint8_t blendMethod = 2, opacity = 255;
  // The colour key of a loaded picture: the pixel at this point; or, with a negative y, the pixel value x; -1, -1: as
  // it is.
  int32_t keyX = -1, keyY = -1;
};

class SurfaceObjectBase : public DrawnObject {
 public:
  int32_t GetWidth() const override { return frame_.width; }
  int32_t GetHeight() const override { return frame_.height; }
  bool SetEnabled(bool enabled) override;
  void Release();  // without picture, in no list

  // The whole rectangle answers the pointer, not only what can be seen. Pictures without any transparency begin so.
  bool rectHitTest = false;
  bool HitTest(int32_t x, int32_t y) override;
  void OnPointerMove(int32_t x, int32_t y) override;
  void OnPointerLeave() override;
  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  void OnFocusGained(UiObject* previous, bool forward) override;
  void OnFocusLost(UiObject* next) override;
  bool OnKey(const KeyBindingTable& keys) override;

  void SetRequest(RequestRecord request) { request_ = std::move(request); }
  void FreeRequest() { request_.reset(); }
  virtual bool Activate();  // as if the player had clicked it; false: it is in no container

  ButtonState GetState() const { return state_; }
  virtual void SetState(ButtonState state);
  Sprite& sprite() { return sprite_; }
  DibSurface* picture() const { return sprite_.image(); }  // null: none

 protected:
  explicit SurfaceObjectBase(YgpPluginHost& pictures) : pictures_(pictures) {}

  DrawNode& node() override { return sprite_; }
  virtual int32_t shownFrame() const = 0;
  virtual bool showsPress() const = 0;  // there is a frame for it

  // 0; 2: it cannot be loaded; -1: it cannot be shown. After a failure the object is empty.
  int showFile(const StagePlace& place, std::string_view name, int32_t frames, const PictureLook& look);
  int showImage(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look);
  int showFrames(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look);
  // Forgets the old picture and goes to the new list, or keeps its place among the others when that is the same.
  void startAnew(const StagePlace& place);
  virtual void clear();  // forgets everything but the list
  int fail(int code);

  YgpPluginHost& pictures_;
  std::string imageName_;  // of a loaded picture
  PictureLook look_;
  DibSurface surface_;  // loaded or painted pictures
  Sprite sprite_;

 private:
  void hover();
  bool take(ButtonPress::Step step);
  ButtonPress::State pressState() const;
  const RequestRecord* request() const { return request_ ? &*request_ : nullptr; }

  Size frame_;
  ButtonState state_ = ButtonState::kNormal;
  ButtonPress press_;
  std::optional<RequestRecord> request_;
};

}  // namespace vn
