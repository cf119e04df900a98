#pragma once

#include <functional>
#include <map>
#include <memory>

#include "database/drawing/reactors.h"

class QvDocBase;

// Has something to do at a certain moment: it holds what was drawn, or objects of a drawing. Heard of as long
// as it lives.
class RendererObject {
 public:
  enum Slot { kEngineStarted = 0, kEngineStopping = 1, kViewResized = 8, kRendererCleared = 9 };
  using Call = std::function<void(const QvDocBase*)>;

  // For one document alone, or for all of them and the engine.
  RendererObject(Slot slot, Call call, const QvDocBase* document = nullptr);
  ~RendererObject();
  RendererObject(const RendererObject&) = delete;
  RendererObject& operator=(const RendererObject&) = delete;

 private:
  friend class RendererObjectRegistry;
  void hear(Slot slot, const QvDocBase* document);

  const Slot slot_;
  const Call call_;
  const QvDocBase* const document_;
};

class RendererObjectRegistry {
 public:
  // Null for what concerns the whole engine.
  void FireSlot(RendererObject::Slot slot, const QvDocBase* document = nullptr) const;

 private:
  friend class RendererObject;
  CReactorControl<RendererObject> objects_;
};

RendererObjectRegistry& rendererObjectRegistry();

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
