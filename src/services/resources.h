#pragma once

#include <string>
#include <vector>

#include "database/ids/object_id.h"
#include "foundation/drawing_text.h"

class KyDbDatabase;

// What a drawing needs from outside itself, so that a host can fetch it before the drawing is opened. Names
// are appended in their order, each once. A null drawing needs nothing.
namespace Qv {

// Shape fonts in lower case, those for large character sets with "{big}" in front, and typefaces with
// "{font}".
void GetTheFontUsed(const KyDbDatabase* database, std::vector<QvStringA>& names);
// The files of the drawings that blocks stand for, without their folders.
void GetTheFromExternalReferenceUsed(const KyDbDatabase* database, std::vector<QvStringA>& names);
// What the image definitions name, as a whole.
void GetTheImageUsed(const KyDbDatabase* database, std::vector<QvStringA>& names, bool skipCarried);

// For each definition that carries its picture: the name of its file with the picture's text right behind it.
// These are in the order of the definitions, and may be there twice.
void GetTheImageBase64Used(const KyDbDatabase* database, std::vector<QvStringA>& pictures);
void GetTheImageBase64Used(const std::vector<KyDbObjectId>& definitions, std::vector<QvStringA>& pictures);
// Writes them into a folder, the current one when it is empty, under those names. It deletes nothing, and
// passes over a name that is a link or a folder there. Each picture that isn't written leaves a line in the
// log.
void WriteTheImageBase64ToFile(const KyDbDatabase* database, const std::string& folder, bool keepExisting);

}  // namespace Qv
