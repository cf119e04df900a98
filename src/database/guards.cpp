/*
 * Turns automatic graphics updates off while the guard lives, then restores the earlier setting,
 * so guards can nest.
 */
#include "database/guards.h"

#include "database/database.h"

CNoAutoUpdateGraphicsManager::CNoAutoUpdateGraphicsManager(KyDbDatabase* database)
    : database_(database->GetInteriorData()), old_(database_->IsAutoUpdateGraphics()) {
  database_->SetAutoUpdateGraphics(false);
}

CNoAutoUpdateGraphicsManager::~CNoAutoUpdateGraphicsManager() { database_->SetAutoUpdateGraphics(old_); }
