// Whatever a shop sends, late, twice or corrected meanwhile, the books have each of its invoices once, in its last
// state, or the user was told.

#include "incoming/incomingfixture.h"
#include "support/agreeing_user.h"
#include "support/stories.h"
#include <random>

namespace {

// An empty nip means that the buyer has none; putRight() stores it as NULL.
struct Buyer {
    QString shortName, name, street, nip;
};

// The number alone doesn't identify an invoice, since it can start again at 1 in each month. The
// place in m_invoices does, and buyer is likewise a place in m_buyers. The comparison covers all
// fields, so it tells whether two copies hold the same state.
struct Invoice {
    QString number;
    QDate issued, sold;
    int buyer = 0;
    Currency net;
    QString rate;

    bool operator==(const Invoice &) const = default;
};

using File = std::vector<std::pair<int, Invoice>>; ///< with their places among all that the shop has

/// Knows his invoices by heart: he lets in what is new, and keeps out what the books have in another state.
struct ShopsBookkeeper : AgreeingUser {
    // Questions are kept in told whatever the answer is. No is answered only where the question
    // begins with "Te dokumenty" and has one of the known texts in it; everything else gets Yes.
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        told << question;
        const bool isKnown = std::ranges::any_of(known, [&](const QString &text) { return question.contains(text); });
        return question.startsWith("Te dokumenty") && isKnown ? Answer::No : Answer::Yes;
    }
    QStringList told;
    // import() fills this anew for each run with texts like "- 1, ". The dash and the comma belong
    // to the match: without them invoice 1 would be found in a question about invoice 11.
    QStringList known; ///< how the question names invoices that the books have
};

class AnyShop : public IncomingTest, public testing::WithParamInterface<int> {
protected:
    // Draws from 0 to below - 1, so below must be greater than 0. Each call moves m_random on: a
    // call added, removed or moved changes everything that follows for the same seed.
    int number(int below) { return int(m_random() % unsigned(below)); }

    ImportDocument documentOf(const Invoice &invoice) const
    {
        const Buyer &buyer = m_buyers[std::size_t(invoice.buyer)];
        // The rate is text and has to be a plain number here, since toInt() makes 0 of anything
        // else.
        const Currency vat = invoice.net.share(invoice.rate.toInt(), 100, 2);
        ImportDocument document;
        document.kind = EntryKind::Sale;
        document.date = invoice.issued;
        document.other = invoice.sold;
        document.due = invoice.issued.addDays(14);
        document.number = invoice.number;
        document.contractor = {.shortName = buyer.shortName, .name = {buyer.name, buyer.street}, .nip = buyer.nip};
        document.event = "towar";
        document.rows = {
            {.column = "7", .net = invoice.net, .rate = invoice.rate, .vat = vat, .gross = invoice.net + vat}};
        // This buyer's invoices are in euros at a rate of 4, so the foreign amounts are a quarter
        // of the others. It hangs on the short name: when correct() moves an invoice to or from
        // this buyer, its currency changes too.
        if (buyer.shortName == "CAFE") {
            document.currency = "EUR";
            document.rate = {4, invoice.issued.addDays(-1), "1/A"};
            document.rows[0].netForeign = invoice.net.share(1, 4, 2);
            document.rows[0].grossForeign = document.rows[0].gross.share(1, 4, 2);
        }
        return document;
    }

