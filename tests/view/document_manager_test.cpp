/*
 * Checks how the document manager tells its listeners about documents, finds a document by its
 * drawing and drops the viewport edit of a document that ends. The tests share one manager, so
 * what they register there has to be taken back.
 */
#include "view/document_manager.h"

#include <gtest/gtest.h>

#include "view/document.h"
#include "view/viewport_edit.h"

namespace {

struct Listener : KyApDocManagerReactor {
  void documentCreated(KyApDocument*) override { ++created; }
  void documentToBeDestroyed(KyApDocument*) override { ++destroyed; }
  int created = 0, destroyed = 0;
};

TEST(DocumentManager, TellsEachListenerOnce) {
  KyApDocManagerImp& manager = *KyApDocManager::kyDocManager();
  QvDocArx document;
  Listener listener;
  manager.addReactor(&listener);
  // Adding the same listener again must have no effect, or both counts below would be 2.
  manager.addReactor(&listener);
  manager.FireDocumentCreatedEvent(document.KyApDoc());
  manager.FireDocumentBeDestroyedEvent(document.KyApDoc());
  // One removal is enough, and it has to come before the listener goes out of scope.
  manager.removeReactor(&listener);
  manager.FireDocumentCreatedEvent(document.KyApDoc());
  EXPECT_EQ(listener.created, 1);
  EXPECT_EQ(listener.destroyed, 1);
}

TEST(DocumentManager, KnowsDocumentsByTheirDrawings) {
  KyApDocManagerImp& manager = *KyApDocManager::kyDocManager();
  QvDocArx document;
  KyDbDatabase loose;
  EXPECT_EQ(manager.document(document.DataBase()), document.KyApDoc());
  EXPECT_EQ(manager.document(&loose), nullptr);
  EXPECT_EQ(manager.document(nullptr), nullptr);
  EXPECT_EQ(manager.curDocument(), nullptr);

  document.KyApDoc()->setFileName("a.qvweb");
  EXPECT_STREQ(document.KyApDoc()->fileName(), "a.qvweb");
  document.KyApDoc()->setFileName(nullptr);
  EXPECT_STREQ(document.KyApDoc()->fileName(), "");

  // Double quotes come back as single ones.
  manager.setCommandReturn("{\"a\":\"b\"}");
  EXPECT_EQ(manager.getCommandReturn(), "{'a':'b'}");
}

TEST(DocumentManager, TheEditOfAViewportGoesWithItsDocument) {
  QvDocArx document;
  const KyApDocument* application = document.KyApDoc();
  EXPECT_TRUE(hasNoViewPortEdit(application));
  // Asking for the edit creates one, whereas hasNoViewPortEdit only looks. That is why the answer
  // changes on the next line although nothing is being edited.
  EXPECT_FALSE(viewPortEditOf(application)->isEditing);
  EXPECT_FALSE(hasNoViewPortEdit(application));
  KyApDocManager::kyDocManager()->FireDocumentBeDestroyedEvent(document.KyApDoc());
  EXPECT_TRUE(hasNoViewPortEdit(application));
  releaseViewPortEditContainer();
}

}  // namespace
