#include "scenario/nvs/scene_operations.h"

#include <array>
#include <stdexcept>
#include <string>

namespace vn {

SceneFamily textOperations();
SceneFamily pictureOperations();
SceneFamily soundOperations();

namespace {

using Table = std::array<SceneOperationEntry, kSceneOperationCount>;

// Old scenes may hold numbers that have no name: they do nothing. Those of the interpreter never come here.
int OpNone(NvsScene&, const SceneArgs&) { return 0; }

Table makeTable() {
  Table table{};
  for (uint32_t number = 0; number < table.size(); ++number)
    if (number < kInterpretersOwn || kSceneOperationNames[number].empty()) table[number] = {OpNone, SceneRole::kDeed};
  for (const SceneFamily& family : {textOperations(), pictureOperations(), soundOperations()})
    for (const SceneOperation& each : family)
      each.name.forEachNumber([&](int number) { table[number] = {each.handler, each.role}; });
  for (uint32_t number = 0; number < table.size(); ++number)
    if (!table[number].handler) throw std::logic_error("nobody does it: " + std::string(kSceneOperationNames[number]));
  return table;
}

const Table kTable = makeTable();

}  // namespace

const SceneOperationEntry* findSceneOperation(uint32_t number) {
  return number < kTable.size() ? &kTable[number] : nullptr;
}

}  // namespace vn
