/*
 * Exposes placed raster images and the definitions they refer to as two separate script classes.
 * An image has its orientation and the id of its definition, and the definition has the name of
 * the source file, so a script follows the id to get from one to the other.
 */
#include "bindings/object_wrapper.h"
#include "database/objects/image_definition.h"
#include "entities/pictures/raster_image.h"

// "RasterImage" and "RasterImageDef".
namespace js {
namespace {

std::tuple<KyGePoint3d, KyGeVector3d, KyGeVector3d> orientation(const KyDbRasterImage& self) {
  KyGePoint3d origin;
  KyGeVector3d u, v;
  self.getOrientation(origin, u, v);
  // Origin first, then the two vectors, in the order in which getOrientation fills them.
  return {origin, u, v};
}

constexpr MethodRow imageMethods[] = {
    {"getOrientation", orUndefined<orientation>},
    {"setOrientation", orUndefined<&KyDbRasterImage::setOrientation>},
};
constexpr AccessorRow imageAccessors[] = {
    property<&KyDbRasterImage::imageDefId,
             [](KyDbRasterImage& self, KyDbObjectId definition) {
               // An id that mayReferTo turns down is ignored without an error, and the image keeps
               // its definition.
               if (mayReferTo(self, definition)) self.setImageDefId(definition);
             }>("imageDefId"),
};

const Definition image{
    "RasterImage",
    {.methods = imageMethods, .accessors = imageAccessors, .engineClass = KyDbRasterImage::desc}};

constexpr AccessorRow definitionAccessors[] = {
    property<[](const KyDbRasterImageDef& self) { return QvStringA(self.sourceFileName()); },
             [](KyDbRasterImageDef& self, QvStringA name) { self.setSourceFileName(name.c_str()); }>(
        "sourceFileName"),
};

const Definition definition{"RasterImageDef",
                            {.accessors = definitionAccessors, .engineClass = KyDbRasterImageDef::desc}};

}  // namespace
}  // namespace js
