#pragma once

// How objects are stored, copied and restored.
//
// Every object can write its fields to a filer, and read them back, by `dwgOutFields` and `dwgInFields`. What
// becomes of the values is the filer's business: there are filers for drawing files (files/records/filer.h),
// for memory (memory_filer.h) and for the blobs of collaborators (services/sharing/change_filer.h). So a
// field that is filed once is saved, copied, undone and shared.
//
// Values have no names: they must be read in the order in which they were written. A class lists its fields
// once, in a function `fields(QvFields&)` that serves both directions.
//
// Some values aren't meant for every filer. A snapshot for undo also has the entries of dictionaries, which
// copies lack; drawing files store ids of layers and the like apart from the fields. Objects ask `filerType`
// for that.

#include <cstdint>
#include <forward_list>
#include <vector>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "database/values/color.h"
#include "database/values/result_buffer.h"
#include "geometry/basics/values.h"

// A run of bytes with its length.
using kds_binary = std::vector<uint8_t>;

// Every kind of value that objects file: X(kind, type). Kinds of the same type can be stored in different
// ways. Filers in memory keep all of a Long but only 16 bits of an Int. Files may hold a Real in four bytes,
// but never a Double.
#define KY_FILER_VALUES(X)                \
  X(Int, int32_t)                         \
  X(ObjectId, KyDbObjectId)               \
  X(Vector3d, KyGeVector3d)               \
  X(Vector2d, KyGeVector2d)               \
  X(Point3d, KyGePoint3d)                 \
  X(3dPoint3d, KyGePoint3d)               \
  X(Long, int32_t)                        \
  X(HardOwnershipId, KyDbHardOwnershipId) \
  X(SoftOwnershipId, KyDbSoftOwnershipId) \
  X(HardPointerId, KyDbHardPointerId)     \
  X(SoftPointerId, KyDbSoftPointerId)     \
  X(Color, KyCmColor)                     \
  X(Double, double)                       \
  X(Float, float)                         \
  X(Real, double)                         \
  X(String, QvStringA)                    \
  X(StringVar, QvStringVariable)          \
  X(BigString, QvStringA)                 \
  X(Scale3d, KyGeScale3d)                 \
  X(Point2d, KyGePoint2d)                 \
  X(Int32, int32_t)                       \
  X(Int64, int64_t)                       \
  X(UInt64, uint64_t)                     \
  X(Int16, int16_t)                       \
  X(UInt32, uint32_t)                     \
  X(UInt16, uint16_t)                     \
  X(UInt8, uint8_t)                       \
  X(Int8, int8_t)                         \
  X(Bool, bool)                           \
  X(Boolean, bool)                        \
  X(BChunk, kds_binary)

// Where objects read and write their fields.
class KyDbDwgFiler : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyDbDwgFiler)

  enum class Value : uint8_t {
#define KY_FILER_KIND(Name, Type) k##Name,
    KY_FILER_VALUES(KY_FILER_KIND)
#undef KY_FILER_KIND
  };

  explicit KyDbDwgFiler(KyDb::FilerType type = KyDb::kFileFiler,
                        KyDb::KyDbQvEntityFileVersion version = KyDb::kCurrentEntityFileVersion,
                        int16_t entityVersion = 1)
      : type_(type), fileVersion_(version), entityVersion_(entityVersion) {}

  KyDb::FilerType filerType() const { return type_; }
  KyDb::KyDbQvEntityFileVersion getEntityFileVersion() const { return fileVersion_; }
  int16_t getEntityVersion() const { return entityVersion_; }

  // The object whose fields are being filed; null at other times.
  const KyDbObject* getCurrentObject() const { return currentObject_; }
  void setCurrentObject(const KyDbObject* object) { currentObject_ = object; }

  // readInt(int32_t*), writeInt(int32_t), and so on for every kind. When the value isn't there, the variable
  // stays as it is or gets a default, which depends on the filer.
#define KY_FILER_PAIR(Name, Type)                                                   \
  Kyad::ErrorStatus read##Name(Type* value) { return read(Value::k##Name, value); } \
  Kyad::ErrorStatus write##Name(const Type& value) { return write(Value::k##Name, &value); }
  KY_FILER_VALUES(KY_FILER_PAIR)
#undef KY_FILER_PAIR

  Kyad::ErrorStatus readString(QvStringA& text) { return readString(&text); }
  // The text is valid as long as the filer exists. When no text comes next, `text` stays as it is.
  Kyad::ErrorStatus readString(const char*& text);
  // Gives a copy, which the caller releases with `Qv::kyutDelString`.
  Kyad::ErrorStatus readString(char** text);
  Kyad::ErrorStatus readColor(KyCmColor& color) { return readColor(&color); }

  // All extended data of an object. Values that can't be copied, such as pointers, are left out.
  virtual Kyad::ErrorStatus readXdata(QvExtendedData& data) = 0;
  virtual Kyad::ErrorStatus writeXdata(const QvExtendedData& data) = 0;

  // Whether a value of that kind comes next. Filers that can't look ahead always answer true.
  virtual bool nextIs(Value) { return true; }

  // Single-precision values that files hold as reals.
  Kyad::ErrorStatus readReal_p(float* value);
  Kyad::ErrorStatus writeReal_p(float value) { return writeReal(value); }
  Kyad::ErrorStatus readVector3d_p(KyGeVector3dFloat* value);
  Kyad::ErrorStatus writeVector3d_p(const KyGeVector3dFloat& value);

 protected:
  // `value` points to the type that belongs to the kind.
  virtual Kyad::ErrorStatus read(Value kind, void* value) = 0;
  virtual Kyad::ErrorStatus write(Value kind, const void* value) = 0;

  KyDb::FilerType type_;
  KyDb::KyDbQvEntityFileVersion fileVersion_;
  int16_t entityVersion_;

 private:
  const KyDbObject* currentObject_ = nullptr;
  std::forward_list<QvStringA> lent_;  // texts given out by address
};

