#pragma once

#include "journal.h"
#include "ledger/dtmksiega.h"
#include <functional>
#include <random>

/// Who sits at a station of an office: types documents of 1 to 40 positions, corrects and deletes his own and his
/// neighbours', pays, and looks at lists. Like a person he presses OK again when something is refused, and in the end
/// gives up and types the document anew.
class Typist {
public:
    Typist(Journal &journal, const QString &name, unsigned seed);

    void work(); ///< at one document, with the pause after it

private:
    int below(int end) { return int(m_random() % unsigned(end)); }
    void rest(int from, int to); ///< milliseconds, in which the program does what it does by itself
    /// False when the program refused it; then the user was told why.
    bool click(const char *kind, const std::function<void()> &action);
    bool untilItWorks(const char *kind, const std::function<void()> &action);

    void open(const char *list);
    QStringList shown(); ///< the positions in the window
    Currency amount() { return Currency::fromGrosze(100 + below(500'000)); }
    void typeDocument();
    bool type(const QString &number, const QList<Currency> &positions, EntryKind kind, QDate day);
    bool typePosition(Currency net);
    bool choose(); ///< a document that is near the new ones
    void correct();
    void correctPosition();
    void remove();
    void pay();
    void look();
    bool store(QStringList expected);
    SeenDocument current();

    Journal &m_journal;
    const QString m_name;
    std::mt19937 m_random;
    int m_typed; ///< no number comes twice, also after a kill
    TdtmKsiega &m_ledger = dataModule<TdtmKsiega>();
    QzTable &m_entries = m_ledger.tblKsiega, &m_positions = m_ledger.tblKsgPoz;
};
