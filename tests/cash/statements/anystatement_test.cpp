// Whatever was typed before its statement came, and however often that is read: the report has what the bank booked.

#include "base/files.h"
#include "cash/importcontractor.h"
#include "cash/statements/samplefirm.h"
#include "cash/statements/statementimport.h"
#include "core/typedrows.h"
#include "settlements/operations.h"
#include <random>

namespace {

/// Knows what he typed, and who paid it.
class TruthfulUser : public Messages, public StatementUser {
public:
    TruthfulUser() : m_before(setMessages(this)) { }
    ~TruthfulUser() override { setMessages(m_before); }

    void error(const QString &text, const QString &) override { told << text; }
    void warning(const QString &text, const QString &) override { told << text; }
    void info(const QString &text, const QString &) override { told << text; }
    void detailError(const QString &text, const QString &, bool) override { told << text; }
    Answer confirm(const QString &text, Buttons, Answer) override
    {
        told << text;
        return Answer::Yes;
    }
    CondReply conditional(const QString &, CondKind) override { return {Answer::Yes}; }

    bool agree(const StatementPlan &) override { return true; }
    Choice contractorOf(const StatementEntry &) override { return {}; }
    int unidentifiedContractor() override { return newImportContractor(); }

    QStringList told;

private:
    Messages *m_before;
};

struct AnyStatement : SampleFirm, testing::WithParamInterface<int> { };

} // namespace

