// Two sets of flags for every script or scene file that a list of the game names, kept on disk from run to run. Message
// texts use them to know what was read.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bit_array.h"
#include "base/bytes.h"
#include "objects/text/message_flags.h"

namespace vn {

class BlockFlags : public MessageFlags {
 public:
  // Whose files they are: lists and stored flags differ a little.
  enum class Owner { kScripts, kScenes };
  explicit BlockFlags(Owner owner = Owner::kScripts) : owner_(owner) {}

  struct Block {
    std::string name;
    BitArray flagsA, flagsB;
  };
  const std::vector<Block>& blocks() const { return blocks_; }

  // The block list. False when it is damaged; nothing has changed then.
  bool read(ByteReader file);
  bool loaded() const { return loaded_; }
  int find(std::string_view upperCaseName) const;   // -1 when there is none
  void setCurrent(int block) { current_ = block; }  // the block of the file in use, -1 none
  int current() const { return current_; }

  // Of the current block, or of the last one of the list.
  bool TestBlockFlagA(uint32_t flag, bool useLastBlock = false) const override;
  bool TestBlockFlagB(uint32_t flag, bool useLastBlock = false) const override;
  // 0 set, or no block; 1 the set has no flags; 2 beyond its end.
  int SetBlockFlagA(uint32_t flag, bool useLastBlock = false) override;
  int SetBlockFlagB(uint32_t flag, bool useLastBlock = false) override;
  BitArray* choiceFlags(int block);  // set B; null: no such block

  // The contents of the file that keeps the flags. Sets whose size has changed since are left alone; false when the
  // file is damaged, and nothing has changed then.
  Bytes write() const;
  bool restore(ByteReader file);

 private:
  int chosen(bool last) const { return last ? static_cast<int>(blocks_.size()) - 1 : current_; }

  const Owner owner_;
  std::vector<Block> blocks_;
  bool loaded_ = false;
  int current_ = -1;
};

}  // namespace vn
