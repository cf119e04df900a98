/*
 * Gives scripts block references to read and change, by tables of methods, accessors and
 * constructor forms that meet in one Definition tied to the engine class. The block is reached by
 * id or by name, the attributes by index. Checks sit in the small functions and lambdas, which
 * turn bad input into a null id, a false or a setting left as it was. An attribute changes its
 * owner on the way in, from the script's object to the reference.
 */
#include "bindings/entity_rows.h"
#include "bindings/enumerations.h"
#include "database/drawing/drawing_copy.h"
#include "database/tables/object_names.h"
#include "entities/blocks/block_reference.h"
#include "entities/texts/attribute.h"

// "BlockReference": a block at a place, with its attributes.
namespace js {
namespace {

using Reference = KyDbBlockReference;

// The reference takes the attribute out of the script's object, which is empty afterwards. An object that
// stands for an attribute in a drawing has none to give: then the reference gets a blank one.
bool appendAttribute(Reference& self, QvJSObject* source) {
  // The kind is tested before the cast, so any other object ends as null and the method answers
  // false.
  auto* attribute = source->IsKindOf("Attribute") ? KyDbAttribute::cast(source->getObject()) : nullptr;
  // Appending comes before the release: when it fails, the script's object still owns its
  // attribute.
  if (!attribute || self.appendAttribute(attribute) != Kyad::eOk) return false;
  // Takes over what the script's object held and keeps it until the function returns, so that the
  // attribute is still at hand while its references are brought along.
  const KyDbObjectPointerBase<KyDbObject> appended(source->releaseObject().release());
  qvBringAlong(*attribute);
  return true;
}

// Counts over the same list as attributeCount: with three attributes 0 to 2 are valid, while -1
// and 3 give a null id.
AsObject attributeItem(const Reference& self, int32_t index) {
  const std::vector<KyDbObjectId>& ids = self.attributes().liveIds();
  return {index >= 0 && index < std::ssize(ids) ? ids[index] : KyDbObjectId()};
}

// The name is looked up in the reference's own drawing. An unknown one answers eInvalidInput and
// leaves the block as it was.
Kyad::ErrorStatus setBlockName(Reference& self, QvStringA name) {
  const KyDbObjectId block = findBlockTableRecordId(name, self.database());
  return block.isNull() ? Kyad::eInvalidInput : self.setBlockTableRecord(block);
}

constexpr MethodRow methods[] = {
    {"appendAttribute", method<appendAttribute>},
    {"createAttribute", method<[](Reference& self) { return self.createAttribute() == Kyad::eOk; }>},
    {"attributeItem", method<attributeItem>},
    {"position", method<&Reference::position>},
    {"setPosition", method<&Reference::setPosition, Kyad::eInvalidInput>},
    {"getBlockName", method<[](const Reference& self) {
       return KrxDbgUtils::getSymbolTableRecordName(self.blockTableRecord(), true);
     }>},
    {"setBlockName", method<setBlockName, Kyad::eInvalidInput>},
};

constexpr AccessorRow accessors[] = {
    readOnly<[](const Reference& self) { return static_cast<int32_t>(self.attributes().liveIds().size()); }>(
        "attributeCount"),
    property<&Reference::blockTableRecord,
             [](Reference& self, KyDbObjectId block) {
               // A block that this reference may not refer to is passed over without a word,
               // unlike an unknown name in setBlockName.
               if (mayReferTo(self, block)) self.setBlockTableRecord(block);
             }>("blockTableRecordId"),
    property<[](const Reference& self) { return self.blockTransform(false); },
             [](Reference& self, const QvJSMatrix* matrix) { self.setBlockTransform(matrix->value); }, Zero{},
             Open::read, Open::writeErased>("blockTransform"),
    property<[](const Reference& self) {
      // Scripts see the factors as a point, with sx, sy and sz as x, y and z; the setter turns
      // them back in the same order.
      const KyGeScale3d factors = self.scaleFactors();
      return KyGePoint3d(factors.sx, factors.sy, factors.sz);
    },
             [](Reference& self, KyGePoint3d factors) {
               self.setScaleFactors({factors.x, factors.y, factors.z});
             }>("scaleFactors"),
    property<&Reference::rotation, setOrNone<&Reference::setRotation>>("rotation"),
};

constexpr Form forms[] = {
    form<[](KyGePoint3d position, KyDbObjectId block) {
      return std::make_unique<Reference>(position, block);
    }>(),
};

const Definition reference{
    "BlockReference",
    {.methods = methods, .accessors = accessors, .forms = forms, .engineClass = Reference::desc}};

}  // namespace
}  // namespace js
