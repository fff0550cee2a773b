// The nodes of a stage in their order, which also remembers where each was last drawn. A stage owns one; others, that a
// canvas or a window makes, are laid over it. Nodes belong to others.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "objects/compositor/draw_node.h"

namespace vn {

class DrawStage;

struct DrawListEntry {
  DrawNode* node;
  uint32_t priority;  // the larger, the further back
  int32_t userValue;  // the owner's word
  std::optional<Rect> lastRect;
};

class DrawList : public Watched {
 public:
  DrawList() = default;
  ~DrawList() override { Clear(); }
  DrawList(const DrawList&) = delete;
  DrawList& operator=(const DrawList&) = delete;

  DrawStage* stage() const { return stage_; }                             // null: on none
  const std::vector<DrawListEntry>& entries() const { return entries_; }  // the frontmost first
  const DrawListEntry* find(const DrawNode* node) const;                  // null: not in this list

  // In front of nodes of equal priority, or behind them. 0; 1 null; 2 in a list already.
  int Insert(DrawNode* node, uint32_t priority, int32_t userValue);
  int InsertAfterEqual(DrawNode* node, uint32_t priority, int32_t userValue);
  // False when the node is not in this list. With `keepIfSame` an unchanged priority changes nothing at all.
  bool SetPriority(DrawNode* node, uint32_t priority, bool keepIfSame);
  bool SetPriorityAfterEqual(DrawNode* node, uint32_t priority, bool keepIfSame);

  // What goes is wiped from the stage.
  bool Remove(DrawNode* node);  // false when it is not in this list
  // With `invert`, those that differ. -1 matches all.
  void RemovePriority(uint32_t priority, bool invert);
  void RemoveWhere(int32_t userValue, int32_t nodeId, bool invert);
  void SetVisibleWhere(bool visible, int32_t priority, int32_t userValue, int32_t nodeId, bool invert);
  void Clear();  // wipes nothing

  bool Invalidate(const Rect& rect);  // of the stage; false when nothing of it is there

 private:
  friend class DrawStage;
  int insert(DrawNode* node, uint32_t priority, int32_t userValue, bool behind);
  bool setPriority(DrawNode* node, uint32_t priority, bool keepIfSame, bool behind);
  void place(const DrawListEntry& entry, bool behind);
  template <class Test>
  void removeIf(Test test);

  std::vector<DrawListEntry> entries_;
  DrawStage* stage_ = nullptr;
};

}  // namespace vn
