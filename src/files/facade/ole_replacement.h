#pragma once

#include <cstdint>
#include <map>
#include <string>

class KyDbDatabase;

// Replaces OLE frames by images, where an outside module has made pictures of them. `pictures` has the files
// of these pictures, by the words of the frames' ids. It can't be undone.
void replaceOleFrames(KyDbDatabase& database, const std::map<uint64_t, std::string>& pictures);
