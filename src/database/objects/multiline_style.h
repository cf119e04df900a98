/*
 * Holds the data of a multiline style and the checked access to it. Callers use `KyDbMlineStyle`,
 * whose setters ask for write access and then change the `KyDbMlineStyleImp` behind `data`. The
 * base class files the style by calling `fields`.
 */
#pragma once

#include <memory>
#include <vector>

#include "database/objects/with_fields.h"
#include "database/values/color.h"

struct KyDbMlineStyleImp : KyDbObjectImp {
  struct Element {
    double offset = 0;
    KyCmColor color;
    KyDbObjectId linetypeId;
  };

  // The order here isn't that of filing: `fields` files `filled` after `fillColor`, apart from the
  // other flags.
  QvStringA description, name;
  bool showMiters = false, startSquareCap = false, startRoundCap = false, startInnerArcs = false,
       endSquareCap = false, endRoundCap = false, endInnerArcs = false, filled = false;
  KyCmColor fillColor;
  double startAngle = 0, endAngle = 0;
  std::vector<Element> elements;
};

// The parallel lines of multilines, with their fill and their caps. The engine stores these styles but
// doesn't draw by them.
class KyDbMlineStyle : public QvWithFields<KyDbObject> {
 public:
  KY_RUNTIME_CLASS(KyDbMlineStyle)
  KyDbMlineStyle() : QvWithFields(std::make_unique<KyDbMlineStyleImp>()) {}

  // The pointer leads into the stored text, so it is valid until the name changes or the style
  // goes.
  const char* name() const { return data().name.c_str(); }
  Kyad::ErrorStatus setName(const char* name) { return store(data().name, name); }
  const char* description() const { return data().description.c_str(); }
  Kyad::ErrorStatus setDescription(const char* text) { return store(data().description, text); }

  // The lines, in the order in which they were added. eInvalidInput for an index out of range.
  int32_t numElements() const { return static_cast<int32_t>(data().elements.size()); }
  // `index` is only an output: the line goes to the end. The last argument is ignored.
  Kyad::ErrorStatus addElement(int32_t& index, double offset, const KyCmColor& color, KyDbObjectId linetypeId,
                               bool = true);
  Kyad::ErrorStatus setElement(int32_t index, double offset, const KyCmColor& color, KyDbObjectId linetypeId);
  Kyad::ErrorStatus getElementAt(int32_t index, double& offset, KyCmColor& color,
                                 KyDbObjectId& linetypeId) const;
  Kyad::ErrorStatus removeElementAt(int32_t index);

  KY_PLAIN_FIELD(KyCmColor, fillColor, setFillColor)
  KY_PLAIN_FIELD(bool, filled, setFilled)
  KY_PLAIN_FIELD(bool, showMiters, setShowMiters)
  KY_PLAIN_FIELD(bool, startSquareCap, setStartSquareCap)
  KY_PLAIN_FIELD(bool, startRoundCap, setStartRoundCap)
  KY_PLAIN_FIELD(bool, startInnerArcs, setStartInnerArcs)
  KY_PLAIN_FIELD(bool, endSquareCap, setEndSquareCap)
  KY_PLAIN_FIELD(bool, endRoundCap, setEndRoundCap)
  KY_PLAIN_FIELD(bool, endInnerArcs, setEndInnerArcs)
  KY_PLAIN_FIELD(double, startAngle, setStartAngle)
  KY_PLAIN_FIELD(double, endAngle, setEndAngle)

 protected:
  void fields(QvFields& f) override;

 private:
  // The cast holds because the constructor hands over a `KyDbMlineStyleImp`. The result can be
  // written even from const methods, so whoever changes it must call `assertWriteEnabled` first.
  KyDbMlineStyleImp& data() const { return *static_cast<KyDbMlineStyleImp*>(imp()); }
  // With three lines, 0 to 2 pass, while -1 and 3 don't.
  bool hasElement(int32_t index) const { return index >= 0 && index < numElements(); }
};
