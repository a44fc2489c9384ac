#include "support/books.h"
#include "support/database.h"
#include <gtest/gtest.h>

TEST(Books, AddUp)
{
    TestDatabase db;
    makeBooks(db, {.firms = 2, .contractors = 20, .documents = 200});
    const std::pair<const char *, const char *> rules[] = {
        {"positions are their entry's total",
         "SELECT count(*) FROM firm.\"KSIEGA\" k WHERE \"PozSumaNetto\" IS NOT"
         " (SELECT sum(\"Netto\") FROM firm.\"KSIEGPOZ\" WHERE \"@IKsiega\"=k.\"@I\")"},
        {"so are VAT rows",
         "SELECT count(*) FROM firm.\"KSIEGA\" k WHERE \"Kwota brutto\" IS NOT"
         " (SELECT sum(\"Brutto\") FROM firm.\"KSIEGVAT\" WHERE \"@IKsiega\"=k.\"@I\")"},
        {"and payments",
         "SELECT count(*) FROM firm.\"KSIEGA\" k WHERE \"Kwota brutto\" IS NOT"
         " (SELECT sum(\"ToPay\") FROM firm.\"PLATNOSC\" WHERE \"@IDoc\"=k.\"@I\")"},
        {"cash items are their report's turnover",
         "SELECT count(*) FROM firm.\"KASA\" r WHERE \"Obrot_WN\" IS NOT"
         " (SELECT ifnull(sum(\"Obrot_WN\"),0) FROM firm.\"KP\" WHERE \"@IKB\"=r.\"@I\")"},
        {"every contractor exists",
         "SELECT count(*) FROM firm.\"KSIEGA\" WHERE \"@IKontrah\" NOT IN (SELECT \"@I\" FROM firm.\"KONTRAH\")"},
    };
    for (const int firm : {1, 2}) {
        db->setFirmFolder(db.firmFolder(firm));
        EXPECT_EQ(db->value("SELECT count(*) FROM firm.\"KSIEGA\""), 200);
        for (const auto &[rule, broken] : rules)
            EXPECT_EQ(db->value(broken), 0) << rule;
    }
}
