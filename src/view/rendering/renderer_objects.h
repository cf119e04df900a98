#pragma once

#include <functional>
#include <map>
#include <memory>

#include "database/drawing/reactors.h"

class QvDocBase;

// Calls a function at a certain moment, such as when a view is resized. It is for objects that hold what was
// drawn, or parts of a drawing, and must let go in time. It hears of its moment until it ends or is released.
class RendererObject {
 public:
  // The moments. Numbers from 2 to 7 are a renderer's own.
  enum Slot : int32_t { kEngineStarted = 0, kEngineStopping = 1, kViewResized = 8, kRendererCleared = 9 };
  using Call = std::function<void(const QvDocBase*)>;

  // Listens for one document alone, or with null for all of them and the engine.
  RendererObject(Slot slot, Call call, const QvDocBase* document = nullptr);
  ~RendererObject();
  RendererObject(const RendererObject&) = delete;
  RendererObject& operator=(const RendererObject&) = delete;

 private:
  friend class RendererObjectRegistry;
  friend void releaseRendererObject(RendererObject* object);
  friend void releaseRendererObjectRegistry();
  void hear(Slot slot, const QvDocBase* document);
  void release();

  const Slot slot_;
  Call call_;
  const QvDocBase* const document_;
};

class RendererObjectRegistry {
 public:
  // Tells all who listen for this moment; null for what concerns the whole engine. The flag does nothing.
  void FireSlot(RendererObject::Slot slot, const QvDocBase* document = nullptr, bool = false) const;
  // Tells those who draw for the document that what they hold is gone.
  void ReleaseSlot(RendererObject::Slot slot, const QvDocBase* document, bool = true) const {
    FireSlot(slot, document);
  }

 private:
  friend class RendererObject;
  friend void releaseRendererObjectRegistry();
  CReactorControl<RendererObject> objects_;
};

RendererObjectRegistry& rendererObjectRegistry();
// Has an object hear nothing any more, and let go of what its function holds.
void releaseRendererObject(RendererObject* object);
// Releases all objects in that way, when the engine stops.
void releaseRendererObjectRegistry();

// What a renderer keeps in a view for the drawing that is open there, by numbers of its own.
class QvViewRenderers {
 public:
  struct Renderer {
    virtual ~Renderer() = default;
    // A space is about to be drawn anew.
    virtual void OnBuildSpace() {}
  };

  void Clear() { objects.clear(); }
  void OnBuildSpace() {
    for (const auto& [id, object] : objects) object->OnBuildSpace();
  }

  std::map<uint64_t, std::unique_ptr<Renderer>> objects;
};
