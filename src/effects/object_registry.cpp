/*
 * Looks up by name the functions through which a plug-in library offers its objects; the assist
 * function is optional, and without any other the answer is 3.
 */
#include "effects/object_registry.h"

namespace vn {

int bindObjects(Library& library, ObjectExports& out) {
  out.count = library.function<uint32_t()>("GetObjectNum");
  out.object = library.function<void*(uint32_t)>("GetObject");
  out.name = library.function<const char*(uint32_t)>("GetObjectName");
  out.type = library.function<uint32_t(uint32_t)>("GetObjectType");
  out.assist = assistFuncOf(library.function<int32_t(const uint32_t*)>("CallbackAssistFunc2"));
  return out.count && out.object && out.name && out.type ? 0 : 3;
}

}  // namespace vn