    // Adds 2 to 9 invoices with rising dates. For a count of 4 the days are 7, 14, 21 and 28; the
    // last one is the 28th for any count, which February has too.
    void sell(int month)
    {
        const int count = 2 + number(8);
        for (int i = 1; i <= count; ++i) {
            const QDate day(2024, month, 1 + 27 * i / count);
            // Half of the seeds give numbers with the month in them. The others use plain 1, 2, 3,
            // so the same number comes back in each month and only the date tells the invoices
            // apart.
            m_invoices.push_back({.number = m_named ? QString("FV %1/%2/2024").arg(i).arg(month) : QString::number(i),
                                  .issued = day,
                                  .sold = day,
                                  .buyer = number(int(m_buyers.size())),
                                  .net = Currency(10 + number(500)),
                                  .rate = number(3) ? "23" : "8"});
        }
    }
    // Changes the invoice in place, while files made earlier keep their copies of the old state. A
    // draw may also leave it as it was, for example with the same buyer or a shift of 0 days.
    void correct(Invoice &invoice)
    {
        switch (number(5)) {
        case 0:
            invoice.net = Currency(10 + number(500));
            break;
        case 1:
            invoice.buyer = number(int(m_buyers.size()));
            break;
        case 2:
            // Shifts by up to 4 days either way, perhaps into another month. The earliest day that
            // sell() gives in January is 1 + 27 / 9 = 4, and four days before it would be in
            // December, before the books begin.
            invoice.issued = invoice.sold = std::max(QDate(2024, 1, 1), invoice.issued.addDays(number(9) - 4));
            break;
        case 3:
            invoice.sold = invoice.issued.addDays(-number(9));
            break;
        case 4:
            invoice.rate = invoice.rate == "8" ? "23" : "8";
        }
    }
    // The tenth digit is the weighted sum of the first nine, modulo 11. For 526025027 the sum is
    // 169 and 169 % 11 = 4, so the number ends in 4. A remainder of 10 fits in no digit, so
    // another number is drawn.
    QString validNip()
    {
        const int weights[]{6, 5, 7, 2, 3, 4, 5, 6, 7};
        for (;;) {
            const QString digits = QString::number(100'000'000 + number(800'000'000));
            int sum = 0;
            for (int i = 0; i < 9; ++i)
                sum += weights[i] * digits[i].digitValue();
            if (sum % 11 != 10)
                return digits + QString::number(sum % 11);
        }
    }
    // Does nothing when the second branch meets a buyer who has a nip already. The change shows in
    // whatever documentOf() makes afterwards, old invoices included, but not in a comparison of
    // invoices, which hold only the buyer's place.
    void changeBuyer(Buyer &buyer)
    {
        if (number(2))
            buyer.street = QString("ul. Nowa %1").arg(number(90));
        else if (buyer.nip.isEmpty())
            buyer.nip = validNip();
    }

