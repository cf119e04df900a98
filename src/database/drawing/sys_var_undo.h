#pragma once

#include "database/objects/object.h"
#include "database/values/memory_filer.h"

// Stands in the drawing for all changes of its variables: undo keeps their old values under the id of this
// object, which holds nothing itself.
//
// Undo must not file such a snapshot into the object. It calls `exchangeValue`, keeps the answer for redo,
// and redo does the same: with recording on, the change comes to the recorder by itself.
class KyDbSysVarUndoObject : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbSysVarUndoObject)

  // Hands the variable's present value to the drawing's recorder, if that is recording.
  static void keepValue(KyDbDatabase& database, const QvStringA& name);
  // Gives a variable the value of a snapshot, and answers the one it had, in the same form.
  static QvFiledValues exchangeValue(KyDbDatabase& database, QvFiledValues snapshot);
};
