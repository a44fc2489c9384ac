#pragma once

#include "internal/document.h"
#include <functional>

/// An internal document that the program makes: monthly summaries, write-offs, costs of vehicles.
struct InternalDocument {
    InternalKind kind = InternalKind::Ordinary;
    QDate date{}; ///< decides its number, too
    int event = 0; ///< "@IZdarzenie1", see `eventNamed`
    QString description{}; ///< "Zdarzenie2", such as `forPeriod`
    QString content{}; ///< "Tresc"
    QDate from{}, to{}; ///< the period that it covers, where a second one for these days is refused
    std::vector<InternalPosition> positions{};
};

struct StoredInternalDocument {
    int id = 0;
    QString number; ///< "7/2014"
};

/// The economic event of that text, in any case; a new one when there is none. Events may lie in another file, so ask
/// for it before a transaction.
int eventNamed(const QString &text);

/// Stores a new document with the next number of its year. Asks and warns nothing; throws in a closed period. `link`
/// writes what names the document, all or nothing with it. May run inside the caller's transaction:
///
///     const int event = eventNamed("Amortyzacja środków trwałych");
///     const auto stored = storeInternalDocument(
///         {.kind = InternalKind::Depreciation, .date = date, .event = event, .positions = {{13, amount, name}}},
///         [&](const StoredInternalDocument &document) { … updateRow("AMORTST", id, {{"@I_NR_DOWODU", document.id}});
///         });
///
/// When the document is deleted, `releaseLinks` (links.h) takes these back: each kind has its line there.
StoredInternalDocument storeInternalDocument(const InternalDocument &document,
                                             const std::function<void(const StoredInternalDocument &)> &link = {});
