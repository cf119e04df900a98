/*
 * Turns the rows of each class into V8 templates and makes the native sides of script objects.
 * `Definition` constants chain themselves into a table per class during loading; `exportClasses`
 * then builds one template for each named class, with inherited members put in before its own.
 * Afterwards objects come about in two ways, through `jsConstructor` when a script asks and
 * through `newObject` when native code does, and both attach a native side. `newObject` relies on
 * the templates, so the export has to come first.
 */
#include "bindings/class_table.h"

namespace js {

namespace {

// Each class's definitions, chained while the add-on is loaded.
constinit const Definition* definitions[classCount];

// Never taken down: at the end of the process V8 is gone before our statics are.
v8::Eternal<v8::FunctionTemplate> templates[classCount];

// The latest definition entered comes first. Where callers overwrite a result on each visit, as
// with `empty`, `forms` and `engineClass`, the definition entered earliest therefore wins.
template <class Visit>
void visitMembers(JsClass jsClass, Visit visit) {
  for (const Definition* each = definitions[jsClass.index()]; each; each = each->next) visit(each->members);
}

// Climbs from class to base until one has an `empty`; if none does, the object gets a plain
// `QvJSObjectBase`.
std::unique_ptr<QvJSObjectBase> makeEmpty(JsClass jsClass) {
  std::unique_ptr<QvJSObjectBase> native;
  visitMembers(jsClass, [&](const ClassMembers& members) {
    if (members.empty) native = members.empty();
  });
  if (native) return native;
  return jsClass.base() ? makeEmpty(*jsClass.base()) : std::make_unique<QvJSObjectBase>();
}

// `make` selects which function of a form to call, the one for a native side or the one for a bare
// object of drawings. Forms are not looked for in the base class.
template <class Made>
Made fromFittingForm(Made (*Form::*make)(Args&), JsClass jsClass, const Call& call, Script& script) {
  std::span<const Form> forms;
  visitMembers(jsClass, [&](const ClassMembers& members) {
    if (!members.forms.empty()) forms = members.forms;
  });
  for (const Form& form : forms) {
    if (form.count != Form::kAnyCount && form.count != call.Length()) continue;
    // Each form gets fresh `Args`, so it reads from the first argument again, whatever the form
    // before it has used up.
    Args args(call);
    Made made = (form.*make)(args);
    script.threw = args.threw;
    // An exact count ends the search even when the form failed: with two arguments, a failed form
    // for two keeps a later one for any count from being tried. A script exception ends it too, as
    // no more script may run while it is pending.
    if (made || args.threw || form.count != Form::kAnyCount) return made;
  }
  return nullptr;
}

// A plain call makes an object as `new` does with the same arguments.
void newInstance(const Call& call, JsClass jsClass) {
  std::vector<v8::Local<v8::Value>> arguments;
  for (int i = 0; i < call.Length(); ++i) arguments.push_back(call[i]);
  const auto context = call.GetIsolate()->GetCurrentContext();
  v8::Local<v8::Function> constructor;
  v8::Local<v8::Object> object;
  // If the constructor throws, no result is set and the exception goes on to the script.
  if (templates[jsClass.index()].Get(call.GetIsolate())->GetFunction(context).ToLocal(&constructor) &&
      constructor->NewInstance(context, call.Length(), arguments.data()).ToLocal(&object)) {
    call.GetReturnValue().Set(object);
  }
}

void jsConstructor(const Call& call) {
  // The index that `exportClass` stored with the template; it lets one callback serve the
  // different classes.
  const JsClass jsClass(call.Data().As<v8::Int32>()->Value());
  // `newInstance` comes back to this function as a construct call, so the work below is in one
  // place.
  if (!call.IsConstructCall()) return guarded([&] { newInstance(call, jsClass); });
  Script script(call.GetIsolate());
  std::unique_ptr<QvJSObjectBase> native;
  // Guarded apart from the attaching: after a C++ exception `native` is still null, and the object
  // becomes an empty one, just as when the arguments fit no form.
  guarded([&] { native = constructFromArgs(jsClass, call, script); });
  if (script.threw) return;
  guarded([&] {
    if (!native) native = makeEmpty(jsClass);
    QvJSObjectBase::attach(script.isolate, call.This(), jsClass, std::move(native));
  });
}

// "objtype", which all classes have that take over everything.
void classNameGetter(v8::Local<v8::Name>, const v8::PropertyCallbackInfo<v8::Value>& info) {
  Script script(info.GetIsolate());
  const QvJSObjectBase* native = nativeOf(askedObject(info));
  if (native) info.GetReturnValue().Set(toJs(script, std::string(native->className())));
}

void registerMethods(v8::Local<v8::FunctionTemplate> type, JsClass jsClass) {
  // Methods are entered again for each inheriting class, because NODE_SET_PROTOTYPE_METHOD binds
  // them to this template and V8 refuses receivers that were not made from it.
  if (jsClass.base() && jsClass.record().inherits != Inherits::nothing)
    registerMethods(type, *jsClass.base());
  visitMembers(jsClass, [&](const ClassMembers& members) {
    for (const MethodRow& row : members.methods) NODE_SET_PROTOTYPE_METHOD(type, row.name, row.call);
  });
}

void addAccessor(v8::Isolate* isolate, v8::Local<v8::ObjectTemplate> instances, const AccessorRow& row) {
  auto name = v8::String::NewFromUtf8(isolate, row.name, v8::NewStringType::kInternalized);
  setAccessor(instances, name.ToLocalChecked(), row.get, row.set);
}

void registerAccessors(v8::Isolate* isolate, v8::Local<v8::ObjectTemplate> instances, JsClass jsClass) {
  // Accessors need `Inherits::everything`, while methods are taken over with anything but
  // `Inherits::nothing`. "objtype" is entered by the class at the root, so a chain reaches it only
  // if each class on the way inherits everything.
  const bool inherits = jsClass.record().inherits == Inherits::everything;
  if (inherits && jsClass.base()) registerAccessors(isolate, instances, *jsClass.base());
  if (inherits && !jsClass.base()) addAccessor(isolate, instances, {"objtype", classNameGetter});
  visitMembers(jsClass, [&](const ClassMembers& members) {
    for (const AccessorRow& row : members.accessors) addAccessor(isolate, instances, row);
  });
}

void exportClass(v8::Local<v8::Object> exports, JsClass jsClass) {
  v8::Isolate* isolate = v8::Isolate::GetCurrent();
  const auto context = isolate->GetCurrentContext();
  const auto name = v8::String::NewFromUtf8(isolate, jsClass.record().name).ToLocalChecked();
  const auto type =
      v8::FunctionTemplate::New(isolate, jsConstructor, v8::Integer::New(isolate, jsClass.index()));
  type->SetClassName(name);
  type->InstanceTemplate()->SetInternalFieldCount(kInternalFields);
  // Members must be on the template before `GetFunction` below, since V8 does not allow for
  // changes to a template once it has been instantiated.
  registerMethods(type, jsClass);
  registerAccessors(isolate, type->InstanceTemplate(), jsClass);
  templates[jsClass.index()].Set(isolate, type);
  exports->Set(context, name, type->GetFunction(context).ToLocalChecked()).Check();
}

}  // namespace

// Puts itself at the head of the chain and keeps the former head as `next`. The table is
// constant-initialized, so it holds nulls before any constructor runs, and the order in which
// files are initialized does no harm. The table keeps the address, and the spans in `members` just
// point to the rows, so both must last as long as the process.
Definition::Definition(JsClass jsClass, const ClassMembers& members)
    : members(members), next(std::exchange(definitions[jsClass.index()], this)) {}

// Looks at the class's own definitions alone; a base's engine class is not taken over.
KyRxClass* engineClassOf(JsClass jsClass) {
  KyRxClass* engineClass = nullptr;
  visitMembers(jsClass, [&](const ClassMembers& members) {
    if (members.engineClass) engineClass = members.engineClass();
  });
  return engineClass;
}

std::unique_ptr<QvJSObjectBase> constructFromArgs(JsClass jsClass, const Call& call, Script& script) {
  // Without arguments the forms are not tried at all, so a null result means that arguments were
  // given.
  return call.Length() == 0 ? makeEmpty(jsClass) : fromFittingForm(&Form::make, jsClass, call, script);
}

KyDbObject* objectFromArgs(JsClass jsClass, const Call& call, Script& script) {
  return fromFittingForm(&Form::makeObject, jsClass, call, script);
}

// Goes through the instance template, not the constructor function, so `jsConstructor` doesn't run
// and make an empty native side first. If V8 can't make the object, `native` is freed on return
// and `threw` tells the caller why the handle is empty.
v8::Local<v8::Value> newObject(Script& script, JsClass jsClass, std::unique_ptr<QvJSObjectBase> native) {
  const auto instances = templates[jsClass.index()].Get(script.isolate)->InstanceTemplate();
  v8::Local<v8::Object> object;
  if (!instances->NewInstance(script.context()).ToLocal(&object)) {
    script.threw = true;
    return {};
  }
  QvJSObjectBase::attach(script.isolate, object, jsClass, std::move(native));
  return object;
}

void exportClasses(v8::Local<v8::Object> exports) {
  for (int index = 0; index < classCount; ++index) {
    // Indices without a name are passed over and have no template.
    if (classRecords[index].name) exportClass(exports, JsClass(index));
  }
}

void exportFunctions(v8::Local<v8::Object> exports, std::span<const MethodRow> functions) {
  for (const MethodRow& row : functions) NODE_SET_METHOD(exports, row.name, row.call);
}

}  // namespace js
