#pragma once

#include "base/row.h"
#include <QList>

class Dataset;

/// What a document takes over from the card of a contractor that is chosen for it.
struct FromCard {
    const char *contractor; ///< the document's column that names him
    const char *column; ///< the document's
    const char *ofCard; ///< the card's; "@IKontrAdr" is the latest version of his address
};

/// A contractor's card, open while a document that names him is being typed. What is corrected there comes into the
/// document where that still has what the card said. What its user typed or chose stays, and what a stored document has
/// kept.
class OpenCard {
public:
    OpenCard(Dataset &document, int contractor, const QList<FromCard> &taken);
    void follow(); ///< once the card was left

private:
    Dataset &m_document;
    int m_contractor;
    QList<FromCard> m_taken;
    Row m_before;
};
