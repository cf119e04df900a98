#pragma once

#include <memory>
#include <vector>

#include "database/objects/owned_entities.h"
#include "database/objects/with_fields.h"

// Where one element of the style is drawn and filled, from a vertex on. The engine only keeps the numbers.
struct KyMLSegment {
  KyArray<double> segmentParameters, fillParameters;
};
using KyMLSegments = std::vector<KyMLSegment>;

struct KyDbMlineImp : KyDbEntityImp {
  struct Vertex {
    KyGePoint3d position;
    KyMLSegments segments;
  };

  std::vector<Vertex> vertices;
  QvOwnedEntities proxy{*this};  // one at most
  KyDbObjectId style;
  float scale = 1;
  int8_t justification = 2;
  bool closedMline = false, supressStartCaps = false, supressEndCaps = false;

  // Null for an index that names no vertex.
  Vertex* vertex(int32_t index);
  // `segments` points at the vertex's own.
  Kyad::ErrorStatus getParametersAt(int32_t index, const KyMLSegments*& segments);
  // Adds the segments after those that the vertex has.
  Kyad::ErrorStatus setParametersAtEx(int32_t index, KyMLSegments segments);
  // The proxy that the multiline has, or else a new, empty one. Null for a multiline in no drawing.
  KyDbObjectId CreateProxyEntity();
};

// Parallel lines along a run of vertices. The engine doesn't lay them out: whoever makes a multiline puts
// what it looks like into a proxy, which the multiline owns.
class KyDbMline : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbMline)
  KyDbMline() : QvWithFields(std::make_unique<KyDbMlineImp>()) {}

  // eInvalidInput beyond the 65,535 that files hold.
  Kyad::ErrorStatus appendSeg(const KyGePoint3d& position);
  int32_t numVertices() const { return static_cast<int32_t>(data().vertices.size()); }
  // The origin, and eInvalidInput, for an index that names none.
  KyGePoint3d vertexAt(int32_t index) const;
  Kyad::ErrorStatus getParametersAt(int32_t index, KyMLSegments& segments) const;
  Kyad::ErrorStatus setParametersAt(int32_t index, const KyMLSegments& segments);

  KY_PLAIN_FIELD(KyDbObjectId, style, setStyle)
  KY_PLAIN_FIELD(int8_t, justification, setJustification)
  KY_PLAIN_FIELD(bool, closedMline, setClosedMline)
  KY_PLAIN_FIELD(bool, supressStartCaps, setSupressStartCaps)
  KY_PLAIN_FIELD(bool, supressEndCaps, setSupressEndCaps)
  // Kept in single precision.
  double scale() const { return data().scale; }
  Kyad::ErrorStatus setScale(double scale) { return store(data().scale, static_cast<float>(scale)); }

  // Drawn and measured as its proxy is. Without one `worldDraw` gives false, and `getGeomExtents`
  // eUnsupported.
  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;

  // Takes the proxy along.
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;

  std::vector<KyDbObjectId> GetInnerListId() const override { return data().proxy.ids(); }
  // Takes the first proxy among them; without one nothing changes.
  void SetInnerListId(std::vector<KyDbObjectId> ids) override;
  void joinedDrawing() override { data().proxy.claim(); }

  KyDbMlineImp* getKyDbMlineImp() const { return &data(); }

 protected:
  void fields(QvFields& f) override;
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override { return data().proxy.wholeBox(toPlane); }

 private:
  KyDbMlineImp& data() const { return *static_cast<KyDbMlineImp*>(imp()); }
};
