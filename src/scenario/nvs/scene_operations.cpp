#include "scenario/nvs/scene_operations.h"

#include <array>

namespace vn {

SceneFamily textOperations();
SceneFamily pictureOperations();
SceneFamily soundOperations();

namespace {

using Table = std::array<SceneOperationEntry, kSceneOperationCount>;

// Old scenes may hold numbers that have no operation: they do nothing.
int OpNone(NvsScene&, const SceneArgs&) { return 0; }

Table makeTable() {
  Table table;
  table.fill({OpNone, SceneRole::kDeed});
  for (const SceneFamily& family : {textOperations(), pictureOperations(), soundOperations()})
    for (const SceneOperation& each : family)
      each.name.forEachNumber([&](int number) { table[number] = {each.handler, each.role}; });
  return table;
}

}  // namespace

const SceneOperationEntry* findSceneOperation(uint32_t number) {
  static const Table kTable = makeTable();
  return number < kTable.size() ? &kTable[number] : nullptr;
}

}  // namespace vn