// Files a list of fields in either direction. A class writes `void fields(QvFields& f) { f.Real(x_); ... }`
// once and calls it from `dwgInFields` and `dwgOutFields`. After the first failure nothing more is filed.
// When a value is missing, the variable stays as it is.
class QvFields {
 public:
  enum Direction { kRead, kWrite };
  // `before` is the status with which the fields of the base class were filed. After a failure there nothing
  // is filed here.
  QvFields(KyDbDwgFiler& filer, Direction direction, Kyad::ErrorStatus before = Kyad::eOk)
      : filer_(filer), reading_(direction == kRead), status_(before) {}

  // File all fields that `holder.fields` lists.
  template <class Holder>
  static Kyad::ErrorStatus read(KyDbDwgFiler& filer, Holder& holder) {
    QvFields f(filer, kRead);
    holder.fields(f);
    return f.status();
  }
  template <class Holder>
  static Kyad::ErrorStatus write(KyDbDwgFiler& filer, const Holder& holder) {
    QvFields f(filer, kWrite);
    const_cast<Holder&>(holder).fields(f);  // writing changes no field
    return f.status();
  }

#define KY_FIELD(Name, Type)                                                    \
  void Name(Type& value) {                                                      \
    if (!isNext(KyDbDwgFiler::Value::k##Name)) return;                          \
    status_ = reading_ ? filer_.read##Name(&value) : filer_.write##Name(value); \
  }
  KY_FIELD(Int, int32_t)
  KY_FIELD(ObjectId, KyDbObjectId)
  KY_FIELD(Vector3d, KyGeVector3d)
  KY_FIELD(Vector2d, KyGeVector2d)
  KY_FIELD(Point3d, KyGePoint3d)
  KY_FIELD(Point2d, KyGePoint2d)
  KY_FIELD(Long, int32_t)
  KY_FIELD(Color, KyCmColor)
  KY_FIELD(Double, double)
  KY_FIELD(Float, float)
  KY_FIELD(Real, double)
  KY_FIELD(String, QvStringA)
  KY_FIELD(StringVar, QvStringVariable)
  KY_FIELD(Scale3d, KyGeScale3d)
  KY_FIELD(Int64, int64_t)
  KY_FIELD(UInt64, uint64_t)
  KY_FIELD(Int16, int16_t)
  KY_FIELD(UInt32, uint32_t)
  KY_FIELD(UInt16, uint16_t)
  KY_FIELD(UInt8, uint8_t)
  KY_FIELD(Int8, int8_t)
  KY_FIELD(Bool, bool)
  KY_FIELD(Boolean, bool)
  KY_FIELD(BChunk, kds_binary)
#undef KY_FIELD

  // A colour with its alpha, which `Color` leaves out.
  void ColorWithAlpha(KyCmColor& color) {
    uint32_t value = color.color();
    uint8_t alpha = color.getN();
    int16_t unused = 0;
    UInt32(value);
    UInt8(alpha);
    Int16(unused);
    if (!reading_ || status_ != Kyad::eOk) return;
    color.setColor(value);
    color.setN(alpha);
  }

  // File a plain id as one of the four kinds of references.
#define KY_REFERENCE_FIELD(Name)                                                        \
  void Name(KyDbObjectId& id) {                                                         \
    if (!isNext(KyDbDwgFiler::Value::k##Name)) return;                                  \
    KyDb##Name reference(id);                                                           \
    status_ = reading_ ? filer_.read##Name(&reference) : filer_.write##Name(reference); \
    if (reading_) id = reference;                                                       \
  }
  KY_REFERENCE_FIELD(HardOwnershipId)
  KY_REFERENCE_FIELD(SoftOwnershipId)
  KY_REFERENCE_FIELD(HardPointerId)
  KY_REFERENCE_FIELD(SoftPointerId)
#undef KY_REFERENCE_FIELD

  // Files an enumeration, or a number of another type, as the given kind of number:
  // `f.As<&QvFields::Int16>(mode_)`.
  template <auto Field, class E>
  void As(E& value) {
    fileAs(Field, value);
  }
  // Files an enumeration, a number or a switch as the given kind. When the value is missing, the variable
  // becomes 0.
  template <auto Field, class E>
  void OrZero(E& value) {
    if (reading_ && status_ == Kyad::eOk) value = {};
    fileAs(Field, value);
  }

  bool reading() const { return reading_; }
  KyDbDwgFiler& filer() { return filer_; }
  Kyad::ErrorStatus status() const { return status_; }
  // Reports how something went that was filed without this class.
  void fail(Kyad::ErrorStatus status) {
    if (status_ == Kyad::eOk) status_ = status;
  }

 private:
  bool isNext(KyDbDwgFiler::Value kind) const {
    return status_ == Kyad::eOk && (!reading_ || filer_.nextIs(kind));
  }
  template <class T, class E>
  void fileAs(void (QvFields::*field)(T&), E& value) {
    T number = static_cast<T>(value);
    (this->*field)(number);
    if (reading_ && status_ == Kyad::eOk) value = static_cast<E>(number);
  }

  KyDbDwgFiler& filer_;
  bool reading_;
  Kyad::ErrorStatus status_;
};
