// An asset on its way through the books: bought, listed, written off, booked, corrected, sold. Where closing the
// owner's tax has no question, the year's costs are what the asset lost, and nobody paid for it twice.

#include "assets/srdm.h"
#include "core/typedrows.h"
#include "internal/generated.h"
#include "internal/ksdm.h"
#include "internal/posting.h"
#include "pit/closing.h"
#include "support/assetstories.h"
#include "support/booksfixture.h"
#include "support/day.h"
#include "support/stories.h"
#include <QRegularExpression>
#include <random>

namespace {

/// Agrees to everything.
struct Agreeing : Messages {
    // Takes over the messages as soon as it exists and keeps whoever had them, so that the
    // destructor can hand them back. Two of these must therefore end in the reverse order of their
    // start.
    Agreeing() : before(setMessages(this)) { }
    ~Agreeing() override { setMessages(before); }

    void error(const QString &text, const QString &) override { told << "E " + text; }
    void warning(const QString &text, const QString &) override { told << "W " + text; }
    void info(const QString &text, const QString &) override { told << "I " + text; }
    void detailError(const QString &text, const QString &, bool) override { told << "D " + text; }
    // The answer is Yes whatever default the caller proposes. The question goes into told, so the
    // story of a failing run shows which questions steered it.
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        told << "? " + question;
        return Answer::Yes;
    }
    CondReply conditional(const QString &text, CondKind) override
    {
        told << "C " + text;
        return {Answer::Yes, false};
    }
    void beep() override { }

    Messages *before;
    QStringList told;
};

