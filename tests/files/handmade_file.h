/*
 * Builds a drawing as one string from small helpers that each return finished bytes. The public
 * numbers choose the layout, so they have to be set before bytes() is called. Parts refer to one
 * another by words: the line and the variables name the layer's 301, and the entities name the
 * block's 7.
 */
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

// Drawing files made byte by byte, as programs of any age wrote them: a layer, a line on it, and a text under
// the key "notes". Nothing here asks the engine.
class HandmadeFile {
 public:
  int formatRevision = 6, entityFileVersion = 15;
  int subRevision = 2;
  // Above the words of the records made here, the highest of which is 303.
  uint64_t maxHandle = 400;

  std::string bytes() const { return head() + body() + end(); }

  // Copies the value as it lies in memory, so its type sets the width: number(4) gives four bytes,
  // number<int16_t>(4) two.
  template <class T>
  static std::string number(T value) {
    return std::string(reinterpret_cast<const char*>(&value), sizeof value);
  }
  static std::string reals(std::initializer_list<double> values) {
    std::string bytes;
    for (const double value : values) bytes += number(value);
    return bytes;
  }
  static std::string text(const std::string& text) {
    return number(static_cast<int16_t>(text.size())) + text;
  }

  // 96 bytes at fixed positions, two for an empty list of texts, a block of 81 and three zeros:
  // 182 in all. 0x50 counts the 80 bytes after the block's first. The word at 80 replaces exactly
  // eight bytes, or everything behind it would move.
  std::string head() const {
    std::string head = "QvWeb10";
    head.resize(96);
    head[64] = static_cast<char>(formatRevision);
    head[65] = static_cast<char>(subRevision);
    head[66] = static_cast<char>(entityFileVersion);
    head.replace(80, 8, number(maxHandle));
    return head + std::string(2, '\0') + std::string("\0\x50", 2) + std::string(79 + 3, '\0');
  }
  static std::string end() { return "QvWeb10End" + std::string(38, '\0'); }

  std::string body() const {
    return table(kApplicationTable, 0, {}) + table(kTextStyleTable, 0, {}) + table(kLinetypeTable, 0, {}) +
           table(kLayerTable, kLayer, {layer()}) + table(kBlockTable, kBlock, {modelSpace()}) +
           table(kDimStyleTable, 0, {}) + table(kViewportTable, 0, {}) + dictionary(23, entries()) +
           entities() + variables();
  }

  // With `count` entries that follow.
  std::string dictionary(uint64_t word, const std::vector<std::string>& entries) const {
    std::string bytes = section("Diction", kDictionary) + record(kDictionary, word, {});
    bytes += number(static_cast<int32_t>(entries.size()));
    for (const std::string& entry : entries) bytes += entry;
    return bytes;
  }
  std::string dictionaryEntry(const std::string& key, const std::string& dictionary) const {
    return text(key) + number<int16_t>(kDictionary) + dictionary;
  }

 private:
  enum ClassNumber : int16_t {
    kBlockTable = 1,
    kLayerTable = 2,
    kLinetypeTable = 3,
    kTextStyleTable = 4,
    kViewportTable = 6,
    kApplicationTable = 7,
    kDimStyleTable = 8,
    kBlock = 9,
    kLayer = 10,
    kDictionary = 17,
    kXrecord = 29,
    kLine = 33,
    kLayout = 87,
  };
  static constexpr uint64_t kModelSpaceWord = 7, kLayerWord = 301, kLineWord = 302, kNotesWord = 303;

  // A tag has seven letters, and its closing zero is the eighth byte. A shorter literal would be
  // read past its end.
  static std::string section(const char* tag, int16_t classNumber) {
    return std::string(tag, 8) + number(classNumber) + number<int16_t>(0);
  }

