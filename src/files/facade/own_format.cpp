/*
 * Fits the engine's own format to the `IQvFile` interface. It keeps no state: calls for single
 * files and for coding bytes go to `QvFileOpt`, those for sets of parts to `QvCoFileOpt`, with the
 * arguments put in the order that these expect.
 */
#include "files/facade/own_format.h"

#include "files/bytes/container.h"
#include "files/parts/part_set.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"

namespace {

class QvFileImp final : public IQvFile {
 public:
  // The unnamed text argument is ignored, here and in `saveAs`.
  Kyad::ErrorStatus Read(KyDbDatabase* database, const char* path, const char*, void* param) override {
    return QvFileOpt::readFile(path, database, param);
  }
  Kyad::ErrorStatus saveAs(KyDbDatabase* database, const char* path, const char*, int32_t rabinHash,
                           const KyDbExtents* extents, bool flag, void* data,
                           const sutWriteFileParam* param) override {
    // The cast keeps the bits of the hash: -1 becomes 0xFFFFFFFF. Callers of the interface can't
    // choose the three fixed arguments after `path`.
    return QvFileOpt::saveAs(database, path, nullptr, 1, false, static_cast<uint32_t>(rabinHash), extents,
                             flag, data, param);
  }
  Kyad::ErrorStatus writeQvCoFile(const char* path, KyDbDatabase* database,
                                  const sutWriteFileParam* param) override {
    return QvCoFileOpt::saveAs(database, path, param);
  }
  Kyad::ErrorStatus readQvCoFile(const char* path, KyDbDatabase* database, void* param) override {
    return QvCoFileOpt::readFile(path, database, param);
  }
  bool decode_encode_bin_data(const char* data, uint32_t size, char*& out, uint32_t& outSize,
                              int mode) override {
    return QvFileOpt::decode_encode_bin_data(data, size, out, outSize, mode);
  }
};

}  // namespace

std::unique_ptr<IQvFile> makeOwnFormat() { return std::make_unique<QvFileImp>(); }
