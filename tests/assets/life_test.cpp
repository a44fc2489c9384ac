// Whatever happens to an asset, and in whatever order: what its write-offs and its rest bring into the costs is what it
// was worth.

#include "assets/assets.h"
#include "core/typedrows.h"
#include "internal/ksdm.h"
#include "support/assetstories.h"
#include "support/stories.h"
#include <random>

using enum OperationKind;

namespace {

/// Agrees to everything but what would leave a cost in a document, and reads what he is told.
struct Bookkeeper : Messages {
    Bookkeeper() : before(setMessages(this)) { }
    ~Bookkeeper() override { setMessages(before); }

    void error(const QString &text, const QString &) override { told += text; }
    void warning(const QString &text, const QString &) override { told += text; }
    void info(const QString &text, const QString &) override { told += text; }
    void detailError(const QString &text, const QString &, bool) override { told += text; }
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        told += question;
        return question.contains("nie spowoduje modyfikacji") && !leavesDocuments ? Answer::No : Answer::Yes;
    }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes, false}; }
    void beep() override { }

    Messages *before;
    QStringList told; ///< and asked
    bool leavesDocuments = false; ///< when he takes write-offs back
};

struct AssetLife : Assets, testing::WithParamInterface<int> {
    AssetLife()
    {
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Rozchod") VALUES(1,'2013-01-02',5))");
        documentsOfMonths.EnsureOpen();
    }

    int below(int limit) { return int(random() % unsigned(limit)); }
    int assetId() const { return assets["@I"].asInteger(); }
    std::optional<Currency> rest() const { return restOfAsset(assetId()); }
    /// Mostly after everything else.
    QDate someDay()
    {
        const AssetBook book(assetId());
        return std::max(firstOpenDay(assetId()), book.operations(TaxTrack).last().date).addDays(below(60) - 3);
    }

    void buy()
    {
        assets.append();
        assets["Nazwa"] = "Prasa";
        assets["@I_KST"] = 741;
        assets["Wartosc poczatkowa"] = 10000 + below(9000);
        assets["Oddzielna amortyzacja"] = below(3) == 0;
        for (const char *track : {"", " P"}) {
            assets[QString("Stawka %") + track] = 20 + below(100);
            assets[QString("Metoda") + track] = 1 + below(2);
            assets[QString("Wspolczynnik") + track] = 2;
            assets[QString("Odpisy") + track] = below(3);
        }
        assets.post();
        operations.edit();
        operations["Amortyzacja"] = operations["Amortyzacja P"] = takenOver;
        operations.post();
    }

    /// As the help says: first the documents, then the write-offs.
    void takeBack(TRokMiesiac month)
    {
        for (const auto &[document] :
             rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW" WHERE "Data">=?1)", {month.firstDayDate()})) {
            documentsOfMonths.refresh();
            documentsOfMonths.Locate("@I", {document});
            documentsOfMonths.remove();
        }
        module.UndoMonthWriteOffs(assets, month, BothTracks);
    }

    /// The next run offers what lost its document.
    void deleteDocument()
    {
        documentsOfMonths.refresh();
        if (documentsOfMonths.isEmpty())
            return;
        documentsOfMonths.first();
        documentsOfMonths.moveBy(below(documentsOfMonths.recordCount()));
        documentsOfMonths.remove();
    }

    void changeValue()
    {
        operations.append();
        operations["Rodzaj"] = int(below(2) == 0 ? Improvement : Correction);
        operations["Data"] = someDay();
        operations["Wartosc"] = below(3000) - 1000;
        if (assets["Oddzielna amortyzacja"].asBoolean())
            operations["Wartosc P"] = operations["Wartosc"];
        operations["Stawka %"] = 10 + below(100);
        operations.post();
    }

    void dispose()
    {
        if (rest())
            return;
        operations.append();
        operations["Rodzaj"] = int(Liquidation) + below(3);
        operations["Data"] = someDay();
        operations.post();
    }

    void changeDisposal()
    {
        operations.last();
        if (!rest() || !isDisposal(OperationKind(operations["Rodzaj"].asInteger())))
            return;
        if (below(2) == 0)
            return operations.remove();
        operations.edit();
        operations["Data"] = operations["Data"].asDate().addDays(below(100) - 50);
        operations.post();
    }

    void typeMonth()
    {
        months.refresh();
        months.first();
        months.moveBy(below(std::min(months.recordCount(), 24)));
        if (!AssetBook(assetId()).hasLater({months["Rok"].asInteger(), months["Miesiac"].asInteger() - 1}, BothTracks))
            typeInto(below(2) == 0 ? "Plan" : "Amortyzacja", below(4) == 0 ? QVariant() : QVariant(below(1500)));
    }

    void step()
    {
        const int kind = below(8);
        did = std::array{"write off", "write off", "take back", "value", "dispose", "disposal", "delete", "type"}[kind];
        const TRokMiesiac open = TRokMiesiac::of(std::max(firstOpenDay(assetId()), day("31.1.2014")));
        switch (kind) {
        case 0:
        case 1:
            return module.writeOffMonth(assets, TRokMiesiac::of(open.LastDayDate().addDays(1 + below(70))),
                                        WriteOffDocuments(below(3)));
        case 2:
            return takeBack(TRokMiesiac::of(open.firstDayDate().addDays(-below(70))));
        case 3:
            return changeValue();
        case 4:
            return dispose();
        case 5:
            return changeDisposal();
        case 6:
            return deleteDocument();
        default:
            return typeMonth();
        }
    }

    static std::string stored(const QString &sql)
    {
        QString text;
        for (const QVariantList &row : database().select(sql)) {
            for (const QVariant &value : row)
                text += value.toString() + ' ';
            text += '\n';
        }
        return text.toStdString();
    }

    QString did;
    std::mt19937 random{unsigned(GetParam())};
    Bookkeeper bookkeeper;
    QzTable &documentsOfMonths = dataModule<TKsDM>().tblDowWew;
    const Currency takenOver = below(2) * 4000; ///< written off by a former owner
};

} // namespace

