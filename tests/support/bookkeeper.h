/*
 * Plays random bookkeeping against the ledger tables and checks what remains. Each call of work()
 * begins, edits or deletes one entry, changes its details a few times, then posts or cancels.
 * Subclasses follow the story through the hooks. The net sum noted in an entry when it is stored
 * is what expectAgreement() later compares with its positions.
 */
#pragma once

#include "support/agreement.h"
#include <gtest/gtest.h>
#include <random>

/// Types, corrects and deletes entries as they come. What goes wrong he cancels, as when somebody else has the entry.
class Bookkeeper {
public:
    explicit Bookkeeper(unsigned seed) : m_random(seed)
    {
        m_entries.EnsureOpen();
        m_entries.BeforePostConfirmation = m_entries.BeforeCancelConfirmation = false;
        m_positions.BeforeDeleteConfirmation = false;
    }

    virtual ~Bookkeeper() = default;
    Bookkeeper(const Bookkeeper &) = delete;
    Bookkeeper &operator=(const Bookkeeper &) = delete;

    void work()
    {
        try {
            const int what = below(10);
            // Three draws of ten begin an entry, and so does an empty table. One deletes, but only
            // above 20 records; otherwise it edits like the other six.
            if (what < 3 || m_entries.isEmpty())
                begin();
            else if (!choose())
                return;
            else if (what == 3 && m_entries.recordCount() > 20)
                return remove();
            else
                m_entries.edit();
            done();
            for (int changes = 1 + below(4); changes > 0; --changes) {
                change();
                done();
            }
            below(4) == 0 ? m_entries.cancel() : store();
        } catch (const Error &error) {
            refused(error);
            m_entries.cancel();
        }
    }

protected:
    // Comes before the post or the removal. If that throws an Error, refused() follows instead of
    // stored(), so a subclass must not take the entry as stored yet.
    virtual void storing(QzTable &) { } ///< this entry, or deleting it
    virtual void stored() { }
    virtual void done() { } ///< with one action of several
    virtual void refused(const Error &) { }

private:
    int below(int end) { return int(m_random() % unsigned(end)); }
    // Braces evaluate from left to right, so the month is drawn before the day and a seed repeats
    // its draws. Day 28 exists in February too.
    QDate day() { return {2014, 1 + below(3), 1 + below(28)}; }
    Currency amount() { return Currency::fromGrosze(1 + below(1'000'000)); }

    void begin()
    {
        m_entries.append();
        m_entries["Rodzaj"] = int(below(2) == 0 ? EntryKind::Sale : EntryKind::Purchase);
        m_entries["Data wpisu"] = day();
        m_entries["@IKontrah"] = 7;
        addPosition();
    }
    bool choose()
    {
        m_entries.refresh();
        m_entries.first();
        m_entries.moveBy(below(std::max(m_entries.recordCount(), 1)));
        return !m_entries.isEmpty();
    }
    void addPosition()
    {
        m_positions.append();
        m_positions["Netto"] = amount();
        m_positions.post();
    }
    void change()
    {
        QzTable &payments = dataModule<TdtmPlatnosc>().tblPlatnosc;
        switch (below(5)) {
        case 0:
            return addPosition();
        case 1:
            m_positions.edit();
            m_positions["Brutto"] = amount();
            return m_positions.post();
        case 2:
            // The last position stays, so that later changes still have one to edit.
            if (m_positions.recordCount() > 1)
                m_positions.remove();
            return;
        case 3:
            m_entries["Data wpisu"] = day();
            return;
        default:
            payments.edit();
            payments["Paid"] = amount();
            return payments.post();
        }
    }
    /// With a sum that the entry alone has: it tells whether its details are of the same time.
    void store()
    {
        // Noted in grosze: positions of 12.34 and 1.00 give "1334". The sum is read from the
        // database, so the positions must be posted before this.
        m_entries["Uwagi"] = database()
                                 .value(R"(SELECT round(100*sum("Netto")) FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1)",
                                        {m_entries["@I"].value()})
                                 .toString();
        storing(m_entries);
        m_entries.post();
        stored();
    }
    void remove()
    {
        storing(m_entries);
        m_entries.remove();
        stored();
    }

    std::mt19937 m_random;
    TdtmKsiega &m_ledger = dataModule<TdtmKsiega>();
    // Both references come from m_ledger, which must stay declared before them.
    QzTable &m_entries = m_ledger.tblKsiega, &m_positions = m_ledger.tblKsgPoz;
};

/// The books agree with themselves, and each entry with the sum that was noted in it.
inline void expectAgreement()
{
    EXPECT_EQ(disagreements(), QStringList());
    for (const auto &[entry, noted, sum] : rowsOf<int, QString, Currency>(
             R"(SELECT "@I","Uwagi",(SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=k."@I")
                FROM firm."KSIEGA" k)"))
        EXPECT_EQ(Currency::fromGrosze(noted.toLongLong()), sum) << entry;
}