struct AnyAsset : BooksTest, testing::WithParamInterface<int> {
    // The options and rows are stored before open() and before the tables are opened. Owner 1 has
    // the whole of the firm's income, and TaxYear is later made for that same number. Group 491,
    // with its rate of 30, is what buy() and list() give to their assets.
    AnyAsset()
    {
        setFirm("OdpisWMiesiacuLikwidacji", 1);
        setFirm("@STAutoNrEwid", 1);
        for (
            const char *sql : {
                R"(INSERT INTO bin."RKST"("@I","@I_GRUPY","@I_PODGRUPY","@RODZAJ","Rodzaj","Stawka%")
                    VALUES(491,4,9,1,'Zespoły komputerowe',30))",
                R"(DELETE FROM bin."PARAM")",
                R"(INSERT INTO bin."PARAM"("@I","Od","procent1","prog1","prog2") VALUES(1,'2010-01-01',18,85528,1000000))",
                R"(INSERT INTO bin."OWNERS"("@I","Nazwisko","Imię","Ograniczenie_podatku") VALUES(1,'Żak','Jan',2))",
                R"(INSERT INTO bin."PRZYCH"("@I","@IOwner","@IFirma") VALUES(1,1,1))",
                R"(INSERT INTO bin."UDZIAL"("@I","@IPrzych","Od","Udzial") VALUES(1,1,'2013-01-01',100))",
            })
            storeUncounted(sql);
        // The work date is the last day of the year in which the steps happen. HonestYear moves it
        // to the end of each month instead.
        WorkDates dates = session().dates();
        dates.date = {2014, 12, 31};
        session().setDates(dates);
        open();
        entries.BeforeDeleteConfirmation = false;
        for (QzTable *table : module.tables()) {
            table->BeforePostConfirmation = table->BeforeDeleteConfirmation = false;
            table->EnsureOpen();
        }
        documents.BeforeDeleteConfirmation = false;
        documents.EnsureOpen();
    }
    // Gives 0 to end - 1, so end must be above zero. The numbers of mt19937 are fixed by the
    // standard, and a plain remainder keeps them the same with any library, which a standard
    // distribution doesn't promise.
    int below(int end) { return int(random() % unsigned(end)); }
    // Both months are included: someDay(1, 6) draws January to June. The day stops at 28, so it
    // exists in February too. Braces are evaluated from left to right, so the month is drawn
    // before the day and a seed repeats the same dates.
    QDate someDay(int from = 1, int to = 12) { return {2014, from + below(to - from + 1), 1 + below(28)}; }
    // The list must not be empty, or below() would divide by zero. The result refers into the list
    // and lives no longer than it does.
    template <class T> const T &oneOf(const std::vector<T> &all) { return all[std::size_t(below(int(all.size())))]; }

    // One invoice with a single position in the column of fixed assets. The position is posted
    // before its entry. Afterwards entries still stands on the new invoice, which is how buy()
    // learns its number.
    void addPurchase(QDate date, Currency net, int corrects = 0)
    {
        begin(EntryKind::Purchase, date);
        // Set for credit notes only. anyPurchase() takes an empty or zero value as the sign of an
        // original invoice, so a correction is never corrected itself.
        if (corrects != 0)
            entries["@KorektaDoI"] = corrects;
        positions.append();
        positions["Kolumna"] = fixedAssetColumn;
        positions["Netto"] = net;
        positions.post();
        entries.post();
    }
    // The invoice and the asset get the same day and the same value. From here on, each step that
    // changes one amount has to change the other, because the test compares their sums at the end.
    void buy()
    {
        const QDate date = someDay(1, 6);
        // From 4000 to 9900 in whole hundreds: a draw of 59 gives 4000 + 5900.
        const Currency net = 4000 + 100 * below(60);
        addPurchase(date, net);
        purchases.push_back(entries["@I"].asInteger());
        assets.append();
        assets["Nazwa"] = QString("Maszyna %1").arg(purchases.size());
        assets["@I_KST"] = 491;
        assets["Data przyjecia"] = date;
        assets["Wartosc poczatkowa"] = net;
        // One asset in five is written off at once. The others keep the method that a new row
        // comes with.
        if (below(5) == 0)
            assets["Metoda"] = int(DepreciationMethod::OneOff);
        assets.post();
        takeInvoice(purchases.back());
    }
    // Only the invoice is written here, while correctValue() and mayLose() read the asset from the
    // same row. So assets must stand on the right asset when this is called, as it does just after
    // assets.post().
    void takeInvoice(int entry)
    {
        module.tblDokST.append();
        module.tblDokST["@I_KSIEGI"] = entry;
        module.tblDokST.post();
    }
    /// The value of the asset follows its invoice by an operation, as far as it isn't written off.
    void correctValue(int entry, Currency change)
    {
        assets.refresh();
        // min() makes one row of however many assets took the invoice, so there is always
        // something to dereference. With two assets the one with the lower number is chosen.
        const int asset =
            std::get<0>(*rowOf<int>(R"(SELECT min("@I_ST") FROM firm."DOKST" WHERE "@I_KSIEGI"=?1)", {entry}));
        // A failure leaves only this method, and the step that called it goes on.
        ASSERT_TRUE(assets.Locate("@I", {asset}));
        operations.append();
        operations["Rodzaj"] = int(OperationKind::Correction);
        // The correction may come neither before the first open day nor before the latest
        // operation. With 1 May open and an operation on 12 June, it is dated 12 June. last()
        // needs at least one operation in the asset's book.
        operations["Data"] = std::max(firstOpenDay(asset), AssetBook(asset).operations(TaxTrack).last().date);
        operations["Wartosc"] = change;
        operations.post();
    }
    // Something must remain of the asset: to take 300 off, its book value has to be above 300, and
    // exactly 300 is refused. For a rise the callers pass a negative amount, so a rise of 200 only
    // asks for a value above -200.
    bool mayLose(int entry, Currency amount) const
    {
        return hasRows(R"(firm."DOKST" AS d JOIN firm."ST" AS s ON s."@I"=d."@I_ST"
                          WHERE d."@I_KSIEGI"=?1 AND s."Wartosc ksiegowa P">?2)",
                       {entry, QVariant::fromValue(amount)});
    }
    // The table is read again first, since booking a document adds entries without going through
    // it. False means that the entry is gone.
    bool goTo(int entry)
    {
        entries.refresh();
        return entries.Locate("@I", {entry});
    }
    // An empty table ends here, before below() could be asked for a number under zero rows.
    // Otherwise the move of 0 to count - 1 rows from the first one can reach any asset.
    bool goToAsset()
    {
        assets.refresh();
        if (assets.isEmpty())
            return false;
        assets.first();
        assets.moveBy(below(assets.recordCount()));
        return true;
    }
    void bookAll()
    {
        // A document without an entry has null or 0 here, so calling this again books nothing
        // twice. The numbers are all read before the first booking changes the column they are
        // chosen by.
        for (const auto &[id] : rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW" WHERE coalesce("@I_KSIEGI",0)=0)"))
            bookInternalDocument(id);
    }
    // Replaces the document that holds an asset's remaining value, instead of adding a second one.
    // A rest of zero only clears away the old document, which is what bookRests() relies on when a
    // sale was undone. Assets must stand on the asset in question, as the date is read from it.
    void bookRest(const QString &name, Currency rest)
    {
        // The document may have been deleted by another step in the meantime. Then the query gives
        // no row, Locate() finds nothing, and only the note in rests is dropped.
        if (const auto before = rests.find(name); before != rests.end()) {
            const auto entry = rowOf<int>(R"(SELECT "@I_KSIEGI" FROM firm."DOWWEW" WHERE "@I"=?1)", {before->second});
            if (entry && std::get<0>(*entry) > 0 && goTo(std::get<0>(*entry)))
                entries.remove();
            documents.refresh();
            if (documents.Locate("@I", {before->second}))
                documents.remove();
            // Erased only now, because the iterator is used up to the line before.
            rests.erase(before);
        }
        if (rest > 0)
            rests[name] = storeInternalDocument(
                              {.date = assets["Data likwidacji"].asDate(), .positions = {{otherCostsColumn, rest}}})
                              .id;
        // This books whatever is still unbooked, not just the document made above.
        bookAll();
    }
    void addSale(QDate date, Currency price)
    {
        begin(EntryKind::Sale, date);
        positions.append();
        positions["Kolumna"] = otherRevenueColumn;
        positions["Netto"] = price;
        positions.post();
        entries.post();
    }
    void sell()
    {
        if (!goToAsset() || !assets["Data likwidacji"].isNull())
            return;
        // The later of two days: the first one still open for this asset and one drawn from June
        // to December. If the write-offs already reach the end of the year, the open day falls
        // into the next one and nothing is sold.
        const QDate date = std::max(firstOpenDay(assets["@I"].asInteger()), someDay(6));
        if (date.year() != 2014)
            return;
        const Currency price = 500 + 10 * below(200);
        operations.append();
        operations["Rodzaj"] = int(OperationKind::Sale);
        operations["Data"] = date;
        operations["WartoscSprz"] = price;
        operations.post();
        // The same day and price as in the operation, so that the books show the revenue the asset
        // was sold for.
        addSale(date, price);
        // Posting the operation changes the asset's own row, and bookRest() reads the day of
        // disposal from it.
        assets.refresh();
        if (const auto rest = restOfAsset(assets["@I"].asInteger()))
            bookRest(assets["Skrot"].asString(), *rest);
    }
    void improve()
    {
        if (!goToAsset() || !assets["Data likwidacji"].isNull())
            return;
        const int asset = assets["@I"].asInteger();
        const QDate date = std::max(firstOpenDay(asset), someDay(3));
        if (date.year() != 2014)
            return;
        const Currency net = 3600 + 100 * below(30);
        addPurchase(date, net);
        // The asset is looked up again after the refresh, since the operation below belongs to
        // whichever asset is current.
        assets.refresh();
        assets.Locate("@I", {asset});
        operations.append();
        operations["Rodzaj"] = int(OperationKind::Improvement);
        operations["Data"] = date;
        operations["Wartosc"] = net;
        operations.post();
    }
    void changeImprovement()
    {
        if (!goToAsset() || !operations.Locate("Rodzaj", {int(OperationKind::Improvement)}))
            return;
        operations.edit();
        // Moves the day by -50 to +49, so it may land in a month already written off or outside
        // the year: 12 January less 50 days is 23 November. A refusal is caught by the test and
        // becomes part of the story. The purchase keeps its own day.
        operations["Data"] = operations["Data"].asDate().addDays(below(100) - 50);
        operations.post();
    }
    void changeDisposal()
    {
        if (!goToAsset() || assets["Data likwidacji"].isNull())
            return;
        // For an asset that is gone, its last operation is taken to be the disposal.
        operations.last();
        // Half of the time the asset comes back. The document with its rest stays for now, and
        // bookRests() clears it at the end.
        if (below(2) == 0)
            return operations.remove();
        operations.edit();
        operations["Data"] = operations["Data"].asDate().addDays(below(100) - 50);
        operations.post();
    }
    /// One whose asset is still there; 0 for none.
    int anyPurchase()
    {
        // EXISTS gives an invoice once even if several assets took it. A join would repeat it and
        // make it likelier to be drawn.
        const auto all = rowsOf<int>(R"(SELECT k."@I" FROM firm."KSIEGA" AS k WHERE coalesce(k."@KorektaDoI",0)=0
            AND EXISTS(SELECT 1 FROM firm."DOKST" AS d JOIN firm."ST" AS s ON s."@I"=d."@I_ST"
                       WHERE d."@I_KSIEGI"=k."@I" AND s."Data likwidacji" IS NULL))");
        return all.empty() ? 0 : std::get<0>(oneOf(all));
    }
    int anyBookedEntry()
    {
        const auto entriesOfDocuments = rowsOf<int>(R"(SELECT "@I_KSIEGI" FROM firm."DOWWEW" WHERE "@I_KSIEGI">0)");
        return entriesOfDocuments.empty() ? 0 : std::get<0>(oneOf(entriesOfDocuments));
    }

    // One random thing happens to the books. Steps that find nothing suitable return quietly, and
    // refusals leave as an Error for the test to catch.
    void step()
    {
        // The number picks both the name and the case, so a new kind needs a name in the same
        // place and a higher bound here. Writing off has three places out of fourteen and is three
        // times as likely as the others.
        const int kind = below(14);
        static constexpr const char *names[]{
            "buy",  "write off", "write off", "write off", "book",    "unbook",           "delete it",
            "undo", "invoice",   "credit",    "sell",      "improve", "move improvement", "disposal"};
        did = names[kind];
        switch (kind) {
        case 0:
            // The test buys one asset before the first step, so at most two more come from here.
            return purchases.size() < 3 ? buy() : void();
        case 1:
        case 2:
        case 3:
            return module.writeOffMonth(assets, {2014, 1 + below(12)}, WriteOffDocuments(below(3)));
        case 4:
            return bookAll();
        case 5:
            // Only the entry goes. The internal document stays, unlike in the next case, which
            // deletes the document itself.
            if (const int entry = anyBookedEntry(); entry > 0 && goTo(entry))
                entries.remove();
            return;
        case 6:
            documents.refresh();
            if (documents.isEmpty())
                return;
            documents.first();
            documents.moveBy(below(documents.recordCount()));
            return documents.remove();
        case 7:
            return module.UndoMonthWriteOffs(assets, {2014, 1 + below(12)}, BothTracks);
        case 8:
            if (const int purchase = anyPurchase(); purchase > 0 && goTo(purchase)) {
                // From -500 to 500 in hundreds: a draw of 2 gives -300. A draw of 5 gives zero and
                // nothing is done.
                const Currency change = 100 * (below(11) - 5);
                // Asked before anything is typed. An invoice that was lowered while its asset kept
                // the old value would upset the comparison of what was paid with what the assets
                // are worth.
                if (change.isZero() || !mayLose(purchase, -change))
                    return;
                entries.edit();
                positions.first();
                positions.edit();
                positions["Netto"] = positions["Netto"].asCurrency() + change;
                positions.post();
                entries.post();
                correctValue(purchase, change);
            }
            return;
        case 9:
            if (const int purchase = anyPurchase(); purchase > 0) {
                // A credit note takes 100 to 500 off. It is an entry of its own with a negative
                // amount, while the invoice keeps its sum.
                const Currency change = -100 * (1 + below(5));
                if (!mayLose(purchase, -change))
                    return;
                addPurchase(someDay(3), change, purchase);
                correctValue(purchase, change);
            }
            return;
        case 10:
            return sell();
        case 11:
            return improve();
        case 12:
            return changeImprovement();
        default:
            return changeDisposal();
        }
    }
    /// What closing the year asks about assets and internal documents.
    QString questions() const
    {
        TaxYear year(1, TaxKind::Pit5, 2014);
        year.gather();
        // Keeps only what is said about internal documents and depreciation write-offs. Other gaps
        // in these small books would otherwise fail the test.
        static const QRegularExpression ofAssets("dowodów wewnętrznych|odpisów amortyzacyjnych");
        return lacksOfBooks(year, {2014, 11}).filter(ofAssets).join('\n');
    }

    /// Documents whose write-offs were taken back since, so that they are made again.
    void deleteOutdatedDocuments()
    {
        // A document's amount is negative, so without its sign it should equal the write-offs that
        // name it. One of -120.50 whose write-offs now come to 100 leaves 20.50 and is deleted; at
        // 120.50 it leaves 0 and stays. Without any write-offs the sum is null and counts as 0.
        // Rounding to two places drops the remains of floating point.
        for (const auto &[id, entry] : rowsOf<int, int>(
                 R"(SELECT d."@I",coalesce(d."@I_KSIEGI",0) FROM firm."DOWWEW" AS d
                    WHERE d."Rodzaj"=2 AND round(-d."Kwota"-coalesce((SELECT sum(a."Amortyzacja P")
                      FROM firm."AMORTST" AS a WHERE a."@I_NR_DOWODU"=d."@I"),0),2)<>0)")) {
            if (entry > 0 && goTo(entry))
                entries.remove();
            documents.refresh();
            if (documents.Locate("@I", {id}))
                documents.remove();
        }
    }

    /// What no write-off takes of sold assets. Documents that had it may be deleted.
    void bookRests()
    {
        // Goes through all assets, not only the sold ones: where restOfAsset() has no value the
        // rest is zero, and a document left over from an undone sale disappears. Locate() also
        // puts assets on the row from which bookRest() takes the date.
        for (const auto &[id, name] : rowsOf<int, QString>(R"(SELECT "@I","Skrot" FROM firm."ST")"))
            if (assets.Locate("@I", {id}))
                bookRest(name, restOfAsset(id).value_or(Currency()));
    }

    // SQL gives null for a sum over no rows, which becomes 0 here.
    static Currency sum(const QString &sql) { return Currency::fromDouble(database().value(sql).toDouble()); }

    // The seed is the number of the test, so running a failed number again repeats its whole
    // story.
    std::mt19937 random{unsigned(GetParam())};
    // Made before the body of the constructor runs, so it already answers while the tables are
    // opened.
    Agreeing user;
    std::vector<int> purchases;
    std::map<QString, int> rests; ///< by assets: internal documents with what no write-off takes
    QString did;
    TSrDM &module = dataModule<TSrDM>();
    QzTable &assets = module.tblST, &operations = module.tblOperacST;
    QzTable &documents = dataModule<TKsDM>().tblDowWew;
};

} // namespace

