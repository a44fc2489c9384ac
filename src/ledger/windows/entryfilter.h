#pragma once

#include "engine/table.h"

class QWidget;
class TLForm;

/// Which entries the ledger's list shows: the properties "Rodzaj wpisu", "Kontrahent", "Kasa/Bank" … of its window.
class EntryFilter {
public:
    explicit EntryFilter(bool withVat);
    ~EntryFilter();

    void addTo(TLForm &window);
    void read(const QString &section); ///< from the user's settings; what no longer exists is left out
    void write(const QString &section);
    void offer(); ///< before the properties dialog …
    void giveUp(); ///< … and when it was cancelled

    QString text(); ///< for `PropertiesFilter`, without the description
    QString description() const;
    QStringList shown() const; ///< for the status line, one for each property, "" where it isn't used
    /// Lifts what would hide this entry; whether anything did.
    bool liftFor(const Dataset &entry);

private:
    bool isUsed(const char *field) const { return !m_row[field].isNull(); }

    MemoryTable m_row; ///< one row: what is asked for; null asks for nothing
    DataSource m_source;
    QWidget *m_cash = nullptr; ///< asks for what was booked in cash and bank reports
    bool m_withVat;
};
