#pragma once

class KyDbDatabase;

// A drawing opens as it was last seen. Its file keeps that view as the viewport record "*Active".

// Brings the record up to date.
void keepActiveView(KyDbDatabase& database);
// Shows in the current viewport what the record says.
void takeActiveView(KyDbDatabase& database);
