/*
 * Files and draws texts that carry a tag. The base text's fields come first, then those of the
 * virtual tagFields, and the ready-made drawing data last, so a definition gets its prompt filed
 * by overriding one method.
 */
#include "entities/texts/attribute.h"

using Kyad::ErrorStatus;

ErrorStatus QvTaggedText::dwgInFields(KyDbDwgFiler* filer) {
  QvFields f(*filer, QvFields::kRead, subDwgInFields(filer));
  tagFields(f);
  return f.status() == Kyad::eOk ? dwgInFieldsForExDrawingEntity(filer, kFirstVersionWithDrawingData)
                                 : f.status();
}

ErrorStatus QvTaggedText::dwgOutFields(KyDbDwgFiler* filer) const {
  QvFields f(*filer, QvFields::kWrite, subDwgOutFields(filer));
  // One method serves both directions and so can't be const; the mode given to the fields decides
  // whether they are read or written.
  const_cast<QvTaggedText*>(this)->tagFields(f);
  return f.status() == Kyad::eOk ? dwgOutFieldsForExDrawingEntity(filer, kFirstVersionWithDrawingData)
                                 : f.status();
}

void QvTaggedText::tagFields(QvFields& f) {
  f.StringVar(tag_);
  f.Int8(flags_);
}

KyDbAttribute::KyDbAttribute(const KyGePoint3d& position, const char* text, const char* tag,
                             KyDbObjectId style)
    : QvTaggedText(position, text, style, 3, 0) {
  tag_ = tag;
}

// New attributes start out invisible, so one shows nothing until its flag is cleared.
bool KyDbAttribute::worldDraw(KyGiWorldDraw* draw) { return !isInvisible() && KyDbText::worldDraw(draw); }

bool KyDbAttributeDefinition::worldDraw(KyGiWorldDraw* draw) { return worldDrawString(draw, tag_); }

void KyDbAttributeDefinition::tagFields(QvFields& f) {
  // Tag and flags must stay ahead of the prompt, as this order is the order in files.
  QvTaggedText::tagFields(f);
  f.StringVar(prompt_);
}

// Both sides are taken as plain texts, so tags and flags stay as they are.
void copyLettering(const KyDbText& source, KyDbText& target) {
  target.setTextString(source.textStringConst());
  target.setTextStyle(source.textStyle());
  target.setPosition(source.position());
  target.setAlignmentPoint(source.alignmentPoint());
  target.setOblique(source.oblique());
  target.setRotation(source.rotation());
  target.setHeight(source.height());
  target.setWidthFactor(source.widthFactor());
  target.setHorizontalMode(source.horizontalMode());
  target.setVerticalMode(source.verticalMode());
}
