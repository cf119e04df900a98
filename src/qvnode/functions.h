#pragma once

#include <span>

#include "bindings/class_table.h"

// The functions that scripts find beside the classes, in the order in which they find them.
std::span<const js::MethodRow> moduleFunctions();