TEST_P(AnyAsset, CostsWhatItLostOrIsAskedAbout)
{
    // Bought outside the loop, so that the first steps have an asset to work on.
    buy();
    QString story;
    for (int i = 0; i < 25; ++i) {
        user.told.clear();
        try {
            step();
        } catch (const Error &refused) {
            user.told << "! " + refused.message;
        }
        // A refused step can leave a row half typed, and the next step would stumble over it.
        // Operations are cancelled before their asset and positions before their entry.
        for (QzTable *table : {&operations, &assets, &positions, &entries, &documents})
            if (table->isEditing())
                table->cancel();
        story += did + ": " + user.told.join(" | ").replace('\r', ' ') + '\n';
    }
    QString asked;
    // The first round always runs, and further ones only while something is asked, up to three in
    // all.
    for (int round = 0; round < 3 && (round == 0 || !asked.isEmpty()); ++round) {
        user.told.clear();
        try {
            // The order matters: outdated documents go first, so that writing off December makes
            // them again with the right amounts. Booking comes last and takes in what the steps
            // before it made.
            deleteOutdatedDocuments();
            bookRests();
            module.writeOffMonth(assets, {2014, 12}, WriteOffDocuments::Joint);
            bookAll();
        } catch (const Error &refused) {
            user.told << "! " + refused.message;
        }
        asked = questions();
        story += "end: " + user.told.join(" | ").replace('\r', ' ') + "\n asked: " + asked + '\n';
    }
    // Doesn't end the test, so the sums below are still compared and a failure shows them too.
    EXPECT_EQ(asked, "") << story;
    const Currency costs = sum(R"(SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "Kolumna"=13)"),
                   written = sum(R"(SELECT sum("Amortyzacja P") FROM firm."AMORTST" WHERE "Rok"=2014)");
    Currency rest;
    for (const auto &[id] : rowsOf<int>(R"(SELECT "@I" FROM firm."ST")"))
        rest += restOfAsset(id).value_or(Currency());
    // The costs must be the year's write-offs plus what was left of disposed assets. An amount
    // booked twice makes the left side larger, a forgotten one smaller. While a question is still
    // open a difference is allowed, as the owner has been told.
    EXPECT_TRUE(costs == written + rest || !asked.isEmpty())
        << costs.toString() << " instead of " << written.toString() << " + " << rest.toString() << '\n'
        << story << stored(R"(SELECT "Nr dowodu","Data","Kwota","@I_KSIEGI" FROM firm."DOWWEW" ORDER BY "@I")");
    // What was paid for those that are there is what they were worth.
    const Currency paid = sum(R"(SELECT sum("Netto") FROM firm."KSIEGPOZ" WHERE "Kolumna"=18)"),
                   worth = sum(R"(SELECT sum("Wartosc zaktualizowana P") FROM firm."ST")");
    // For example, an invoice of 5000, a credit note of 200 and an improvement of 3600 make 8400
    // on both sides. Write-offs don't matter here, since this is the value before them.
    EXPECT_EQ(paid, worth) << story;
}

