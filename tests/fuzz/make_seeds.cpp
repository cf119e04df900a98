// Writes small drawing files for the fuzzers to start from: `make_seeds FOLDER` fills FOLDER/drawing_body and
// FOLDER/drawing_file.
#include "database/globals.h"

#include "files/drawing_writer.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "reopening.h"

int main(int argc, char** argv) {
  // 2 stands for a wrong call, 1 at the end for a folder or body that could not be written.
  if (argc != 2) return 2;
  const std::string folder = argv[1];
  const std::string bodies = folder + "/drawing_body/", files = folder + "/drawing_file/";
  bool good = platform::makeFolders(bodies) && platform::makeFolders(files);

  const struct {
    const char* name;
    void (*fill)(KyDbDatabase&);
  } drawings[] = {{"new", [](KyDbDatabase&) {}}, {"filled", &fillDrawing}};
  for (const auto& [name, fill] : drawings) {
    KyDbDatabase drawing;
    fill(drawing);
    // The fuzzer for bodies copies these bytes off the front of its input, so a seed has to begin
    // with a whole FuzzedHead.
    const FuzzedHead head;
    const std::string body = std::string(reinterpret_cast<const char*>(&head), sizeof head) + bodyOf(drawing);
    good &= writeTextFile(bodies + name, body);

    QvFileOpt::saveAs(drawing, files + name + ".plain", nullptr, {.compression = 0});
    QvFileOpt::saveAs(drawing, files + name + ".snappy");
    // Set after the .snappy file is saved, because the setting affects how later saves pack.
    // Moving it up would change that file too.
    const Scoped lzma(QvInIData::Instance()->file_new_zip, false);
    QvFileOpt::saveAs(drawing, files + name + ".lzma");
  }
  return good ? 0 : 1;
}
