#include "database/drawing/guards.h"

#include "database/drawing/database.h"

CNoAutoUpdateGraphicsManager::CNoAutoUpdateGraphicsManager(KyDbDatabase* database)
    : database_(database->GetInteriorData()), old_(database_->IsAutoUpdateGraphics()) {
  database_->SetAutoUpdateGraphics(false);
}

CNoAutoUpdateGraphicsManager::~CNoAutoUpdateGraphicsManager() { database_->SetAutoUpdateGraphics(old_); }

QvTmpSetCurrentLayer::QvTmpSetCurrentLayer(KyDbObjectId layer, KyDbDatabase* database)
    : database_(database ? database : coreSeams().working->database()) {
  if (!database_) return;
  old_ = database_->clayer();
  database_->setClayer(layer);
}

QvTmpSetCurrentLayer::~QvTmpSetCurrentLayer() {
  if (database_) database_->setClayer(old_);
}

QvNoRecording::QvNoRecording(KyDbDatabase* database)
    : database_(database->GetInteriorData()),
      recorded_(database_->recorder().setRecording(false)),
      shared_(database_->share().setEnabled(false)) {}

QvNoRecording::~QvNoRecording() {
  database_->recorder().setRecording(recorded_);
  database_->share().setEnabled(shared_);
}
