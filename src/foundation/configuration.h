#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "foundation/file_type.h"

// The settings of "velkor_ini.json". Each is named after its key; some are read by outside file modules
// alone. A few further keys go to the kernel data.
class QvInIData {
 public:
  using Factory = std::function<QvInIData*()>;

  // Outside modules may bring a class of their own: the factory makes the object from then on.
  static void init(bool createNow, Factory factory);
  // The one object, made on first use and deleted when the process ends. The four names are the same.
  static QvInIData* Instance();
  static QvInIData* getInstanceInline() { return Instance(); }
  static QvInIData* createInstance() { return Instance(); }
  static QvInIData* getInstance() { return Instance(); }
  static bool isNull();
  static void destroyInstance();

  virtual ~QvInIData() = default;

  // Reads and applies the file; false when there is none or it can't be used, and nothing has changed then.
  bool readIni();

  // What to read from a DWG drawing. Mode 0 leaves out extended drawing data, mode 1 asks for it, any other
  // follows the setting.
  int32_t getDwgReadContent(int32_t mode) const;
  int32_t getDefaultSystemCodePage() const;
  // The extension that counts as the engine's own format beside "qvweb".
  std::string getVelkorFileExName(bool withDot) const;
  // What the name of a drawing tells, that extension included.
  Qv::FileType getFileType(const std::string& name) const;

  uint32_t readContent = 0x301C2;
  bool support_tz = false;
  bool ole_base64 = false;
  int32_t ole_image_size = 500;
  bool create_preloading_data = false;
  int32_t cpp_server_port = 3090;
  int32_t cooperate_server_port = 3091;
  bool coordinate_log_enable = false;
  bool linux_replace_arial_font = false;
  bool file_new_zip = true;
  std::string tavrelfile_ext_name = "qvweb";
  bool extract_ole_image = false;
  bool use_system_fonts = true;
  int32_t draw_order_mode = 0;
  int32_t default_system_code_page = -1;

 protected:
  QvInIData() = default;
  // Applies the text of the file. `fault` says what could not be used, also when the rest was applied.
  bool initSet(const std::string& text, std::string& fault);
  bool initSet(const std::string& text) {
    std::string fault;
    return initSet(text, fault);
  }
};
