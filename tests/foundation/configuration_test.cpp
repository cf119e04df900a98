/*
 * Writes velkor_ini.json into a temporary module directory, lets the configuration singleton read
 * it and compares the settings with the expected ones. Some settings land in the singleton, others
 * in the kernel data or behind functions of Qv, so the fixture resets all it can before and after
 * a test. Complaints go to a log in the same temporary folder, where faults() collects them.
 */
#include "foundation/configuration.h"

#include <gtest/gtest.h>

#include "foundation/kernel_data.h"
#include "foundation/log.h"
#include "platform/temporary_folder.h"

namespace {

class Configuration : public testing::Test {
 protected:
  Configuration() {
    QvInIData::destroyInstance();
    getKernelData() = {};
    // This must follow the reset above, which would clear it. Direct writing puts records into the
    // file at once, with no writer thread running.
    getKernelData().directWriteLog = true;
    setModuleDirectory(folder.path());
    setLogPath(folder / "log", "");
  }
  ~Configuration() override {
    QvInIData::destroyInstance();
    getKernelData() = {};
    setLogPath("", "");
  }

  bool read(const std::string& text) {
    folder.file("velkor_ini.json", text);
    return ini().readIni();
  }
  static QvInIData& ini() { return *QvInIData::Instance(); }

  // What the log says, once.
  std::string faults() const {
    // The iterator throws if the folder is missing, so this relies on setLogPath having made it,
    // even when nothing was logged.
    const std::filesystem::directory_iterator files(folder / "log");
    if (files == std::filesystem::directory_iterator()) return {};
    const std::string text = contentOf(files->path());
    // Taking the file away leaves the next call only the records written since.
    std::filesystem::remove(files->path());
    return text;
  }

  TemporaryFolder folder;
};

}  // namespace

TEST_F(Configuration, DefaultsHoldWithoutAFile) {
  EXPECT_FALSE(ini().readIni());
  // The two results differ in the bit 0x20000 alone.
  EXPECT_EQ(ini().getDwgReadContent(-1), 0x301C2);
  EXPECT_EQ(ini().getDwgReadContent(0), 0x101C2);
  // With true the name comes with its dot, with false without.
  EXPECT_EQ(ini().getVelkorFileExName(true), ".qvweb");
  EXPECT_EQ(ini().getDefaultSystemCodePage(), 39);
  EXPECT_EQ(faults(), "");
}

TEST_F(Configuration, EverySettingIsRead) {
  EXPECT_TRUE(read(R"({"direct_write_log": true, "coordinate_log_enable": true, "dwg": {
    "read_exdata": true, "read_xrecord": true, "read_objects_dictionary": true, "read_group_dictionary": true,
    "ex_drawing": false, "partial_load": true, "support_tz": true, "ole_base64": true, "extract_ole_image": true,
    "use_system_fonts": false, "ole_image_size": 1, "create_preloading_data": true, "cpp_server_port": 2,
    "cooperate_server_port": 3, "draw_order_mode": 4, "default_system_code_page": 30,
    "linux_replace_arial_font": true, "file_new_zip": false, "tavrelfile_ext_name": "own", "use_utf8": true,
    "default_truetype_file": "a.ttf", "default_shx_file": "b.shx", "default_bigshx_file": "c.shx",
    "default_dwg_save_version": 5, "test_log": true}})"));
  // Against the default 0x301C2 the bit 0x20000 is gone and the five bits of 0x100A30 are added,
  // which makes 0x110BF2.
  EXPECT_EQ(ini().readContent, 0x101C2u | 0x100A30u);
  EXPECT_TRUE(ini().support_tz && ini().ole_base64 && ini().extract_ole_image &&
              ini().create_preloading_data && ini().linux_replace_arial_font && ini().coordinate_log_enable);
  EXPECT_FALSE(ini().use_system_fonts || ini().file_new_zip);
  EXPECT_EQ(ini().ole_image_size, 1);
  EXPECT_EQ(ini().cpp_server_port, 2);
  EXPECT_EQ(ini().cooperate_server_port, 3);
  EXPECT_EQ(ini().draw_order_mode, 4);
  EXPECT_EQ(ini().getDefaultSystemCodePage(), 30);
  EXPECT_EQ(ini().getVelkorFileExName(false), "own");
  EXPECT_TRUE(Qv::isWebUseUtf8() && Qv::isTestLogStatus() && getKernelData().directWriteLog);
  EXPECT_EQ(Qv::getDefaultDwgVersion(), 5);
  EXPECT_EQ(getKernelData().defaultTrueTypeFile, "a.ttf");
  EXPECT_EQ(getKernelData().defaultShxFile, "b.shx");
  EXPECT_EQ(getKernelData().defaultBigShxFile, "c.shx");
  EXPECT_EQ(faults(), "");
}

