/*
 * Parses the text once, in the constructor, and keeps the tree only when its root is an object.
 * The getters share `find`, which answers null alike for no document, no such key and a value of
 * another type, so a caller can set a default first and ignore the result. `getBool` looks into
 * the overrides before that.
 */
#include "foundation/json_parameters.h"

#include <rapidjson/document.h>

struct QvJsonParamValue::Document {
  rapidjson::Document root;

  // The value under a key; null unless there is one of that type.
  static const rapidjson::Value* find(const Document* document, const std::string& key,
                                      bool (rapidjson::Value::*hasType)() const) {
    if (!document) return nullptr;
    // The key is referenced, not copied, which is enough for the time of the search.
    const auto member =
        document->root.FindMember(rapidjson::Value(rapidjson::StringRef(key.data(), key.size())));
    // The end has to be ruled out first, since it refers to no member whose type could be asked.
    return member != document->root.MemberEnd() && (member->value.*hasType)() ? &member->value : nullptr;
  }
};

QvJsonParamValue::QvJsonParamValue(const char* json) {
  if (!json) return;
  auto document = std::make_unique<Document>();
  // The iterative parser keeps its state on the heap, so deeply nested text can't exhaust the call
  // stack.
  document->root.Parse<rapidjson::kParseIterativeFlag>(json);
  // `FindMember` needs an object: "[1]" parses well but leaves `document_` null.
  if (!document->root.HasParseError() && document->root.IsObject()) document_ = std::move(document);
}

// Defined here because `unique_ptr` can delete `Document` only where that type is complete.
QvJsonParamValue::~QvJsonParamValue() = default;

bool QvJsonParamValue::getBool(const std::string& key, bool& value) const {
  if (const auto set = overrides_.find(key); set != overrides_.end()) {
    value = set->second;
    return true;
  }
  const auto* member = Document::find(document_.get(), key, &rapidjson::Value::IsBool);
  if (member) value = member->GetBool();
  return member;
}

bool QvJsonParamValue::getDouble(const std::string& key, double& value) const {
  const auto* member = Document::find(document_.get(), key, &rapidjson::Value::IsNumber);
  if (member) value = member->GetDouble();
  return member;
}

// Strict about the form: 3.0 and 3000000000 are no int, though `getDouble` takes both, and 3 as
// well.
bool QvJsonParamValue::getInt(const std::string& key, int& value) const {
  const auto* member = Document::find(document_.get(), key, &rapidjson::Value::IsInt);
  if (member) value = member->GetInt();
  return member;
}

bool QvJsonParamValue::getString(const std::string& key, std::string& value) const {
  const auto* member = Document::find(document_.get(), key, &rapidjson::Value::IsString);
  if (member) value.assign(member->GetString(), member->GetStringLength());
  return member;
}
