// Years of work in a few seconds: whatever is typed, corrected, paid, set off and deleted, in whatever order, the books
// agree, a slip leaves no trace, and closed declarations stay.

#include "cash/anymoney.h"
#include "settlements/items.h"

namespace {

/// Who goes on whenever he is asked, but not where a declaration is closed.
struct CarefulUser : Messages {
    CarefulUser() : m_before(setMessages(this)) { }
    ~CarefulUser() override { setMessages(m_before); }

    void error(const QString &, const QString &) override { }
    void warning(const QString &, const QString &) override { }
    void info(const QString &, const QString &) override { }
    void detailError(const QString &, const QString &, bool) override { }
    Answer confirm(const QString &question, Buttons, Answer) override
    {
        return question.startsWith("Deklaracja") ? Answer::No : Answer::Yes;
    }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes}; }

private:
    Messages *m_before;
};

struct AnyStory : AnyMoney, testing::WithParamInterface<int> {
    AnyStory()
    {
        m_random.seed(unsigned(GetParam()));
        beginWork();
    }

    /// Something else is typed into a document, and then what stood there before, at once or in a second edit.
    void slip()
    {
        const int entry = anyOf("KSIEGA", R"("KasaBank" IS NULL)");
        if (!goTo(entry) || positions.isEmpty())
            return;
        m_told = "edit";
        const std::string before = books(entry);
        const bool isForeign = entries["@IWaluta"].asInteger() == euro;
        const char *const gross = isForeign ? "BruttoWaluta" : "Brutto";
        const auto retype = [&](Currency typed) {
            positions.edit();
            positions[gross] = typed;
            positions.post();
        };
        const auto typeBetween = [&](const char *column, const QVariant &typed) {
            const QVariant own = entries[column].value();
            entries[column].setValue(typed);
            if (number(2) && !isForeign) // its amounts would take another rate
                storeBetween();
            entries[column].setValue(own);
        };
        entries.edit();
        switch (number(5)) {
        case 0: {
            const Currency own = positions[gross].asCurrency();
            m_told = "amount";
            retype(own * 3);
            storeBetween();
            retype(own);
            break;
        }
        case 1: {
            const Currency own = positions[gross].asCurrency();
            m_told = "sign";
            retype(-own);
            storeBetween();
            retype(own);
            break;
        }
        case 2:
            m_told = "contractor";
            typeBetween("@IKontrah", contractor(name()));
            break;
        case 3:
            m_told = "day";
            typeBetween("Data wystawienia", date().addDays(20));
            break;
        case 4:
            m_told = "position";
            const auto own = ledger.positions.CopyPositions();
            while (!positions.isEmpty())
                positions.remove();
            ledger.positions.PastePositions(own);
        }
        entries.post();
        EXPECT_EQ(books(entry), before) << m_told << " typed back";
    }
    void storeBetween()
    {
        if (number(2))
            return;
        m_told += ", in two edits,";
        entries.post();
        entries.edit();
    }
    /// What others see of a document.
    static std::string books(int entry)
    {
        const QString id = QString::number(entry);
        return stored(R"(SELECT "Rodzaj","ToPay","ToPayWaluta","Termin","@IForma","Paid","PaidWaluta","Kurs","Data",
                                "RoznicaKurs" FROM firm."PLATNOSC" WHERE "@IDoc"=)"
                      + id + R"( ORDER BY "Rodzaj","ToPay","Paid","Termin","Data","@I")")
            + "\n"
            + stored(R"(SELECT "Netto","Vat","Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=)" + id
                     + R"( ORDER BY "Vat%","Netto","Data Vat")")
            + "\n"
            + stored(R"(SELECT "@IKontrah","@IWaluta","Kurs","Termin","Do zaplaty","DoZaplatyWaluta","Przychod",
                                      "Rozchod","Okres Vat" FROM firm."KSIEGA" WHERE "@I"=)"
                     + id);
    }

    void closeJanuary()
    {
        database().exec(R"(INSERT INTO firm."VAT7"("@I","@Data","Rok","Miesiac","Closed")
                           VALUES(1,'2013-01-01',2013,1,1))");
    }
    static std::string declared()
    {
        return stored(R"(SELECT "@IKsiega","Rodzaj","Vat%","Netto","Vat" FROM firm."KSIEGVAT"
                         WHERE "Data Vat" BETWEEN '2013-01-01' AND '2013-01-31'
                         ORDER BY "@IKsiega","Rodzaj","Vat%","Netto","Vat")");
    }
    static bool isForeign(int entry)
    {
        return database().value(R"(SELECT "@IWaluta" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry}).toInt() != zloty;
    }
    /// Contractors whose items in zł add up to something else than their documents and free payments do.
    static std::string wrongBalances()
    {
        std::string wrong;
        for (const QVariantList &row : database().select(R"(SELECT "@I" FROM firm."KONTRAH" ORDER BY "@I")")) {
            Currency balance;
            for (const SettlementItem &item : settlementsOf({row[0].toInt()}))
                if (item.isFree() ? item.currency == zloty : !isForeign(item.document))
                    balance += item.balance({2100, 1, 1}).pln;
            const std::string id = row[0].toString().toStdString();
            const std::string sums = stored(QString(R"(SELECT round(
                coalesce((SELECT sum("Do zaplaty") FROM firm."KSIEGA" WHERE "@IKontrah"=%1 AND "@IWaluta"=1),0)
                -coalesce((SELECT sum(CASE "Rodzaj" WHEN 0 THEN "Paid" ELSE -"Paid" END) FROM firm."PLATNOSC"
                           WHERE "@IKontrah"=%1 AND coalesce("@IDoc",0)=0 AND "@IWalutaToPay"=1),0),2))")
                                                .arg(row[0].toInt()));
            if (Currency::fromDouble(QString::fromStdString(sums).toDouble()) != balance)
                wrong += id + ": " + balance.toString().toStdString() + ", not " + sums + "\n";
        }
        return wrong;
    }

    std::string m_told;
};

} // namespace

TEST_P(AnyStory, DISABLED_TheBooksStayRight)
{
    const CarefulUser careful;
    std::string closed;
    for (int step = 0; step < 120; ++step) {
        m_told.clear();
        if (step == 60) {
            closeJanuary();
            closed = declared();
        }
        if (step > 8 && number(3) == 0) {
            try {
                slip();
            } catch (const Error &) {
                for (QzTable *table : {&positions, &entries})
                    table->cancel();
            }
        } else {
            m_told = work(step);
        }
        ASSERT_FALSE(HasFailure()) << "in step " << step;
        ASSERT_EQ(contradictions(), "") << m_told << " in step " << step;
        ASSERT_EQ(wrongBalances(), "") << m_told << " in step " << step;
        ASSERT_TRUE(step < 60 || declared() == closed) << m_told << " in step " << step;
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyStory, testing::Range(1, 7));