TEST_F(Configuration, SomeSettingsStayOnAndSomeStartAnew) {
  EXPECT_TRUE(read(R"({"coordinate_log_enable": true, "dwg": {"test_log": true, "read_exdata": true,
                       "partial_load": true, "tavrelfile_ext_name": "", "ole_image_size": 7}})"));
  EXPECT_EQ(ini().getVelkorFileExName(false), "");
  EXPECT_TRUE(read(R"({"dwg": {"test_log": false, "read_exdata": false, "partial_load": false,
                       "default_truetype_file": ""}})"));
  // A later false does not switch the test log off, and the bit 0x800 from the first read stays in
  // readContent as well.
  EXPECT_TRUE(Qv::isTestLogStatus());
  EXPECT_EQ(ini().readContent, 0x301C2u | 0x800u);
  // Settings missing from the second file differ: this one falls back to off and the extension to
  // "qvweb", while ole_image_size keeps its 7.
  EXPECT_FALSE(ini().coordinate_log_enable);
  EXPECT_EQ(ini().getVelkorFileExName(false), "qvweb");
  EXPECT_EQ(ini().ole_image_size, 7);
  // An empty font name gives the built-in one, unlike the empty extension above, which is taken as
  // it is.
  EXPECT_EQ(getKernelData().defaultTrueTypeFile, "syadobe.otf");
}

TEST_F(Configuration, AFileThatCannotBeUsedChangesNothing) {
  // The million brackets would exhaust the stack of a parser that calls itself for each level
  // without a limit.
  for (const std::string& text :
       {std::string(R"({"dwg": {"ole_image_size": 1}, )"), std::string("7"), std::string("null"),
        std::string("[{}]"), std::string(), std::string(1'000'000, '['),
        std::string(R"({"dwg": {"ole_image_size": 1)")}) {
    EXPECT_FALSE(read(text)) << text.substr(0, 40);
    // Two of the texts set the size to 1 before they break off. The default 500 shows that nothing
    // is applied until the whole text has been parsed.
    EXPECT_EQ(ini().ole_image_size, 500);
    const std::string log = faults();
    // A record begins with its line break, so a last line break at position 0 means exactly one
    // record on one line.
    EXPECT_TRUE(log.starts_with("\n{error:") && log.rfind('\n') == 0) << log;
    EXPECT_NE(log.find(folder / "velkor_ini.json: "), std::string::npos) << log;
  }
  std::filesystem::remove(folder / "velkor_ini.json");
  // A folder under the file's name exists but can't be read as a file. That is logged, while a
  // missing file is not.
  std::filesystem::create_directory(folder / "velkor_ini.json");
  EXPECT_FALSE(ini().readIni());
  EXPECT_NE(faults().find("can't be read"), std::string::npos);
}

TEST_F(Configuration, AValueOfAnotherTypeIsNamedAndIgnored) {
  // 3000000000 is above the largest int, 2147483647, so the port keeps its default of 3090. The
  // valid file_new_zip beside the wrong values is still taken.
  EXPECT_TRUE(read(R"({"direct_write_log": 1, "dwg": {"ole_image_size": 500.5, "cpp_server_port": 3000000000,
                       "draw_order_mode": "1", "test_log": null, "file_new_zip": false}})"));
  EXPECT_EQ(ini().ole_image_size, 500);
  EXPECT_EQ(ini().cpp_server_port, 3090);
  EXPECT_FALSE(ini().file_new_zip);
  const std::string log = faults();
  for (const char* key :
       {"direct_write_log", "ole_image_size", "cpp_server_port", "draw_order_mode", "test_log"})
    EXPECT_NE(log.find(key), std::string::npos) << log;
  EXPECT_TRUE(read(R"({"dwg": []})"));
  EXPECT_NE(faults().find("dwg"), std::string::npos);
}

TEST_F(Configuration, AFactoryMakesTheObject) {
  struct Own : QvInIData {
    Own() { ole_image_size = 42; }
  };
  // With false only the factory is kept, and the object is made at the first Instance(). With
  // true, as below, it is made at once.
  QvInIData::init(false, [] { return new Own; });
  EXPECT_TRUE(QvInIData::isNull());
  EXPECT_EQ(ini().ole_image_size, 42);
  QvInIData::destroyInstance();
  QvInIData::init(true, nullptr);
  EXPECT_FALSE(QvInIData::isNull());
  EXPECT_EQ(ini().ole_image_size, 500);
}
