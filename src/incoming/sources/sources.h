#pragma once

#include "base/codepages.h"
#include "incoming/importtext.h"
#include <functional>

class Dataset;

// The programs whose exports can be read. Each converter only fills documents; `writeImportText` makes the import text
// of them, and everything that follows is the same for all.
//
// What is wrong with a file stops its conversion with an `Error` that names the place. What concerns one document is
// noted, and the document is left out or goes on.

struct Conversion {
    std::vector<ImportDocument> documents;
    QStringList warnings, errors; ///< to be shown
    QStringList notes; ///< the same when all is done
    ImportTextStyle style;
};

/// "Konwersja przerwana na linii nr 2. Błąd: …"
[[noreturn]] void stopConversion(int place, const QString &reason);
/// An amount with a point, as these programs write it; nothing when the text is none.
std::optional<Currency> plainAmount(const QString &text);
/// The lines that hold something. Throws when the last one isn't finished.
QStringList filledLines(const QByteArray &file, CodePage page);

// A file that ended too early, or was damaged, isn't converted as if it were whole.

[[noreturn]] void refuseCutFile();
/// Throws unless the file ends with a line break.
void requireEnd(const QByteArray &file);
/// Stops unless net and VAT make the gross amount; lines are rounded by themselves, so a grosz may be missing.
void requireSum(int place, Currency net, Currency vat, Currency gross);

// --- Subiekt

struct SubiektChoices {
    bool costs = false; ///< purchases are other costs, not goods
    bool eventIsItem = false; ///< what happened is called as the last item of the document
};
CodePage codePageOfSubiekt(const QByteArray &file); ///< as its first lines say
/// `agree` is asked with what the file says about itself.
Conversion convertSubiekt(const QByteArray &file, const SubiektChoices &choices,
                          const std::function<bool(const QString &question)> &agree);

// --- Kamsoft (Apteka)

/// The records of a dBase file. `hasForm`: whether the program knows a form of payment.
Conversion convertPharmacy(Dataset &records, const std::function<bool(const QString &name)> &hasForm);

// --- ProfiPIEK

Conversion convertProfiPiek(const QByteArray &documents, const QByteArray &positions);

// --- Comarch Klasyka

Conversion convertComarch(const QByteArray &file);