// Range() leaves out its end, so the seeds run from 1 to the number that stories() returns.
INSTANTIATE_TEST_SUITE_P(Any, AnyAsset, testing::Range(1, 1 + stories(39)));

namespace {

/// Everything is typed in its month, and rightly: with and without documents, with VAT that isn't deducted, several
/// assets of one invoice, or one of two.
struct HonestYear : AnyAsset {
    // The test counts this up, and day() and goToUsed() follow it.
    int month = 1;

    QDate day() { return {2014, month, 1 + below(28)}; }
    // One invoice with a position for each amount, all with the same purpose.
    void buyFor(QDate date, const std::vector<Currency> &nets, Purpose purpose = Purpose::So)
    {
        begin(EntryKind::Purchase, date);
        for (const Currency net : nets) {
            positions.append();
            positions["Kolumna"] = fixedAssetColumn;
            positions["Netto"] = net;
            positions["Cel"] = int(purpose);
            positions.post();
        }
        entries.post();
    }
    // Unlike buy(), this doesn't tie the asset to an invoice. Only the "joined by hand" case does
    // so afterwards.
    void list(QDate date, Currency value)
    {
        assets.append();
        assets["Nazwa"] = QString("Maszyna %1").arg(++count);
        assets["@I_KST"] = 491;
        assets["Data przyjecia"] = date;
        assets["Wartosc poczatkowa"] = value;
        assets["Metoda"] = int(below(6) == 0 ? DepreciationMethod::OneOff : DepreciationMethod::StraightLine);
        assets.post();
    }
    // Looks for an asset that is still there and was taken into use before this month. It draws
    // five times at most, so it may miss one that exists; the caller then just skips the event.
    bool goToUsed()
    {
        for (int i = 0; i < 5; ++i)
            if (goToAsset() && assets["Data likwidacji"].isNull()
                && assets["Data przyjecia"].asDate() < QDate(2014, month, 1))
                return true;
        return false;
    }
    void dispose(OperationKind kind)
    {
        if (!goToUsed())
            return;
        const QDate date = day();
        const Currency price = 500 + 10 * below(200);
        operations.append();
        operations["Rodzaj"] = int(kind);
        operations["Data"] = date;
        // Half of the sales are typed with 23% added, so 1000 becomes 1230, while the entry below
        // always has the net price. Both ways of typing must close without a question.
        if (kind == OperationKind::Sale)
            operations["WartoscSprz"] = below(2) ? price : price + price.share(23, 100, 2);
        operations.post();
        if (kind == OperationKind::Sale)
            addSale(date, price);
        assets.refresh();
        const Currency rest = restOfAsset(assets["@I"].asInteger()).value_or(Currency());
        // Only a sale gets a document for what was left. It isn't booked here but by bookAll() at
        // the end of the month.
        if (rest > 0 && kind == OperationKind::Sale)
            storeInternalDocument({.date = date, .positions = {{otherCostsColumn, rest}}});
    }
    void happen()
    {
        const QDate date = day();
        // The first amount is 3600 to 9590, the second 150 to 1040. Both are drawn for each event,
        // even if it uses neither.
        const Currency net = 3600 + 10 * below(600), other = 150 + 10 * below(90);
        const int kind = below(14);
        static constexpr const char *names[]{"one",         "not deducted", "two invoices", "two assets",    "improved",
                                             "credit note", "sold",         "scrapped",     "given away",    "a cost",
                                             "a sale",      "a car",        "listed first", "joined by hand"};
        did = names[kind];
        switch (kind) {
        case 0:
            buyFor(date, {net});
            return list(date, net);
        case 1:
            buyFor(date, {net}, Purpose::Bo);
            // VAT that isn't deducted belongs to the asset's value: 4000 net makes 4920.
            return list(date, net + net.share(23, 100, 2));
        case 2:
            buyFor(date, {net});
            buyFor(date, {other});
            return list(date, net + other);
        case 3:
            // Two positions of one invoice become two assets, each with the value of its own
            // position.
            buyFor(date, {net, other});
            list(date, net);
            return list(date, other);
        case 4:
            if (!goToUsed())
                return;
            buyFor(date, {other});
            operations.append();
            operations["Rodzaj"] = int(OperationKind::Improvement);
            operations["Data"] = date;
            operations["Wartosc"] = other;
            return operations.post();
        case 5:
            // The credit note takes exactly 100, so the asset must have more than that left.
            if (const int purchase = anyPurchase(); purchase > 0 && mayLose(purchase, 100)) {
                addPurchase(date, -100, purchase);
                correctValue(purchase, -100);
            }
            return;
        case 6:
            return dispose(OperationKind::Sale);
        case 7:
            return dispose(OperationKind::Liquidation);
        case 8:
            return dispose(OperationKind::Transfer);
        case 9:
            add(EntryKind::Purchase, date, net);
            return;
        case 10:
            add(EntryKind::Sale, date, net);
            return;
        case 11:
            begin(EntryKind::Purchase, date);
            ledger.positions.addCar({.purchase = true, .net = 40000, .vat = 9200, .deducted = 4600}, 0, 0);
            entries.post();
            // The net price and the half of the VAT that wasn't deducted: 40000 + 9200 - 4600 =
            // 44600.
            return list(date, 44600);
        case 12:
            // The asset is there before its invoice, in contrast to the other cases.
            list(date, net);
            return buyFor(date, {net});
        default:
            buyFor(date, {net});
            list(date, net);
            // entries still stands on the invoice posted by buyFor(), as list() doesn't touch it.
            takeInvoice(entries["@I"].asInteger());
        }
    }
    int count = 0;
};

} // namespace

