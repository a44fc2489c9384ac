/*
 * Changes one randomly drawn column of a card, a rate or the firm's settings, and checks that the
 * rendered books stay the same. changeSetting() stores the new value and leaves in m_putBack a
 * function that restores the row; putBackSetting() runs it and compares the books again. The
 * declarations are opened under the changed value too, so that the second method can show that
 * nothing of it stuck to them. One change is pending at a time, so putBackSetting() has to come
 * before the next changeSetting().
 */
#pragma once

#include "cash/months.h"
#include "contractors/kdm.h"
#include "firms/dtmfirms.h"

/// A card or a setting from which documents take something is changed, and put back later. Neither changes what is in
/// the books, nor what is declared afterwards.
struct AnySetting : Months {
    AnySetting()
    {
        for (const auto &[setting, value] : {std::pair{"Ksiegowosc", 0},
                                             {"RodzajPodatnika", 0},
                                             {"Pierwszy wpis", 1},
                                             {"Pierwsza strona", 1},
                                             {"W roku", 2013},
                                             {"WMiesiacu", 1}})
            setFirm(setting, value);
        // Posting must not stop for a question here, as these tables are posted by the code
        // itself.
        for (QzTable *table : {&contractors, &firm, &vatPeriods, &desks, &currencies.tblWaluty, &rates, &events}) {
            table->EnsureOpen();
            table->BeforePostConfirmation = false;
        }
    }

    void changeSetting()
    {
        const auto &[table, column, values] = m_settings[number(int(m_settings.size()))];
        QzTable &cards = *table;
        m_setting = cards.tableName() + '.' + column;
        currencies.tblWaluty.Locate("@I", {euro});
        cards.refresh();
        if (cards.isEmpty())
            return;
        // Record numbers start at 1: with three cards the draw gives 1, 2 or 3.
        cards.setRecNo(1 + number(cards.recordCount()));
        // The whole row is remembered and not just the column, since setting one field may change
        // others.
        QVariantMap own;
        for (const auto &field : cards.fields())
            if (field->kind() == Field::Kind::Data && !field->name().startsWith("@F") && field->name() != "@UC")
                own[field->name()] = field->value();
        const std::string before = everything();
        try {
            cards.edit();
            cards[column].setValue(values[number(int(values.size()))]);
            store(cards);
        } catch (const Error &) { // documents use it
            // store() can fail on the card or on the firm, so both are taken out of editing.
            // m_putBack stays empty, and nothing will be put back.
            for (QzTable *typed : {&cards, &firm})
                if (typed->isEditing())
                    typed->cancel();
            return;
        }
        EXPECT_EQ(everything(), before) << m_setting.toStdString() << " changed";
        // Called for its effect alone: VAT-7 is opened while the changed value holds.
        declare();
        m_putBack = [this, &cards, column, own] {
            cards.refresh();
            // Other work may have moved the table to another row since, so the card is found again
            // by its key.
            ASSERT_TRUE(cards.Locate("@I", {own["@I"]}));
            cards.edit();
            try {
                // The drawn column goes first, and the loop below then corrects what setting it
                // has altered.
                cards[column].setValue(own[column]);
            } catch (const Error &) { // documents took the new rate meanwhile
                cards.cancel();
                // Only a rate may refuse its old value; a refusal from another table fails the
                // test.
                EXPECT_EQ(&cards, &rates);
                return;
            }
            for (const auto &[name, value] : own.asKeyValueRange()) // what followed from it
                if (cards[name].value() != value)
                    cards[name].setValue(value);
            store(cards);
        };
    }
    void putBackSetting()
    {
        if (!m_putBack)
            return;
        const std::string before = everything();
        // m_putBack is emptied before the function runs, so it isn't run twice even if it returns
        // early or throws.
        std::exchange(m_putBack, nullptr)();
        EXPECT_EQ(everything(), before) << m_setting.toStdString() << " put back";
        const std::string declared = declare(); // those that were opened meanwhile, and new ones in their place
        // Without the unclosed declarations, the next declare() has to make them anew from the
        // books. Equal texts mean that those opened under the other value kept no trace of it.
        database().exec(R"(DELETE FROM firm."VAT7" WHERE coalesce("Closed",0)=0)");
        vat.tblVat7.showWritten();
        EXPECT_EQ(declared, declare()) << m_setting.toStdString() << " was wrong when VAT-7 was opened";
    }
    /// What VAT-7 says now, or why it can't be opened.
    std::string declare()
    {
        // A refusal becomes text as well, so two refusals with the same message count as equal.
        try {
            return declarations();
        } catch (const Error &refused) {
            return refused.message.toStdString();
        }
    }
    // Posting a card can leave the firm in editing, and then the firm has to be posted too, or the
    // change would stay half stored.
    void store(QzTable &card)
    {
        card.post();
        if (!firm.isEditing())
            return;
        if (firm["EnableVat"].asBoolean())
            firm["Vat7"] = true; // who pays VAT again is told to choose it
        firm.post();
    }

