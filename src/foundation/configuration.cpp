#include "foundation/configuration.h"

#include <rapidjson/document.h>
#include <rapidjson/error/en.h>

#include <cstdlib>
#include <utility>

#include "foundation/code_page.h"
#include "foundation/data_file.h"
#include "foundation/kernel_data.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/files.h"

namespace {

constexpr uint32_t kExtendedDrawing = 0x20000;

QvInIData* instance = nullptr;
QvInIData::Factory instanceFactory;

// One object of the file. A key that is missing leaves its setting alone. So does a value of another type,
// and its key is noted.
class Settings {
 public:
  using Value = rapidjson::Value;

  Settings(const Value& object, std::string& misfits) : object_(object), misfits_(misfits) {}

  void read(const char* key, bool& setting) const {
    if (const Value* value = find(key, &Value::IsBool)) setting = value->GetBool();
  }
  void read(const char* key, int32_t& setting) const {
    if (const Value* value = find(key, &Value::IsInt)) setting = value->GetInt();
  }
  void read(const char* key, std::string& setting) const {
    if (const Value* value = find(key, &Value::IsString)) setting = value->GetString();
  }
  void readUnlessEmpty(const char* key, std::string& setting) const {
    std::string text;
    read(key, text);
    if (!text.empty()) setting = text;
  }
  const Value* find(const char* key, bool (Value::*hasType)() const) const {
    const auto member = object_.FindMember(key);
    if (member == object_.MemberEnd()) return nullptr;
    if ((member->value.*hasType)()) return &member->value;
    misfits_ += misfits_.empty() ? "" : ", ";
    misfits_ += key;
    return nullptr;
  }

 private:
  const Value& object_;
  std::string& misfits_;
};

void readBits(const Settings& dwg, uint32_t& readContent) {
  static constexpr struct {
    const char* key;
    uint32_t bit;
    bool canBeCleared;
  } kBits[] = {
      {"read_objects_dictionary", 0x10, false}, {"read_group_dictionary", 0x20, false},
      {"read_xrecord", 0x200, false},           {"read_exdata", 0x800, false},
      {"ex_drawing", kExtendedDrawing, true},   {"partial_load", 0x100000, true},
  };
  for (const auto& [key, bit, canBeCleared] : kBits) {
    bool on = readContent & bit;
    dwg.read(key, on);
    if (on) readContent |= bit;
    if (!on && canBeCleared) readContent &= ~bit;
  }
}

void readKernelData(const Settings& dwg, KernelData& data) {
  dwg.read("use_utf8", data.useUtf8);
  dwg.readUnlessEmpty("default_truetype_file", data.defaultTrueTypeFile);
  dwg.readUnlessEmpty("default_shx_file", data.defaultShxFile);
  dwg.readUnlessEmpty("default_bigshx_file", data.defaultBigShxFile);
  dwg.read("default_dwg_save_version", data.defaultDwgSaveVersion);
  bool testLog = false;
  dwg.read("test_log", testLog);
  data.testLog |= testLog;  // can only be switched on
}

}  // namespace

void QvInIData::init(bool createNow, Factory factory) {
  instanceFactory = std::move(factory);
  if (createNow) Instance();
}

QvInIData* QvInIData::Instance() {
  if (instance) return instance;
  [[maybe_unused]] static const int registered = std::atexit(destroyInstance);
  if (instanceFactory) instance = instanceFactory();
  if (!instance) instance = new QvInIData;
  return instance;
}

bool QvInIData::isNull() { return !instance; }

void QvInIData::destroyInstance() { delete std::exchange(instance, nullptr); }

bool QvInIData::readIni() {
  const std::string path = findDataFile("velkor_ini.json");
  std::string text, fault;
  const platform::ReadFailure failure = platform::readWholeFile(path, text);
  if (failure == platform::ReadFailure::missing) return false;
  if (failure != platform::ReadFailure::none) fault = "can't be read";
  const bool applied = fault.empty() && initSet(text, fault);
  if (!fault.empty()) Qv::writeLog(path + ": " + fault, Qv::kLogError);
  return applied;
}

bool QvInIData::initSet(const std::string& text, std::string& fault) {
  rapidjson::Document file;
  // Not by recursion: deep nesting must not exhaust the stack.
  file.Parse<rapidjson::kParseIterativeFlag>(text.c_str());
  if (file.HasParseError()) {
    fault = rapidjson::GetParseError_En(file.GetParseError());
    fault += " (at byte " + std::to_string(file.GetErrorOffset()) + ")";
  } else if (!file.IsObject()) {
    fault = "The file holds no JSON object.";
  }
  if (!fault.empty()) {
    QvT::Bug("velkor_ini.json format error");
    return false;
  }

  std::string misfits;
  const Settings top(file, misfits);
  if (const rapidjson::Value* object = top.find("dwg", &rapidjson::Value::IsObject)) {
    const Settings dwg(*object, misfits);
    readBits(dwg, readContent);
    dwg.read("support_tz", support_tz);
    dwg.read("ole_base64", ole_base64);
    dwg.read("extract_ole_image", extract_ole_image);
    dwg.read("use_system_fonts", use_system_fonts);
    dwg.read("ole_image_size", ole_image_size);
    dwg.read("create_preloading_data", create_preloading_data);
    dwg.read("cpp_server_port", cpp_server_port);
    dwg.read("cooperate_server_port", cooperate_server_port);
    dwg.read("draw_order_mode", draw_order_mode);
    dwg.read("default_system_code_page", default_system_code_page);
    dwg.read("linux_replace_arial_font", linux_replace_arial_font);
    dwg.read("file_new_zip", file_new_zip);
    tavrelfile_ext_name = "qvweb";
    dwg.read("tavrelfile_ext_name", tavrelfile_ext_name);
    readKernelData(dwg, getKernelData());
  }
  top.read("direct_write_log", getKernelData().directWriteLog);
  coordinate_log_enable = false;
  top.read("coordinate_log_enable", coordinate_log_enable);
  if (!misfits.empty()) fault = "ignored for their type: " + misfits;
  return true;
}

int32_t QvInIData::getDwgReadContent(int32_t mode) const {
  uint32_t content = readContent;
  if (mode == 0) content &= ~kExtendedDrawing;
  if (mode == 1) content |= kExtendedDrawing;
  return static_cast<int32_t>(content);
}

int32_t QvInIData::getDefaultSystemCodePage() const {
  const bool known = default_system_code_page >= 1 && default_system_code_page <= 45;
  return known ? default_system_code_page : getSystemDrawingCodePage();
}

std::string QvInIData::getVelkorFileExName(bool withDot) const {
  return (withDot ? "." : "") + tavrelfile_ext_name;
}

Qv::FileType QvInIData::getFileType(const std::string& name) const {
  std::string extension = tavrelfile_ext_name;
  return QvT::GetFileType(name, QvT::toLower(extension).c_str());
}
