/*
 * Offers JavaScript a class Point whose coordinates live in a C++ object bound to the JavaScript
 * one. The constructor makes and binds that object, and distanceTo and the accessors fetch it
 * again by Unwrap, so they need an instance that went through the constructor. Arguments are cast
 * to numbers as they come, so the caller has to pass numbers.
 */
#include <node.h>
#include <node_object_wrap.h>

#include <cmath>

#include "bindings/v8_versions.h"

// What the bindings are measured against: a point with the same members, written by hand on the class that
// Node.js offers for it, without a single check.
namespace {

class PlainPoint : public node::ObjectWrap {
 public:
  double x = 0, y = 0, z = 0;

  static void construct(const v8::FunctionCallbackInfo<v8::Value>& info) {
    auto* point = new PlainPoint;
    point->x = info[0].As<v8::Number>()->Value();
    point->y = info[1].As<v8::Number>()->Value();
    point->z = info[2].As<v8::Number>()->Value();
    // Stores the pointer in the JavaScript object and makes its handle weak: the garbage collector
    // then deletes the point together with that object, so no code here may delete it.
    point->Wrap(info.This());
  }
  static void distanceTo(const v8::FunctionCallbackInfo<v8::Value>& info) {
    const auto* point = Unwrap<PlainPoint>(info.This());
    const double dx = point->x - info[0].As<v8::Number>()->Value();
    const double dy = point->y - info[1].As<v8::Number>()->Value();
    const double dz = point->z - info[2].As<v8::Number>()->Value();
    info.GetReturnValue().Set(std::sqrt(dx * dx + dy * dy + dz * dz));
  }
  // The member is a template argument, so one body yields a getter for x, y and z, and no data has
  // to travel with the accessor.
  template <double PlainPoint::*Coordinate>
  static void get(v8::Local<v8::Name>, const v8::PropertyCallbackInfo<v8::Value>& info) {
    info.GetReturnValue().Set(Unwrap<PlainPoint>(js::askedObject(info))->*Coordinate);
  }
  template <double PlainPoint::*Coordinate>
  static void set(v8::Local<v8::Name>, v8::Local<v8::Value> value,
                  const v8::PropertyCallbackInfo<void>& info) {
    Unwrap<PlainPoint>(js::askedObject(info))->*Coordinate = value.As<v8::Number>()->Value();
  }
};

template <double PlainPoint::*Coordinate>
void addCoordinate(v8::Isolate* isolate, v8::Local<v8::FunctionTemplate> type, const char* name) {
  js::setAccessor(type->InstanceTemplate(), v8::String::NewFromUtf8(isolate, name).ToLocalChecked(),
                  PlainPoint::get<Coordinate>, PlainPoint::set<Coordinate>);
}

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  v8::Isolate* isolate = v8::Isolate::GetCurrent();
  const auto context = isolate->GetCurrentContext();
  const auto name = v8::String::NewFromUtf8(isolate, "Point").ToLocalChecked();
  const auto type = v8::FunctionTemplate::New(isolate, PlainPoint::construct);
  type->SetClassName(name);
  // Wrap and Unwrap keep the C++ pointer in internal field 0, so instances must be given that slot
  // before one is constructed.
  type->InstanceTemplate()->SetInternalFieldCount(1);
  addCoordinate<&PlainPoint::x>(isolate, type, "x");
  addCoordinate<&PlainPoint::y>(isolate, type, "y");
  addCoordinate<&PlainPoint::z>(isolate, type, "z");
  NODE_SET_PROTOTYPE_METHOD(type, "distanceTo", PlainPoint::distanceTo);
  exports->Set(context, name, type->GetFunction(context).ToLocalChecked()).Check();
}

}  // namespace

NODE_MODULE(plain_point, registerModule)
