#pragma once

#include <QList>
#include <QString>
#include <functional>

/// One thing on which the books of the current firm must agree with themselves. Nobody else may be at work while it is
/// checked or mended: an entry being typed disagrees for a while.
struct CoherenceCheck {
    QString name; ///< "NiezgodnyVAT": of its controls, and in the settings
    QString caption; ///< "Rozliczenie VAT niezgodne z dokumentem"
    QString counted; ///< before the number of errors: "Liczba niezgodnych pozycji: "

    /// The SELECT whose rows are the errors, as the user sees them. The first column is the key of what is mended.
    std::function<QString()> errors;
    std::function<bool(int key)> mend; ///< one error, or answers false; not set: `mendAll` does it
    std::function<void()> mendAll; ///< neither set: only the user knows whether a row is right
    QString question; ///< asked before it is mended, where that could hide a loss
    bool isDoubt = false; ///< its rows are unusual and may be right: no error of the books
    QString mending{}; ///< shown meanwhile; "" for "Naprawianie: " and the caption

    bool isMendable() const { return mend || mendAll; }
    int count() const;
    /// Mends what it can and notes what it did, a line for each row of `errors`. False when the user broke it off.
    bool repair(const std::function<void(const QString &row)> &note = [](auto &) {}) const;
};

const QList<CoherenceCheck> &coherenceChecks();
bool booksAgree(); ///< no check finds what it could mend; also where there is no firm

/// What the checks and repairs of the current firm told, the latest last, with who ran them and when.
QString coherenceReportFile();
void addToCoherenceReport(const QStringList &lines);