    /// Imports what the shop had sent, and puts right what is told until all of it is there.
    void import(File left)
    {
        // What was refused and put right goes into the next run. The limit of 9 ends the loop if
        // an invoice is refused again and again, and the check after it then reports the rest.
        for (int run = 0; run < 9 && !left.empty(); ++run) {
            // Only invoices with an entry in the books are named here, so that the answer is No
            // for these and Yes for new ones.
            keeper.known.clear();
            for (const auto &[id, invoice] : left)
                if (m_booked.contains(id))
                    keeper.known << "- " + invoice.number + ", ";
            std::vector<ImportDocument> documents;
            for (const auto &[id, invoice] : left)
                documents.push_back(documentOf(invoice));
            keeper.told.clear();
            read(writeImportText(documents));
            const auto outcomes = intake.results.outcomes;
            // Outcomes are matched with invoices by their place, so the sizes have to agree before
            // the loop. A failed ASSERT leaves only import(); the test itself looks at
            // HasFailure().
            ASSERT_EQ(outcomes.size(), left.size());
            File again;
            for (std::size_t i = 0; i < outcomes.size(); ++i) {
                const auto &[id, invoice] = left[i];
                const DocumentOutcome &outcome = outcomes[i];
                SCOPED_TRACE(invoice.number.toStdString() + " of " + invoice.issued.toString(Qt::ISODate).toStdString()
                             + ", " + m_buyers[std::size_t(invoice.buyer)].name.toStdString());
                switch (outcome.what) {
                case DocumentOutcome::Imported:
                    // An invoice may come in again only after putRight() has deleted its entry and
                    // erased it from m_booked.
                    EXPECT_FALSE(m_booked.contains(id))
                        << "it is there twice now, " << keeper.told.join('\n').toStdString();
                    // Keeps the state that was sent, which may be older than the one in
                    // m_invoices; a later refusal compares the two.
                    m_booked[id] = {outcome.entry, invoice};
                    break;
                case DocumentOutcome::Skipped:
                    // Skipping is right if the books have exactly this state, or if the results
                    // list the invoice as missing. An older state in the books with no such note
                    // fails.
                    EXPECT_TRUE(isBooked(id, invoice) || isTold(invoice)) << "passed over without a word";
                    break;
                case DocumentOutcome::Refused:
                    putRight(id, invoice, outcome.reason);
                    // Sent again only if this is the newest state, its period was not the reason
                    // and the books don't have it. isBooked() has to be asked after putRight(),
                    // which may just have deleted the entry.
                    if (invoice == m_invoices[std::size_t(id)] // else a later file has it
                        && !outcome.reason.startsWith("Dokument z innego") && !isBooked(id, invoice)) // on another card
                        again.push_back(left[i]);
                }
            }
            left = again;
        }
        EXPECT_TRUE(left.empty()) << left.size()
                                  << " never came in: " << (left.empty() ? "" : left[0].second.number.toStdString())
                                  << ", " << keeper.told.join('\n').toStdString();
    }
    bool isBooked(int id, const Invoice &invoice) const
    {
        const auto booked = m_booked.find(id);
        if (booked == m_booked.end())
            return false;
        // This is a copy, so levelling the buyer below leaves m_booked as it is.
        Invoice there = booked->second.second;
        if (invoice.issued < WorkingPeriodBegin() || invoice.issued > WorkingPeriodEnd())
            there.buyer = invoice.buyer; // who may only be called otherwise
        return there == invoice;
    }
    // Number and date together, since plain numbers come back in each month.
    bool isTold(const Invoice &invoice) const
    {
        return std::ranges::any_of(intake.results.missing, [&](const ImportResults::Noted &noted) {
            return noted.number == invoice.number && noted.date == invoice.issued;
        });
    }
    void workIn(QDate begin, QDate end)
    {
        WorkDates dates = session().dates();
        dates.periodBegin = begin;
        dates.periodEnd = end;
        session().setDates(dates);
    }
    // Does what a user would do after reading the reason: nothing for another period, a contractor
    // card for a short name or contractor that wasn't accepted, and deleting the outdated entry
    // where the books have the invoice already.
    void putRight(int id, const Invoice &invoice, const QString &reason)
    {
        if (reason.startsWith("Dokument z innego lub zamkniętego okresu"))
            return; // for later
        if (reason.startsWith("Skrót ") || reason.startsWith("Nie można zatwierdzić kontrahenta")) {
            const Buyer &buyer = m_buyers[std::size_t(invoice.buyer)];
            const QString data = buyer.name + "\r\n" + buyer.street;
            // One card for each buyer, even where short names are the same. A buyer not yet in the
            // map gets 0 here, which stands for no card; the reference then stores the new key in
            // the map.
            int &card = m_cards[invoice.buyer];
            if (card == 0) {
                card = int(database().nextKey(database().firmFolder(), "KONTRAH"));
                storeUncounted(QString(R"(INSERT INTO firm."KONTRAH"("@I","Skrot") VALUES(%1,'K%1'))").arg(card));
            }
            // Runs for an old card too, so a changed street or nip gets there. The last arg() puts
            // in both texts at once, so a percent sign in the first is not taken for a place of
            // the second.
            storeUncounted(QString(R"(UPDATE firm."KONTRAH" SET "Dane"='%2',"Nip"=nullif('%3',''),"Nip1"=nullif('%3','')
                                      WHERE "@I"=%1)")
                               .arg(card)
                               .arg(data, buyer.nip));
        } else if (const auto booked = m_booked.find(id); booked != m_booked.end()) {
            // The books have the newest state and the refused file brings an older one, so the
            // entry must stay.
            if (booked->second.second == m_invoices[std::size_t(id)])
                return; // an old file
            EXPECT_TRUE(reason.startsWith("Księga ma już")) << reason.toStdString();
            // The books have an outdated state. Once entry and record are gone, the newest state
            // can come in with the next run or a later file.
            storeUncounted(QString(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=%1)").arg(booked->second.first));
            m_booked.erase(booked);
        } else {
            EXPECT_TRUE(reason.startsWith("Księga ma już")) << reason.toStdString();
        }
    }

    std::mt19937 m_random{unsigned(GetParam())};
    // Draws from m_random during construction, so it must stay declared after it.
    const bool m_named = number(2) == 0;
    // Three buyers share a short name and have no nip, so only name and street tell them apart.
    std::vector<Buyer> m_buyers{{"KOWALSKI", "Jan Kowalski", "ul. Leśna 1", ""},
                                {"KOWALSKI", "Anna Kowalska", "ul. Polna 2", ""},
                                {"KOWALSKI", "Piotr Kowalski", "ul. Długa 3", ""},
                                {"NOWAK", "Ewa Nowak", "ul. Krótka 4", ""},
                                {"KAWIARNIA", "Kawiarnia Ziarno", "Rynek 5", "5260250274"},
                                {"BAR", "Bar Mleczny", "Rynek 6", ""},
                                {"CAFE", "Café Wien", "Ringstrasse 4", ""}};
    // The place in here is the invoice's id in files and in m_booked, so invoices may be appended
    // and changed but not removed or reordered.
    std::vector<Invoice> m_invoices;
    std::map<int, std::pair<int, Invoice>> m_booked; ///< entry and state, by the invoice
    std::map<int, int> m_cards; ///< typed by hand, by the buyers
    ShopsBookkeeper keeper;
};

} // namespace