TEST_P(AssetLife, CostsWhatItWasWorth)
{
    buy();
    QString story;
    for (int i = 0; i < 40; ++i) {
        bookkeeper.told.clear();
        try {
            step();
        } catch (const Error &refused) {
            bookkeeper.told += "! " + refused.message;
        }
        for (QzTable *table : {&operations, &months, &assets})
            if (table->isEditing())
                table->cancel();
        story += QString("%1 %2 %3\n").arg(did, rest() ? rest()->toString() : "-", bookkeeper.told.join('|'));
    }
    for (int attempts = 0; !rest() && attempts < 20; ++attempts)
        try {
            dispose();
        } catch (const Error &) {
            operations.cancel();
        }
    ASSERT_TRUE(rest()) << story;
    module.writeOffMonth(assets, TRokMiesiac::of(assets["Data likwidacji"].asDate()), WriteOffDocuments::Joint);
    const auto booked = database().value(R"(SELECT -sum("Kwota") FROM firm."DOWWEW")").toDouble();
    EXPECT_EQ(Currency::fromDouble(booked) + *rest() + takenOver, assets["Wartosc zaktualizowana P"].asCurrency())
        << story
        << stored(R"(SELECT "Rok","Miesiac","Plan P","Amortyzacja P","Nr dowodu","Amortyzacja" FROM firm."AMORTST")")
        << '\n'
        << stored(R"(SELECT "Nr dowodu","Data","Kwota" FROM firm."DOWWEW")") << '\n'
        << stored(R"(SELECT "Data","Rodzaj","Wartosc","Wartosc P","Stawka %","Stawka % P" FROM firm."OPERACST")");
}

TEST_P(AssetLife, GoesWithAWordOfWhatItsDocumentsStillHold)
{
    buy();
    for (int i = 0; i < 10; ++i) {
        try {
            step();
        } catch (const Error &) {
        }
        for (QzTable *table : {&operations, &months, &assets})
            if (table->isEditing())
                table->cancel();
    }
    bookkeeper.leavesDocuments = true;
    module.UndoMonthWriteOffs(assets, {2014, 1}, BothTracks);
    bookkeeper.told.clear();
    assets.remove();
    const int documents = database().value(R"(SELECT count(*) FROM firm."DOWWEW")").toInt();
    EXPECT_EQ(bookkeeper.told.join('|').toStdString(),
              documents == 0 ? ""
                             : "Dla środka Prasa utworzono " + std::to_string(documents)
                      + " dowodów wewnętrznych z odpisami. Na pewno usunąć?");
}

INSTANTIATE_TEST_SUITE_P(Any, AssetLife, testing::Range(1, 1 + stories(30)));
