#include "scenario/nvs/scene_operations.h"

#include <array>

namespace vn {

SceneFamily textOperations();
SceneFamily pictureOperations();
SceneFamily soundOperations();

namespace {

using Table = std::array<SceneHandler, kSceneOperationCount>;

// Old scenes may hold numbers that have no operation: they do nothing.
int OpNone(NvsScene&, const SceneArgs&) { return 0; }

Table makeTable() {
  Table table;
  table.fill(OpNone);
  for (const SceneFamily& family : {textOperations(), pictureOperations(), soundOperations()})
    for (const SceneOperation& each : family)
      each.name.forEachNumber([&](int number) { table[number] = each.handler; });
  return table;
}

}  // namespace

SceneHandler sceneHandler(uint32_t operation) {
  static const Table kTable = makeTable();
  return operation < kTable.size() ? kTable[operation] : nullptr;
}

}  // namespace vn
