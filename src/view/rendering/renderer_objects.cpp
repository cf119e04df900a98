/*
 * Keeps one list of callbacks for the whole process and calls those whose slot and document match.
 * An object joins in its constructor and leaves in `release`, which the destructor runs again even
 * after an earlier release.
 */
#include "view/rendering/renderer_objects.h"

RendererObject::RendererObject(Slot slot, Call call, const QvDocBase* document)
    : slot_(slot), call_(std::move(call)), document_(document) {
  rendererObjectRegistry().objects_.RegisterReactor(this);
}

RendererObject::~RendererObject() { release(); }

void RendererObject::release() {
  rendererObjectRegistry().objects_.RemoveReactor(this);
  call_ = nullptr;
}

void RendererObject::hear(Slot slot, const QvDocBase* document) {
  // An object bound to a document also ignores what concerns the whole engine, where `document` is
  // null.
  if (slot != slot_ || (document_ && document_ != document)) return;
  // The call may end this object.
  const Call call = call_;
  call(document);
}

void RendererObjectRegistry::FireSlot(RendererObject::Slot slot, const QvDocBase* document, bool) const {
  objects_.tell(&RendererObject::hear, slot, document);
}

// Never destroyed: objects leave it until the process ends.
RendererObjectRegistry& rendererObjectRegistry() {
  static auto& registry = *new RendererObjectRegistry;
  return registry;
}

void releaseRendererObject(RendererObject* object) {
  if (object) object->release();
}

void releaseRendererObjectRegistry() { rendererObjectRegistry().objects_.tell(&RendererObject::release); }
