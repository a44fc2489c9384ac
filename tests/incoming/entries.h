/*
 * Turns one stored ledger entry into tab-separated lines of text, together with its contractor,
 * positions, VAT rows and payments. The constructor reads the entry's row and finds out whether
 * its contractor is new; lines() queries the other tables when it is called, so they show the
 * state of that moment. Objects that share a set of known contractors have to be made in the order
 * of the documents, since each adds its own contractor and the next is judged by it.
 */
#pragma once

#include "base/countries.h"
#include "contractors/kdm.h"
#include "currencies/currencies.h"
#include "entries/storedrows.h"
#include "incoming/importresults.h"
#include "ledger/dtmksiega.h"

/// What the books say of one imported document, a line for each part of it, as the samples write it.
class WrittenEntry {
public:
    /// `known`: contractors that were there before the document; its own is added.
    WrittenEntry(int entry, QSet<int> &known)
        : m_row(storedRows("KSIEGA", R"("@I"=?1)", {entry}).value(0)), m_id(entry),
          m_new(!known.contains(m_row["@IKontrah"].asInteger()))
    {
        // Must stay after the initialisers: m_new asks the set before this contractor is in it,
        // otherwise nobody would ever be new.
        known.insert(m_row["@IKontrah"].asInteger());
    }

    // The order is fixed: entry, contractor, positions, VAT, payments. lists goes into the last
    // field of the entry line.
    QStringList lines(int document, const QStringList &lists) const
    {
        QStringList lines{entryLine(lists), contractorLine()};
        for (const StoredPosition &stored : positionsOf(m_id))
            lines << positionLine(stored.position);
        for (const VatRow &row : vatRowsOf(m_id))
            lines << vatLine(row);
        // Sorted by key, because SQL promises no order without it and the lines would not be
        // comparable.
        for (const Row &row : storedRows("PLATNOSC", R"("@IDoc"=?1 ORDER BY "@I")", {m_id}))
            lines << paymentLine(row);
        // The document's number goes in front, then empty fields at the end are dropped. Empty
        // fields in the middle keep their tabs, so the columns stay in place.
        for (QString &line : lines) {
            line = QString::number(document) + '\t' + line;
            while (line.endsWith('\t'))
                line.chop(1);
        }
        return lines;
    }

private:
    // NULL becomes an empty field.
    static QString date(const RowValue &value)
    {
        return value.isNull() ? QString() : value.asDate().toString(Qt::ISODate);
    }
    static QString yes(const RowValue &value) { return value.asBoolean() ? "yes" : "no"; }
    static QString name(const QString &sql, int id) { return database().value(sql, {id}).toString(); }
    static QString codeOf(int currency) { return dataModule<TdtmWaluty>().CodeOf(currency); }
    bool isPurchaseEntry() const { return isPurchase(EntryKind(m_row["Rodzaj"].asInteger())); }

    QString entryLine(const QStringList &lists) const
    {
        // A positive key points to the table of events; otherwise the text stands in the entry
        // itself.
        const int event = m_row["@IZdarzenie1"].asInteger();
        // A rate of exactly 1 is written with two decimals, others with four.
        const Currency rate = m_row["Kurs"].asCurrency();
        return QStringList{
            "entry",
            entryKindName(EntryKind(m_row["Rodzaj"].asInteger())),
            date(m_row["Data wpisu"]),
            date(m_row["Data wystawienia"]),
            date(m_row["Data otrzym./sprzed."]),
            date(m_row["Data sprzedazy"]),
            date(m_row["Termin"]),
            m_row["Nr dowodu"].asString(),
            event > 0 ? name(R"(SELECT "Zdarzenie" FROM firm."ZDARZEN" WHERE "@I"=?1)", event)
                      : m_row["Zdarzenie2"].asString(),
            codeOf(m_row["@IWaluta"].asInteger()),
            rate.toString(rate == 1 ? 2 : 4),
            m_row["Kwota brutto"].asCurrency().toString(),
            yes(m_row["NabywcaPodatnikiem"]),
            yes(m_row["Paragon_fiskalny"]),
            name(R"(SELECT "Nr dowodu" FROM firm."KSIEGA" WHERE "@I"=?1)", m_row["@KorektaDoI"].asInteger()),
            lists.join(", ")}
            .join('\t');
    }

