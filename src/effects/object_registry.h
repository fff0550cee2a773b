// Screen transitions and layer effects are made by name. The engine registers its own at start-up; plug-in libraries
// may offer more. Names are compared exactly, and the first that was registered wins. What a registry makes belongs to
// the caller.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "resources/plugin_registry.h"

namespace vn {

// What some makers need besides.
struct ObjectHooks {
  std::function<void()> prepare;  // once, before the first object is made
  std::function<void()> finish;   // when the name is no longer known
  AssistFunc assist;              // answers questions, or does the whole work at once, without an object
};

template <class Object>
struct ObjectRecord {
  uint32_t typeId;
  std::string name;
  std::function<std::unique_ptr<Object>()> creator;
  ObjectHooks hooks;

  ~ObjectRecord() {
    if (hooks.finish) hooks.finish();
  }
};

// What such a library exports:
//   uint32_t GetObjectNum()
//   const char* GetObjectName(uint32_t index)
//   uint32_t GetObjectType(uint32_t index)    its low byte is the kind, by which objects can be unloaded
//   void* GetObject(uint32_t index)           a new object, cast to its interface
//   int32_t CallbackAssistFunc2(const uint32_t* words)    optional; for all its objects
struct ObjectExports {
  uint32_t (*count)() = nullptr;
  const char* (*name)(uint32_t index) = nullptr;
  uint32_t (*type)(uint32_t index) = nullptr;
  void* (*object)(uint32_t index) = nullptr;
  AssistFunc assist;
};
int bindObjects(Library& library, ObjectExports& out);  // 0; 3 an export is missing

template <class Object>
class ObjectRegistry : public PluginRegistry<ObjectRecord<Object>> {
 public:
  using Creator = std::function<std::unique_ptr<Object>()>;

  // 0; 1: no creator or no name.
  int Register(Creator creator, std::string name, uint8_t kind, ObjectHooks hooks = {}) {
    if (!creator || name.empty()) return 1;
    this->records_.push_back(std::unique_ptr<ObjectRecord<Object>>(
        new ObjectRecord<Object>{kind, std::move(name), std::move(creator), std::move(hooks)}));
    return 0;
  }

  // Not initialised yet; null when nobody knows the name.
  std::unique_ptr<Object> CreateObjectByName(std::string_view name) const {
    ObjectRecord<Object>* record = find(name);
    if (!record) return nullptr;
    if (record->hooks.prepare) std::exchange(record->hooks.prepare, {})();
    return record->creator();
  }

 protected:
  using PluginRegistry<ObjectRecord<Object>>::PluginRegistry;
  ObjectRecord<Object>* find(std::string_view name) const {
    return PluginRegistry<ObjectRecord<Object>>::find([&](const auto& record) { return record.name == name; });
  }

 private:
  int bind(Library& library) override {
    ObjectExports exports;
    if (const int code = bindObjects(library, exports)) return code;
    for (uint32_t i = 0; i < exports.count(); ++i) {
      const auto create = [object = exports.object, i] {
        return std::unique_ptr<Object>(static_cast<Object*>(object(i)));
      };
      Register(create, exports.name(i), static_cast<uint8_t>(exports.type(i)), {.assist = exports.assist});
    }
    return 0;
  }
};

}  // namespace vn
