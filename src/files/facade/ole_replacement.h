#pragma once

#include <cstdint>
#include <map>
#include <string>

class KyDbDatabase;

// Puts images in the place of the OLE frames that a module has made pictures of: their files, by the words of
// the frames' ids. It can't be undone.
void replaceOleFrames(KyDbDatabase& database, const std::map<uint64_t, std::string>& pictures);