TEST_P(HonestYear, ClosesWithoutAQuestion)
{
    QString story;
    for (; month <= 12; ++month) {
        WorkDates dates = session().dates();
        // The last day of the month, found as the day before the next month begins: for February,
        // 1 March less a day is the 28th.
        dates.date = QDate(2014, month, 1).addMonths(1).addDays(-1);
        session().setDates(dates);
        for (int i = below(4); i > 0; --i) {
            user.told.clear();
            try {
                happen();
            } catch (const Error &refused) {
                user.told << "! " + refused.message;
            }
            for (QzTable *table : {&operations, &assets, &positions, &entries})
                if (table->isEditing())
                    table->cancel();
            story += QString("%1 %2: ").arg(month).arg(did) + user.told.join(" | ").replace('\r', ' ') + '\n';
        }
        // Write-offs make the documents, bookAll() enters them, and only then is the month asked
        // about. Asking earlier would report documents that are merely waiting.
        module.writeOffMonth(assets, {2014, month}, WriteOffDocuments::Joint);
        bookAll();
        TaxYear year(1, TaxKind::Pit5, 2014);
        year.gather();
        // The rows count from 0, so January is row 0. The pattern drops doubts about a month that
        // isn't closed, because the test doesn't close any.
        const QStringList asked = doubtsBeforeClosing(year, TaxKind::Pit5, year.rows()[std::size_t(month - 1)])
                                      .filter(QRegularExpression("^(?!.*niezamknięty w)."));
        // Stops at the first month with a question, so the story ends with what led to it.
        ASSERT_EQ(asked.join('|'), "") << story;
    }
}

INSTANTIATE_TEST_SUITE_P(Any, HonestYear, testing::Range(1, 1 + stories(19)));
