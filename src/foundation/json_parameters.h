#pragma once

#include <map>
#include <memory>
#include <string>

// Named options from the text of a JSON object. Each getter answers whether there is a value of its type
// under that key, and leaves the variable alone otherwise. Any other text has no values.
class QvJsonParamValue {
 public:
  explicit QvJsonParamValue(const char* json = nullptr);
  ~QvJsonParamValue();

  bool isValid() const { return document_ != nullptr; }
  bool getBool(const std::string& key, bool& value) const;
  bool getDouble(const std::string& key, double& value) const;
  bool getInt(const std::string& key, int& value) const;
  bool getString(const std::string& key, std::string& value) const;
  // Comes before the text, for `getBool` alone. The first one for a key stays.
  void setBool(const std::string& key, bool value) { overrides_.emplace(key, value); }

 private:
  struct Document;

  std::map<std::string, bool> overrides_;
  std::unique_ptr<Document> document_;
};
