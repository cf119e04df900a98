#pragma once

// Leaves a line in the log that tells which module is needed and where it would be looked for.
void reportMissingDwgModule();
