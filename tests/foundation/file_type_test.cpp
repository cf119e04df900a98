/*
 * Tests how file names are read: the type from the extension, the parts of a path, and substitute
 * names from two maps, one exact and one for lookups that ignore case.
 */
#include "foundation/file_type.h"

#include <gtest/gtest.h>

#include <tuple>

#include "foundation/kernel_data.h"

TEST(FileType, TheExtensionDecides) {
  using enum Qv::FileType;
  const struct {
    const char *name, *extra;
    Qv::FileType type;
  } cases[] = {
      {"a.DWG", nullptr, dwg},  {"a.b/c.qvdwg", nullptr, qvdwg}, {"a.QVWEB.Bin", nullptr, qvwebPart},
      {"a.bin", nullptr, none}, {"a.dwg.bin", nullptr, none},    {"a", nullptr, none},
      {"a", "", qvweb},         {"x.Wdb", "wdb", qvweb},         {"x.wdb", "WDB", none},
      {"x.dxf", "dxf", dxf},    {"x.wdb.bin", "wdb", none},
  };
  // The extra extension counts as qvweb unless it is a known type such as dxf. The file's
  // extension is lowered before comparing but the extra one is not, so "WDB" never matches. An
  // empty extra matches a name without extension.
  for (const auto& [name, extra, type] : cases) EXPECT_EQ(QvT::GetFileType(name, extra), type) << name;
}

TEST(FileType, PathsFallApart) {
  const struct {
    const char *path, *fileName, *bareName, *folder, *name, *extension;  // "-" where nothing is set
  } cases[] = {
      {"/a.b/c.d.e", "c.d.e", "c.d", "/a.b", "c.d", "e"},
      {"a\\b.c", "b.c", "b", "a", "b", "c"},
      {"a/b\\c.d", "b\\c.d", "b\\c", "a/b", "c", "d"},
      {"name", "name", "name", "-", "name", "-"},
      {"/.x", ".x", "", "", "", "x"},
      {"a/", "", "", "a", "", "-"},
      {"", "", "", "-", "-", "-"},
  };
  // In a/b\c.d the file name is cut at the slash, but splitPath also cuts at the backslash and
  // gives "c".
  for (const auto& [path, fileName, bareName, folder, name, extension] : cases) {
    EXPECT_EQ(QvT::getFileNameFromPath(path, true), fileName);
    EXPECT_EQ(QvT::getFileNameFromPath(path, false), bareName);
    // A part that splitPath leaves alone still shows its "-".
    std::string parts[] = {"-", "-", "-"};
    EXPECT_EQ(QvT::splitPath(path, parts[0], parts[1], parts[2]), *path != '\0');
    EXPECT_EQ(std::tie(parts[0], parts[1], parts[2]), std::make_tuple(folder, name, extension)) << path;
  }
}

TEST(FileType, NamesMayStandForOthers) {
  const FileNameMaps maps{{{"Plan", "p.dwg"}}, {{"plan", "q.dwg"}}};
  EXPECT_EQ(lookupFileNameMap(maps, "Plan"), "p.dwg");
  EXPECT_EQ(lookupFileNameMap(maps, "plan"), "");
  // "PLAN" is lowered to "plan" and sought in the second map, so keys there must be lower case.
  EXPECT_EQ(lookupFileNameMapNoCase(maps, "PLAN"), "q.dwg");

  getFileNameMaps() = maps;
  releaseKernel();
  EXPECT_EQ(lookupFileNameMap(getFileNameMaps(), "Plan"), "");
}