TEST_P(AnyStatement, HasWhatTheBankBooked)
{
    std::mt19937 random{unsigned(GetParam())};
    const auto number = [&](int below) { return int(random() % unsigned(below)); };
    const std::pair<const char *, QByteArray> payers[]{{"ŻÓŁW", "02102010680000001234567801"},
                                                       {"KOWALSKI JAN", "96116022020000000077112233"},
                                                       {"ŚLUSARNIA", "02105014450000002270011223"}};
    struct Operation {
        int day, payer;
        Currency amount;
        bool isTyped = false;
    };
    std::vector<Operation> operations;
    constexpr int weeks = 4;
    for (int i = 0; i < 12; ++i)
        operations.push_back({1 + number(7 * weeks), number(3), (1 + number(3)) * (number(4) ? 100 : -100)});
    std::ranges::stable_sort(operations, {}, &Operation::day);

    const int january = reportOf("MULTI", "2013-01-01", "2013-01-31");
    QByteArray story;
    std::vector<std::pair<int, QList<int>>> inParts; ///< by week: what the bank has as one
    const auto type = [&](const Operation &operation) {
        const int on = std::clamp(operation.day + number(4) - 1, 1, 31);
        const bool forTwoInvoices = number(4) == 0;
        story += "typed on " + QByteArray::number(on) + (forTwoInvoices ? " in two: " : ": ")
            + payers[operation.payer].first + ' ' + operation.amount.toString().toUtf8() + '\n';
        const Currency amount = operation.amount.abs();
        QList<int> typed;
        for (const Currency part : forTwoInvoices ? QList<Currency>{37, amount - 37} : QList<Currency>{amount})
            typed << item({.report = january,
                           .kind = operation.amount > 0 ? CashItemKind::Receipt : CashItemKind::Payment,
                           .date = SampleFirm::day(on),
                           .contractor = contractor(payers[operation.payer].first),
                           .payments = {{.amount = part, .side = int(operation.amount < 0), .text = "FV"}}});
        if (forTwoInvoices)
            inParts.emplace_back((operation.day + 6) / 7, typed);
    };
    const auto typeInDocument = [&](const Operation &operation, bool isReported) {
        const auto kind = operation.amount > 0 ? EntryKind::Sale : EntryKind::Purchase;
        const QString number = "FV " + QString::number(story.size());
        const int paid = invoice(kind, number, payers[operation.payer].first, operation.amount.abs());
        payments.ChangePayments(payments.documentOf(paid), [&](const Payments &rows) {
            return payInstalment(rows, paid, operation.amount.abs(), {1}, {2013, 1, operation.day},
                                 payments.TransferFormId());
        });
        story += "typed in its document: " + QByteArray(payers[operation.payer].first) + ' '
            + operation.amount.toString().toUtf8() + '\n';
        if (!isReported)
            return;
        const TruthfulUser user; // he finds both in the settlements
        const auto money = rowOf<int>(
            R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IKP">0 AND coalesce("@IDoc",0)=0
                                         AND "@IKontrah"=?1 AND "Rodzaj"=?2 AND "Paid"=?3)",
            {contractor(payers[operation.payer].first), int(operation.amount < 0), operation.amount.abs().toDouble()});
        if (money) // else it paid one that he had typed before, whose own money comes next
            associateItems({std::get<0>(*money), paid}, {2013, 1, operation.day});
    };
    const auto read = [&](const QString &path) {
        TruthfulUser user;
        importStatement(path, "Multibank (MT940)", statementReport(january), user);
        story += "read: " + user.told.join('\n').toUtf8() + '\n';
        return user.told.join('\n');
    };
    const auto date = [](int day) { return "1301" + QByteArray::number(day).rightJustified(2, '0'); };
    const auto inFile = [](Currency amount) { return amount.abs().toString().replace('.', ',').toLatin1(); };

    std::map<std::string, Currency> booked, reported;
    Currency balance;
    QString told;
    for (int week = 1; week <= weeks; ++week) {
        const int first = week - number(std::min(week, 3)); // it may begin with what others had already
        QByteArray file = ":20:1\r\n:25:74114020170000004002300011\r\n:28C:" + QByteArray::number(week) + "\r\n";
        for (Operation &operation : operations) {
            const int ofWeek = (operation.day + 6) / 7;
            if ((ofWeek == week || ofWeek == week + 1) && !operation.isTyped && number(3) == 0) {
                number(3) == 0 ? typeInDocument(operation, false) : type(operation);
                operation.isTyped = true;
            }
            if (ofWeek < first || ofWeek > week)
                continue;
            const auto &[payer, account] = payers[operation.payer];
            file += ":61:" + date(operation.day) + (operation.amount > 0 ? "CN" : "DN") + inFile(operation.amount)
                + "NTRF\r\n:86:020<20A<38" + account + "\r\n";
            if (ofWeek != week)
                continue;
            story +=
                QByteArray::number(operation.day) + ' ' + payer + ' ' + operation.amount.toString().toUtf8() + '\n';
            balance += operation.amount;
            booked[payer] += operation.amount;
        }
        if (!file.contains(":61:"))
            continue;
        const QString path = db.folder() + "/plik.sta";
        replaceFile(path,
                    file + ":62F:" + (balance < 0 ? "D" : "C") + date(7 * week) + "PLN" + inFile(balance) + "\r\n");
        for (int times = 1 + number(2); times > 0; --times)
            told = read(path);
        for (auto &[ofWeek, typed] : inParts)
            if (ofWeek <= week && !typed.isEmpty()) { // the balance told him
                const TruthfulUser user;
                cash.tblKasa.Locate("@I", {january});
                for (const int one : std::exchange(typed, {}))
                    if (cash.tblKP.Locate("@I", {one}))
                        cash.tblKP.remove();
                told = read(path);
            }
        for (Operation &operation : operations) // whose invoices come later than their money
            if ((operation.day + 6) / 7 <= week && !operation.isTyped && number(6) == 0) {
                typeInDocument(operation, true);
                operation.isTyped = true;
            }
    }
    for (const auto &[payer, amount] :
         rowsOf<QString, Currency>(R"(SELECT c."Skrot",sum(CASE p."Rodzaj" WHEN 0 THEN p."Paid" ELSE -p."Paid" END)
                                      FROM firm."PLATNOSC" p JOIN firm."KONTRAH" c ON c."@I"=p."@IKontrah"
                                      GROUP BY c."Skrot")"))
        reported[payer.toStdString()] = amount;
    for (const auto &[payer, account] : payers)
        EXPECT_EQ(reported[payer], booked[payer]) << payer << '\n' << story.toStdString();
    EXPECT_FALSE(told.contains("Saldo")) << story.toStdString();
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyStatement, testing::Range(1, 31));