TEST_P(AnyShop, HasEachInvoiceOnce)
{
    setFirm("ImportIdent", number(3));
    add(EntryKind::Sale, {2024, 1, 1}, 1); // where the books begin
    std::vector<File> files;
    for (int month = 1; month <= 5; ++month) {
        sell(month);
        for (int i = 0; i < 3; ++i)
            if (number(2))
                correct(m_invoices[std::size_t(number(int(m_invoices.size())))]);
        if (number(3) == 0)
            changeBuyer(m_buyers[std::size_t(number(int(m_buyers.size())))]);
        File file;
        // Reaches back up to 39 days: for March, as far as 22 January. So files overlap and bring
        // earlier invoices again, perhaps corrected.
        const QDate from = QDate(2024, month, 1).addDays(-number(40));
        for (std::size_t i = 0; i < m_invoices.size(); ++i)
            if (m_invoices[i].issued >= from)
                file.emplace_back(int(i), m_invoices[i]);
        files.push_back(file);
        // The file stays in files and is read with those of a later month. If that happens in May,
        // only the import of everything at the end makes up for it.
        if (number(3) == 0)
            continue; // it comes late
        // An older state may now arrive after a newer one.
        std::ranges::shuffle(files, m_random);
        const QDate begin(2024, month, 1);
        // With only this month open, invoices of other months in the file can be refused for their
        // period and have to wait.
        if (number(2))
            workIn(begin, begin.addMonths(1).addDays(-1));
        // The exchange empties files before the loop, so nothing is sent twice by the test itself.
        for (const auto &sent : std::exchange(files, {}))
            import(sent);
        workIn({2024, 1, 1}, {2024, 12, 31});
        if (HasFailure())
            return;
    }
    // With the whole year open, each invoice is sent in its newest state, which brings in what was
    // refused for its period or came late.
    File all;
    for (std::size_t i = 0; i < m_invoices.size(); ++i)
        all.emplace_back(int(i), m_invoices[i]);
    import(all);
    EXPECT_EQ(m_booked.size(), m_invoices.size());
    for (const auto &[id, booked] : m_booked)
        EXPECT_EQ(booked.second.net, m_invoices[std::size_t(id)].net);
    // Nobody's invoices stand on somebody else's card.
    std::map<int, int> cards;
    // The first entry on a card sets its buyer, as emplace() keeps what is there, and later
    // entries on that card must agree. One buyer may still have several cards.
    for (const auto &[id, booked] : m_booked) {
        const int card =
            database().value(R"(SELECT "@IKontrah" FROM firm."KSIEGA" WHERE "@I"=?1)", {booked.first}).toInt();
        const auto [known, isNew] = cards.emplace(card, booked.second.buyer);
        EXPECT_EQ(known->second, booked.second.buyer) << "card " << card;
    }
}

// The end of Range is exclusive: at least 20 seeds, 1 to 20, and more if stories() is greater.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyShop, testing::Range(1, 1 + std::max(20, stories())));
