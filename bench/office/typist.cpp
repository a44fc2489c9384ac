/*
 * Plays a person at a station: work() draws a task, carries it out on the ledger's tables and
 * pauses. Whatever he does to the program goes through click(), which shows errors to the user,
 * notes the time taken and answers whether it worked; the callers then repeat, cancel or give up.
 * A change to a document is announced to the journal before it is sent, and its outcome is noted
 * after. The methods share the current row and the editing state of m_entries and m_positions, so
 * each task has to leave no document in editing.
 */
#include "typist.h"

#include "cash/booking.h"
#include "core/exceptions.h"
#include "core/session.h"
#include "payments/dtmplatnosc.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlform.h"
#include <QApplication>
#include <QEventLoop>
#include <QTimer>

// Numbering goes on from the length of the journal, which outlives a killed program, while a count
// in memory doesn't.
Typist::Typist(Journal &journal, const QString &name, unsigned seed)
    : m_journal(journal), m_name(name), m_random(seed), m_typed(journal.lines())
{
    for (QzTable *table : m_ledger.tables()) {
        table->EnsureOpen();
        // A question would wait for an answer that nobody gives.
        table->BeforePostConfirmation = table->BeforeCancelConfirmation = table->BeforeDeleteConfirmation = false;
    }
    open("actKsiega");
}

void Typist::open(const char *list)
{
    // A modal window runs its own event loop inside open(), so click() wouldn't come back. The
    // timer fires in that loop and closes the window, if it is the one that belongs to this list.
    QTimer reader; // a declaration keeps whoever opened it until it is closed
    QObject::connect(&reader, &QTimer::timeout, [=] {
        QWidget *declaration = QApplication::activeModalWidget();
        if (declaration && declaration == WindowRegistry::instance().window(list))
            declaration->close();
    });
    reader.start(10);
    click("another list", [=] {
        if (!WindowRegistry::instance().isOpen(list)) // else it would close
            WindowRegistry::instance().open(list);
    });
}

void Typist::rest(int from, int to)
{
    // From from to to-1, so to has to be the greater.
    const int wanted = from + below(to - from);
    const double begun = now();
    QEventLoop loop;
    QTimer::singleShot(wanted, &loop, &QEventLoop::quit);
    loop.exec();
    // Only the overrun is a wait: when 1,500 ms are wanted and the loop comes back after 1,800,
    // then 0.3 s are noted, in which something held the program up.
    m_journal.waited("between two clicks", begun + wanted / 1e3, now());
}

bool Typist::click(const char *kind, const std::function<void()> &action)
{
    const double begun = now();
    bool isDone = false;
    // An exception skips the last line of the lambda, so isDone stays false.
    showErrors([&] {
        action();
        isDone = true;
    });
    // What the action left in the event queue belongs to the time that the user waits.
    QApplication::processEvents();
    m_journal.waited(kind, begun, now());
    return isDone;
}

bool Typist::untilItWorks(const char *kind, const std::function<void()> &action)
{
    // At most five times, with a pause after each refusal. The action has to bear being repeated
    // from a half-done state.
    for (int tries = 0; tries < 5; ++tries) {
        if (click(kind, action))
            return true;
        rest(1'000, 2'000);
    }
    return false;
}

void Typist::work()
{
    // Of 100 tasks about 50 type, 20 correct, 12 delete, 10 pay and 8 look.
    const int what = below(100);
    if (what < 50)
        typeDocument();
    else if (what < 70)
        correct();
    else if (what < 82)
        remove();
    else if (what < 92)
        pay();
    else
        look();
    rest(1'000, 3'000);
}

QStringList Typist::shown()
{
    QStringList amounts;
    for (int row = 0; row < m_positions.recordCount(); ++row) {
        const RowPeek peek(m_positions, row);
        amounts << m_positions["Netto"].asCurrency().toString();
    }
    // Sorted as text, as in store() and in the stored documents, so that the order of rows makes
    // no difference.
    amounts.sort();
    return amounts;
}

SeenDocument Typist::current()
{
    // Without positions; store() adds them, and a deletion needs none.
    return {session().firm().number, m_entries["@I"].asInteger(), m_entries["Nr dowodu"].asString(), {}};
}

/// Most are short. He types what was refused once more, under the same number.
void Typist::typeDocument()
{
    const QString number = "FV " + m_name + '/' + QString::number(++m_typed);
    QList<Currency> positions;
    // One in four has 1 to 40 positions, the others 1 to 8.
    for (int count = below(4) == 0 ? 1 + below(40) : 1 + below(8); count > 0; --count)
        positions << amount();
    const EntryKind kinds[]{EntryKind::Sale, EntryKind::Sale, EntryKind::Purchase, EntryKind::EuAcquisition};
    const EntryKind kind = kinds[below(4)];
    // Three in four fall on the 25th to the 31st, the rest on any day of March.
    const QDate day(2014, 3, below(4) == 0 ? 1 + below(31) : 25 + below(7));
    for (int tries = 0; tries < 4 && !type(number, positions, kind, day); ++tries)
        rest(1'000, 2'000);
}

/// False when it has to be typed anew.
bool Typist::type(const QString &number, const QList<Currency> &positions, EntryKind kind, QDate day)
{
    const bool isBegun = click("new document", [&] {
        m_entries.append();
        m_entries["Rodzaj"] = int(kind);
        m_entries["Data wpisu"] = day;
        m_entries["Nr dowodu"] = number;
        m_entries["@IKontrah"] = 1 + below(50);
        if (kind == EntryKind::EuAcquisition)
            m_entries["FWew"] = true;
    });
    QStringList typed;
    bool isWhole = isBegun;
    for (const Currency net : positions) {
        // After the first position that fails for good the rest are not tried.
        isWhole = isWhole && typePosition(net);
        typed << net.toString();
    }
    // One in 15 is dropped on purpose. True, because it must not be typed again.
    if (isWhole && below(15) == 0) { // a colleague has it already
        click("Esc", [&] { m_entries.cancel(); });
        return true;
    }
    if (isWhole && store(typed))
        return true;
    // The row may have been appended although a later field was refused; it has to go before the
    // next try appends another.
    if (m_entries.isEditing())
        untilItWorks("Esc", [&] { m_entries.cancel(); });
    return false;
}