    QzTable &contractors = dataModule<TKDM>().KontrT, &firm = DM().FirmT,
            &vatPeriods = dataModule<TdtmFirms>().tblVatType, &desks = cash.tblKasy, &events = ledger.tblZdarzenie;
    TdtmWaluty &currencies = dataModule<TdtmWaluty>();
    // Bound to a member of currencies, so it must stay declared after it.
    QzTable &rates = currencies.tblWalutyPoz;
    QString m_setting; ///< changed last

private:
    // The values must not be empty, as one of them is drawn by its index.
    struct Setting {
        QzTable *cards;
        const char *column;
        QVariantList values;
    };
    // It takes the addresses of the tables above, so it has to be declared after them. A column
    // belongs here only if changing it leaves everything() as it was.
    const std::vector<Setting> m_settings{
        {&contractors, "@IWaluta", {zloty, euro}},
        {&contractors, "Termin", {0, 7, 30}},
        {&contractors, "@IForma", {payments.CashFormId(), payments.TransferFormId()}},
        {&contractors, "Kraj", {0, 17}},
        {&contractors, "Nip", {"526-000-12-46"}},
        {&contractors, "Kiedy vat", {2, 3, 4}},
        {&contractors, "@IKolumna", {7, 8, 13}},
        {&contractors, "Vat%", {int(VatRate::R8), int(VatRate::Zw)}},
        {&firm, "VS", {int(VatRate::R8), int(VatRate::Zw)}},
        {&firm, "VZ", {int(VatRate::R8), int(VatRate::Zw)}},
        {&firm, "CZ", {0, 2}},
        {&firm, "AutoVatDebt", {true, false}},
        {&firm, "UEMiesieczny", {true, false}},
        {&firm, "MetodaKasowaNew", {Books::Accrual, Books::Cash, Books::CashAndAccrual}},
        {&firm, "Waluty", {true, false}},
        {&firm, "Transakcje zagraniczne", {true, false}},
        {&firm, "KasaWlaczona", {true, false}},
        {&firm, "LpMonthly", {true, false}},
        {&vatPeriods, "Vat7Typ", {0, 1}},
        {&vatPeriods, "EnableVat", {true, false}},
        {&vatPeriods, "ProcSO", {50, 80}},
        {&desks, "Nazwa", {"KASA X"}},
        {&desks, "@IWaluta", {zloty, euro}},
        {&desks, "@IForma", {payments.CashFormId(), payments.TransferFormId()}},
        {&desks, "UkladKP", {"KP #", "KP #/RRRR", "KP MM/#"}},
        {&desks, "PierwszyKP", {1, 5}},
        {&desks, "WmiesiacuKP", {1, 2}},
        {&desks, "PozwolNaLukiKP", {true, false}},
        {&rates, "KURS", {3.9, 4.5}},
        {&events, "Zdarzenie", {"INNE"}},
    };
    // Empty when no change is pending.
    std::function<void()> m_putBack;
};