    QString contractorLine() const
    {
        // The address has a table and a key of its own, so name and street come from there, while
        // short name, nip and remarks come from the contractor.
        const Row who = storedRows("KONTRAH", R"("@I"=?1)", {m_row["@IKontrah"].value()}).value(0);
        const Row address = storedRows("KONTRADR", R"("@I"=?1)", {m_row["@IKontrAdr"].value()}).value(0);
        // A line break becomes a backslash and an n, as a real one would split the record in two.
        const auto inOneLine = [](const RowValue &text) { return text.asString().replace("\r\n", "\\n"); };
        const int country = who["Kraj"].asInteger();
        return QStringList{
            "contractor",           who["Skrot"].asString(),    m_new ? "yes" : "no",
            who["Nip"].asString(),  inOneLine(address["Dane"]), country > 0 ? QString::number(country) : QString(),
            inOneLine(who["Uwagi"])}
            .join('\t');
    }

    QString positionLine(const Position &p) const
    {
        // Foreign amounts are written only for entries in a foreign currency, and the purpose only
        // for purchases. Elsewhere the fields stay empty but keep their place.
        const bool foreign = isForeignCurrency(m_row["@IWaluta"].asInteger());
        // The contract is looked up for the entry and not for this position: the lowest key among
        // its positions counts, so all position lines of an entry show the same one.
        return QStringList{"position",
                           QString::number(p.column),
                           p.net.toString(),
                           vatRateTexts[std::size_t(p.rate)],
                           p.vat.toString(),
                           p.gross.toString(),
                           isPurchaseEntry() ? purposeName(p.purpose) : "",
                           foreign ? p.netForeign.toString() : "",
                           foreign ? p.grossForeign.toString() : "",
                           name(R"(SELECT "Kontrakt" FROM firm."KNTRKTKS" WHERE "@I"=
                                   (SELECT min("@IKontrakt") FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1))",
                                m_id)}
            .join('\t');
    }

    static QString vatLine(const VatRow &row)
    {
        // The kind's number is the index, so the order here must follow the enum, and a new kind
        // needs a text here.
        static constexpr const char *kinds[]{"zakup", "sprzedaż", "zakup śr.trw."};
        return QStringList{"vat",
                           kinds[int(row.group.kind)],
                           vatRateTexts[std::size_t(row.group.rate)],
                           row.group.purpose ? purposeName(*row.group.purpose) : "",
                           row.amounts.net.toString(),
                           row.amounts.vat.toString(),
                           row.amounts.gross.toString(),
                           row.date.toString(Qt::ISODate)}
            .join('\t');
    }

    static QString paymentLine(const Row &row)
    {
        // Kind 0 keeps its sign and others are turned round: 100 to pay is written as 100 or as
        // -100. The paid amount further on keeps its sign in both cases.
        const Currency toPay = row["ToPayWaluta"].asCurrency();
        return QStringList{"payment",
                           (row["Rodzaj"].asInteger() == 0 ? toPay : -toPay).toString(),
                           codeOf(row["@IWalutaToPay"].asInteger()),
                           date(row["Termin"]),
                           name(R"(SELECT "Forma" FROM bin."FORMA" WHERE "@I"=?1)", row["@IForma"].asInteger()),
                           row["PaidWaluta"].asCurrency().toString(),
                           date(row["Data"]),
                           row["KP"].asString()}
            .join('\t');
    }

    // Has to be declared before m_new, whose initialiser reads the contractor from it.
    Row m_row;
    int m_id;
    bool m_new;
};
