#pragma once

#include <string>
#include <vector>

#include "database/ids/object_id.h"
#include "foundation/drawing_text.h"

class KyDbDatabase;

// What a drawing needs from outside itself, so that a host can fetch it before it opens the drawing. The
// names are appended sorted, each once. A null drawing needs nothing.
namespace Qv {

// The fonts: shape fonts in lower case, those for large character sets with "{big}" in front, and typefaces
// with "{font}" in front.
void GetTheFontUsed(const KyDbDatabase* database, std::vector<QvStringA>& names);
// The files of other drawings for which blocks stand, without their folders.
void GetTheFromExternalReferenceUsed(const KyDbDatabase* database, std::vector<QvStringA>& names);
// The files that the image definitions name, with their folders. With `skipCarried` those are left out whose
// pictures the drawing carries.
void GetTheImageUsed(const KyDbDatabase* database, std::vector<QvStringA>& names, bool skipCarried);

// The pictures that the drawing carries. For each image definition with a picture there is one text: the name
// of its file, and right after that the picture. They are in the order of the definitions, and the same text
// may be there twice.
void GetTheImageBase64Used(const KyDbDatabase* database, std::vector<QvStringA>& pictures);
void GetTheImageBase64Used(const std::vector<KyDbObjectId>& definitions, std::vector<QvStringA>& pictures);
// Writes the pictures that the drawing carries into a folder, under the names of their files. An empty
// `folder` means the current one. With `keepExisting` files that are there stay as they are. Where there is a
// link or a folder of that name, or writing fails, the log gets a line.
void WriteTheImageBase64ToFile(const KyDbDatabase* database, const std::string& folder, bool keepExisting);

}  // namespace Qv
