#pragma once

#include "database/objects/object.h"
#include "database/values/memory_filer.h"

// Lets undo bring back the drawing's variables, although these are no objects. Every drawing has one object
// of this class, which holds nothing. Undo keeps the old value of a changed variable as if it were a snapshot
// of this object.
//
// When undo comes to such a snapshot, it doesn't file it into the object, but calls `exchangeValue`, and
// keeps the answer for redo. Redo does the same.
class KyDbSysVarUndoObject : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbSysVarUndoObject)

  // To be called before a variable changes: hands its present value to undo, if that is recording.
  static void keepValue(KyDbDatabase& database, const QvStringA& name);
  // Gives a variable the value that the snapshot holds, and answers a snapshot with the value from before.
  // Empty when there is no such variable.
  static QvFiledValues exchangeValue(KyDbDatabase& database, QvFiledValues snapshot);
};
