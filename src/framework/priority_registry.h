// What draws itself straight onto the display, in order: display primitives, movie layers, an image that follows the
// pointer. The display owns the one registry; members belong to whoever made them and leave it when they die.
#pragma once

#include <cstdint>
#include <vector>

#include "base/rect.h"
#include "base/weak.h"

namespace vn {

class PixelSurface;
class PriorityRegistry;

class RegistryMember : public Watched {
 public:
  RegistryMember() = default;
  ~RegistryMember() override;
  RegistryMember(const RegistryMember&) = delete;

  bool IsVisible() const { return visible_; }
  virtual bool SetVisible(bool visible) { return visible_ = visible; }
  virtual uint8_t GetKind() const = 0;
  virtual int32_t GetX() const = 0;
  virtual int32_t GetY() const = 0;
  virtual bool SetPosition(int32_t x, int32_t y) = 0;
  virtual bool SetSize(int32_t width, int32_t height) = 0;
  virtual bool SetSizeAndPosition(int32_t width, int32_t height, int32_t x, int32_t y);
  virtual bool MoveBy(int32_t dx, int32_t dy);
  virtual bool HitTest(int32_t x, int32_t y, bool pixelTest) const = 0;
  virtual bool Intersects(const RegistryMember& other) const;
  virtual bool GetBounds(Rect& bounds) const = 0;
  // Of those that are drawn with an opacity; -1 for others, which keep none.
  virtual int32_t GetOpacity() const { return -1; }
  virtual void SetOpacity(uint8_t) {}
  // Draws onto the display's surface, inside `area`; 0 also when hidden. Drawing the same twice must look the same.
  virtual int Draw(PixelSurface& target, const Rect& area) = 0;
  // Adds the places that look different from when this was last asked: where the member stands and stood, or where what
  // it shows has changed. `frame` counts the frames of the display.
  void TakeChanges(uint32_t frame, std::vector<Rect>& places);

  PriorityRegistry* registry() const { return registry_; }

  uint32_t owner = 0;  // a word for whoever made it

 protected:
  void touch() { touched_ = true; }  // it looks different from now on
  // Where it is drawn; by default its bounds.
  virtual Rect place() const;
  // The parts of its place where something new is to be seen while it stands still; by default always everything.
  virtual void addNews(uint32_t frame, std::vector<Rect>& places);

 private:
  friend class PriorityRegistry;
  PriorityRegistry* registry_ = nullptr;
  bool visible_ = true, touched_ = true;
  Rect shown_;  // where it stood when its changes were last taken
};

class PriorityRegistry {
 public:
  static constexpr uint32_t kAnyPriority = 0xFFFFFFFF;
  static constexpr int32_t kAnyTag = -1;

  PriorityRegistry() = default;
  ~PriorityRegistry() { Clear(); }
  PriorityRegistry(const PriorityRegistry&) = delete;

  // Higher priorities are drawn first; a new member comes behind or before those of equal priority.
  // 0; 1 null; 2 in a registry already.
  int AddAfterEqual(RegistryMember* member, uint32_t priority, uint8_t tag);
  int AddBeforeEqual(RegistryMember* member, uint32_t priority, uint8_t tag);
  void Remove(RegistryMember* member);
  void RemovePriority(uint32_t priority);
  void RemoveTag(uint8_t tag);
  // False when it is not listed, or `onlyIfChanged` and the priority is the same.
  bool SetPriorityAfterEqual(RegistryMember* member, uint32_t priority, bool onlyIfChanged);
  bool SetPriorityBeforeEqual(RegistryMember* member, uint32_t priority, bool onlyIfChanged);
  void Clear();
  // Shows or hides the members of that priority and tag.
  void CallAll(bool visible, uint32_t priority, int32_t tag);
  int DrawAll(PixelSurface& target, const Rect& area);          // the first result that is not 0; the others are drawn
  void TakeChanges(uint32_t frame, std::vector<Rect>& places);  // of all members, and of those that have left

  size_t size() const { return entries_.size(); }

 private:
  struct Entry {
    RegistryMember* member;
    uint32_t priority;
    uint8_t tag;
  };
  int add(RegistryMember* member, uint32_t priority, uint8_t tag, bool afterEqual);
  bool setPriority(RegistryMember* member, uint32_t priority, bool onlyIfChanged, bool afterEqual);
  void insert(const Entry& entry, bool afterEqual);
  template <class Test>
  void removeIf(Test test);
  std::vector<Entry>::iterator find(const RegistryMember* member);
  // Members may leave, and even destroy each other, while they are called.
  template <class Work>
  void forEach(Work work);

  std::vector<Entry> entries_;
  std::vector<Rect> left_;  // where members stood that have gone
  bool failed_ = false;     // the last DrawAll; the log says it once
};

}  // namespace vn