  // `rest` is what only entities have.
  std::string record(int16_t classNumber, uint64_t word, const std::string& fields,
                     const std::string& rest = "") const {
    // Only entities pass a rest. Whether there is one decides the flag below and, before revision
    // 4, whether the last two bytes are written.
    const bool isEntity = !rest.empty();
    std::string bytes = number(classNumber) + number<int16_t>(1) + number(word);
    bytes += number<uint8_t>(isEntity ? 0x10 : 0) + number(word);
    if (entityFileVersion >= 11) bytes += number<uint8_t>(0);  // no fields of later programs
    bytes += fields + number<uint16_t>(0) + rest;
    if (isEntity || formatRevision >= 4) bytes += number<uint16_t>(0);  // no extended data
    return bytes;
  }

  std::string table(int16_t classNumber, int16_t recordClass, const std::vector<std::string>& records) const {
    std::string bytes = section("SymTabl", classNumber) + record(classNumber, 0, {});
    const auto count = static_cast<uint16_t>(records.size());
    // The count takes two bytes up to revision 4 and four from 5 on.
    bytes += formatRevision < 5 ? number(count) : number<uint32_t>(count);
    for (const std::string& record : records) bytes += section("TablRec", recordClass) + record;
    return bytes;
  }

  std::string layer() const {
    const std::string name = text("walls");
    // The length is given because the bytes contain zeros, at which a plain literal would end.
    const std::string red("\0\0\xFF\3\xFF\0\0", 7);
    const std::string fields = name + number(4) + red + number(25) + number(1) + text("");
    return name + record(kLayer, kLayerWord, fields) + number<uint64_t>(0);  // no linetype
  }

  std::string modelSpace() const {
    const std::string name = text("*Model_Space");
    return name + record(kBlock, kModelSpaceWord,
                         name + reals({0, 0, 0}) + text("") + text("") + number<uint8_t>(4));
  }

  std::vector<std::string> entries() const {
    // Before revision 3 this entry ends after its class number, with no record behind it. Before 2
    // another such entry follows.
    std::string notes = text("notes") + number<int16_t>(kXrecord);
    // One value: a text.
    if (formatRevision >= 3) {
      notes += record(kXrecord, kNotesWord, {}) + "\xE9" + number(1) + number<int16_t>(1000) + "\x0B" +
               text("old");
    }
    std::vector<std::string> entries{notes};
    if (formatRevision < 2) entries.push_back(text("Sheet") + number<int16_t>(kLayout));
    return entries;
  }

  std::string entities() const {
    const std::string blue("\xFF\0\0\3", 4);
    std::string fields = blue + reals({2}) + number(0) + number(13) + reals({0, 0, 1}) + number(17);
    // Later versions add bytes in the middle of the fields: none at 10, two at 11 or 12, seven at
    // 13 and twelve from 14 on. The order matters, since the zero byte of 11 stands behind the
    // parts of 13 and 14.
    if (entityFileVersion >= 11) fields += "\x7F";
    if (entityFileVersion >= 13) fields += "\4" + number(1.5f);
    if (entityFileVersion >= 14) fields += "\4" + number(17.5f);
    if (entityFileVersion >= 11) fields += number<uint8_t>(0);
    fields += reals({1, 2, 3, 4, 5, 6});
    const std::string rest =
        number(kLayerWord) + number<uint64_t>(0) + number<uint64_t>(0) + std::string(3, '\0');
    return std::string("BlkRecs\0\0", 9) + number(kModelSpaceWord) + number<uint32_t>(1) +
           record(kLine, kLineWord, fields, rest) + number<uint64_t>(0);
  }

  std::string variables() const {
    const std::string green("\0\xFF\0\3", 4);
    return std::string("SysVar\0\0\0", 9) + number(kLayerWord) + number<uint64_t>(0) + number<uint64_t>(0) +
           green + number<int16_t>(-1) + reals({2, 3}) + reals({7, 8, 9}) + number(5) + number(0) + "\xE9" +
           number(0);
  }
};
