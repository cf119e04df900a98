#pragma once

#include <memory>

#include "files/modules/module_interfaces.h"

// The engine's own file format, behind the interface by which drawings are read and written: single files
// (files/single/) and sets of parts (files/parts/).
std::unique_ptr<IQvFile> makeOwnFormat();