bool Typist::typePosition(Currency net)
{
    rest(50, 300);
    return untilItWorks("position", [&] {
        // A refused post leaves the row in editing. Appending again would give the document a
        // second position for the same amount.
        if (!m_positions.isEditing())
            m_positions.append();
        m_positions["Netto"] = net;
        m_positions.post();
    });
}

/// OK, and again where it is refused. What the window shows must be what he typed.
bool Typist::store(QStringList expected)
{
    expected.sort();
    // Each try has a mark of its own, so that the journal can tell a refused one from the one that
    // was stored.
    for (int tries = 0; tries < 5 && m_entries.isEditing(); ++tries) {
        SeenDocument document = current();
        document.positions = shown();
        if (document.positions != expected)
            m_journal.told("The window shows " + document.positions.join(' ') + " in place of " + expected.join(' '));
        // Before the click: if the program is killed during it, the attempt stands in the journal
        // without an outcome.
        const QString mark = m_journal.tries(document);
        if (click("OK", [&] {
                // Saved with the document, so the books themselves show which attempt they come
                // from.
                m_entries["Zdarzenie2"] = mark;
                m_entries.post();
            })) {
            m_journal.isStored(mark);
            return true;
        }
        m_journal.isRefused(mark);
        rest(1'000, 2'000);
    }
    return false;
}

bool Typist::choose()
{
    return click("choose",
                 [&] {
                     m_entries.last();
                     // Up to 39 rows back from the last. All stations choose there, so they meet
                     // on the same documents. The inner max keeps below() from 0 when the list is
                     // empty.
                     m_entries.moveBy(-below(std::min(40, std::max(m_entries.recordCount(), 1))));
                 })
        && !m_entries.isEmpty();
}

void Typist::correct()
{
    if (!choose() || !click("F6", [&] { m_entries.edit(); }))
        return;
    bool isWhole = true;
    // The document stays in editing during these pauses, which gives the neighbours time to touch
    // it too.
    for (int changes = 1 + below(4); changes > 0 && isWhole; --changes) {
        rest(200, 1'000);
        isWhole = click("correction", [&] { correctPosition(); });
    }
    // One in eight is given up unsaved. The order counts: store() is reached only when the
    // corrections went through and he still wants them.
    if (!isWhole || below(8) == 0 || !store(shown()))
        untilItWorks("Esc", [&] {
            if (m_entries.isEditing())
                m_entries.cancel();
        });
}

void Typist::correctPosition()
{
    const int count = m_positions.recordCount();
    m_positions.first();
    m_positions.moveBy(below(std::max(count, 1)));
    const int what = below(4);
    // The last position is never removed, as a document without any is a fault in the verdict.
    // With a single one this draw edits it instead.
    if (what == 0 && count > 1)
        return m_positions.remove();
    if (what == 1 || count == 0)
        m_positions.append();
    else
        m_positions.edit();
    m_positions["Netto"] = amount();
    m_positions.post();
}

void Typist::remove()
{
    if (!choose())
        return;
    // Read before the deletion, after which the current row is no longer this document.
    SeenDocument document = current();
    document.isDeleted = true;
    const QString mark = m_journal.tries(document);
    click("Delete", [&] { m_entries.remove(); }) ? m_journal.isStored(mark) : m_journal.isRefused(mark);
}

/// By the firm's cash desk, or as an amount typed into the document.
void Typist::pay()
{
    if (!choose())
        return;
    const int document = m_entries["@I"].asInteger();
    // One in three is paid within the document, which is then stored like a correction, with a
    // mark.
    if (below(3) == 0) {
        if (!click("F6", [&] { m_entries.edit(); }))
            return;
        const bool isTyped = click("payment", [&] {
            QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
            payments.EnsureOpen();
            payments.edit();
            payments["Paid"] = payments["ToPay"].asCurrency();
            payments.post();
        });
        if (!isTyped || !store(shown()))
            untilItWorks("Esc", [&] {
                if (m_entries.isEditing())
                    m_entries.cancel();
            });
        return;
    }
    // Stays 0 when the document has no open payment; then nothing is noted.
    int item = 0;
    // The journal hears of the receipt only when the click succeeded, because the verdict demands
    // each one that is noted.
    if (click("cash desk",
              [&] {
                  const QVariant open = database().value(
                      R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc"=?1 AND coalesce("@IKP",0)=0
                   AND coalesce("Paid",0)=0 ORDER BY "@I")",
                      {document});
                  const QVariant report = database().value(R"(SELECT max("@I") FROM firm."KASA")");
                  if (!open.isNull())
                      item = bookCashItems({{.report = report.toInt(),
                                             .contractor = m_entries["@IKontrah"].asInteger(),
                                             .payments = {{.payment = open.toInt()}}}})[0];
              })
        && item != 0)
        m_journal.paid(session().firm().number, item);
}

void Typist::look()
{
    const char *lists[]{"actKontrahenci", "actKasaBank", "actVat7"};
    open(lists[below(3)]);
    rest(500, 2'000);
    open("actKsiega");
    click("Ctrl+F5", [&] { m_entries.refresh(); });
}
