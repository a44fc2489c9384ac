// The same papers make the same books, in whatever order they are typed, and whatever slips are put right.

#include "cash/months.h"
#include "data/vatmodes.h"
#include "support/agreeing_user.h"

namespace {

/// What a folder of papers tells of a document.
struct Paper {
    // The amount is in the paper's own currency: pay() compares it with "ToPayWaluta" or writes it
    // to "PaidWaluta".
    struct Payment {
        QDate day;
        Currency amount;
        bool isInCash;
    };
    EntryKind kind;
    QString number, buyer;
    QDate day, due;
    int currency;
    Currency rate, net;
    VatRate vat;
    int vatMode;
    std::vector<Payment> payments;
    QString corrects = {}; ///< a purchase; then its VAT is settled as the program proposes it
};

// The random content of the papers is drawn in papers() before anything is typed. What add() and
// pay() draw later can therefore change the way to the books, but not the papers themselves.
struct AnyPapers : Months {
    // Draws twelve documents and then corrective notes for some of the purchases. Numbers must
    // stay unique, since type() and pay() find a document by its number alone.
    std::vector<Paper> papers()
    {
        std::vector<Paper> papers;
        for (int i = 0; i < 12; ++i) {
            const auto kind = number(2) ? EntryKind::Sale : EntryKind::Purchase;
            // The modes on offer depend on the kind, so the kind is drawn first.
            const Choices modes = offeredVatModes(booksOfFirm(), booksOfFirm().method, kind, 2013);
            papers.push_back({.kind = kind,
                              .number = QString("FV %1").arg(i),
                              .buyer = name(),
                              .day = date(),
                              .due = QDate(2013, 4, 1).addDays(i),
                              .currency = number(4) ? zloty : euro,
                              .rate = Currency::fromRaw(41'000 + number(999)),
                              .net = number(6) ? amount() : -amount(),
                              .vat = number(3) ? VatRate::R23 : VatRate::R8,
                              .vatMode = modes[number(int(modes.size()))].code});
            Paper &paper = papers.back();
            // There are none to three payments, and half of them are a share of the net: with net
            // 200 and a draw of 2, three tenths, which is 60. The others have an amount of their
            // own, so together they may fall short of the document or exceed it.
            for (int part = number(4); part > 0; --part)
                paper.payments.push_back(
                    {date(), number(2) ? paper.net.abs().share(1 + number(9), 10, 2) : amount(), number(2) == 0});
        }
        // The loop runs over a copy, because push_back may move the elements of the original. It
        // also keeps the new notes from being corrected in turn.
        for (const Paper &paper : std::vector(papers))
            if (paper.kind == EntryKind::Purchase && paper.net > 10 && number(3) == 0) {
                Paper note = paper;
                note.number = "KOR " + paper.number;
                // A note is never dated before the purchase that it corrects.
                note.day = std::max(paper.day, date());
                // One to five tenths are taken back: net 100 and a draw of 2 give -30.
                note.net = -paper.net.share(1 + number(5), 10, 2);
                note.payments.clear();
                note.corrects = paper.number;
                papers.push_back(note);
            }
        return papers;
    }

    void type(const Paper &paper)
    {
        // What already stands there isn't set again, so typing over a slip touches just the fields
        // that differ.
        const auto fill = [this](const char *column, const QVariant &value) {
            if (entries[column].value() != value)
                entries[column].setValue(value);
        };
        fill("Rodzaj", int(paper.kind));
        fill("Data wpisu", paper.day);
        fill("Nr dowodu", paper.number);
        fill("@IKontrah", contractor(paper.buyer));
        fill("@IWaluta", paper.currency);
        const bool isForeign = paper.currency != zloty;
        if (isForeign) {
            entries["Kurs"] = paper.rate;
            entries["VatInPLN"] = false;
        }
        // A document has one position. When a slip is corrected, the stored position is edited, as
        // a second one would add to the sums.
        positions.isEmpty() ? positions.append() : positions.edit();
        positions["Vat%"] = int(paper.vat);
        positions[isForeign ? "NettoWaluta" : "Netto"] = paper.net;
        positions.post();
        // The corrected purchase must be in the books by now, which the partition in booksOf()
        // ensures.
        if (!paper.corrects.isEmpty()) {
            fill("@KorektaDoI",
                 database().value(R"(SELECT "@I" FROM firm."KSIEGA" WHERE "Nr dowodu"=?1)", {paper.corrects}));
        } else {
            fill("Sposob rozlicz. vat", paper.vatMode);
            if (vatMode(paper.vatMode).date == VatMode::DateOf::Settlement)
                fill("Termin rozlicz. vat", paper.day);
        }
        // Typed after the buyer, the day and the currency, so that the paper's own date is what
        // stands when the document is posted.
        fill("Termin", paper.due);
        entries.post();
    }
    /// Who was tired typed something else first.
    void add(const Paper &paper, bool isTired)
    {
        open();
        entries.append();
        if (isTired) {
            // The slip is posted in full by type() and only then opened again, so whatever
            // followed from it has to be undone by the second typing.
            Paper wrong = paper;
            switch (number(6)) {
            case 0:
                wrong.net = -paper.net;
                break;
            case 1:
                wrong.net = paper.net * 10;
                break;
            case 2:
                // A note keeps the buyer of its purchase; it is then typed twice alike.
                if (paper.corrects.isEmpty())
                    wrong.buyer = name();
                break;
            case 3:
                wrong.day = date();
                break;
            case 4:
                // Swaps the two currencies: zloty + euro - zloty is euro.
                wrong.currency = zloty + euro - paper.currency;
                break;
            case 5:
                // papers() draws only R23 and R8, so this rate always differs.
                wrong.vat = VatRate::R5;
            }
            type(wrong);
            entries.edit();
        }
        type(paper);
    }
    // Pays one open instalment of the document, in cash through a cash item or otherwise in the
    // document's own payment rows. If nothing is open any more, the payment is left out.
    void pay(const Paper &paper, const Paper::Payment &payment)
    {
        const int entry =
            database().value(R"(SELECT "@I" FROM firm."KSIEGA" WHERE "Nr dowodu"=?1)", {paper.number}).toInt();
        const int open = anyOf("PLATNOSC", isOpen + " AND \"@IDoc\"=" + QString::number(entry));
        if (open == 0)
            return;
        if (payment.isInCash) {
            const Row row = storedRows("PLATNOSC", R"("@I"=?1)", {open})[0];
            // A cash payment is cut to what is still due: 150 for an instalment of 100 pays 100.
            // The other branch writes the amount uncut.
            item(
                {.report = m_report,
                 .kind = row["Rodzaj"].asInteger() == 0 ? CashItemKind::Receipt : CashItemKind::Payment,
                 .date = payment.day.startOfDay(),
                 .contractor = contractor(paper.buyer),
                 .settlementCurrency = paper.currency,
                 .payments = {{.payment = open, .amount = std::min(payment.amount, row["ToPayWaluta"].asCurrency())}}});
            return;
        }
        ASSERT_TRUE(goTo(entry));
        entries.edit();
        QzTable &rows = payments.tblPlatnosc;
        ASSERT_TRUE(rows.Locate("@I", {open}));
        rows.edit();
        rows["PaidWaluta"] = payment.amount;
        rows["Data"] = payment.day;
        rows.post();
        entries.post();
    }
};

/// The books of these papers, typed as they lie, mixed up, or by somebody tired.
enum class Typist { Orderly, Mixed, Tired };
std::string booksOf(int seed, Typist typist)
{
    // TestBody is pure virtual in a gtest fixture, so it needs a body before books can be made
    // outside a running test.
    struct Books : AnyPapers {
        void TestBody() override { }
    } books;
    const AgreeingUser user;
    // Seeded just before the papers are drawn, so one seed gives the same papers to each typist;
    // the shuffling draws its numbers afterwards.
    books.m_random.seed(unsigned(seed));
    std::vector<Paper> papers = books.papers();
    if (typist == Typist::Mixed)
        std::ranges::shuffle(papers, books.m_random);
    // Notes go behind the documents that they may correct, and otherwise the order stays as it
    // was.
    std::ranges::stable_partition(papers, [](const Paper &paper) { return paper.corrects.isEmpty(); });
    for (const Paper &paper : papers) {
        books.add(paper, typist == Typist::Tired);
        if (typist != Typist::Mixed)
            for (const Paper::Payment &payment : paper.payments)
                books.pay(paper, payment);
    }
    // Here payment starts when the last document is typed, and in another order of documents. The
    // payments of one paper still keep their order.
    if (typist == Typist::Mixed) {
        std::ranges::shuffle(papers, books.m_random);
        for (const Paper &paper : papers)
            for (const Paper::Payment &payment : paper.payments)
                books.pay(paper, payment);
    }
    return books.everything() + "declarations:\n" + books.declarations();
}

struct AnyOrder : testing::TestWithParam<int> { };

} // namespace

// The orderly books are the measure for both others, so a failure shows which typist went astray.
TEST_P(AnyOrder, GivesTheSameBooks)
{
    const std::string books = booksOf(GetParam(), Typist::Orderly);
    EXPECT_EQ(booksOf(GetParam(), Typist::Mixed), books);
    EXPECT_EQ(booksOf(GetParam(), Typist::Tired), books);
}

// The end of the range is excluded: three stories run the seeds 1, 2 and 3.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyOrder, testing::Range(1, 1 + stories()));
