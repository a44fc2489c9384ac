// A cash item says the same in whatever order it was typed: its rate first or last, documents chosen one by one or
// together, a wrong amount, rate or document put right.

#include "cash/anymoney.h"
#include "cash/months.h"
#include "support/agreeing_user.h"

namespace {

struct TypedItem : CashTest {
    struct Paid {
        int instalment;
        Currency asked, part; ///< the part is 0 for all of it
    };
    /// In which currency the report is kept, and which its documents have.
    struct Currencies {
        int report, documents;
    };

    explicit TypedItem(int seed) : m_random(unsigned(seed))
    {
        static constexpr Currencies cases[]{{euro, euro}, {zloty, euro}, {euro, zloty}, {zloty, zloty}};
        m_currencies = cases[seed % 4];
        storeUncounted(R"(UPDATE firm."DOCTYPE" SET "@IWaluta"=?1)", {m_currencies.report});
        m_side = below(2);
        for (int i = 0; i < 4; ++i) {
            const bool isCorrection = i == 3;
            const Currency gross = Currency::fromGrosze(10'000 + below(50'000));
            const int instalment =
                invoice(m_side == 0 ? EntryKind::Sale : EntryKind::Purchase, "FV " + QString::number(i), "HANS",
                        isCorrection ? -gross.share(1, 9, 2) : gross, m_currencies.documents,
                        m_currencies.documents == euro ? Currency::fromRaw(41'000 + below(999)) : Currency(1));
            const Currency part = !isCorrection && below(2) ? gross.share(1 + below(8), 9, 2) : Currency();
            if (i == 0 || below(3))
                m_paid.push_back({instalment, gross, part});
        }
        m_rate = Currency::fromRaw(41'000 + below(999));
        if (below(2)) // nobody has typed one yet
            storeUncounted(R"(DELETE FROM bin."WALPOZ" WHERE "@I_WALUTY"=2)");
        report(1, 31);
    }
    void TestBody() override { }

    int below(int limit) { return int(m_random() % unsigned(limit)); }
    bool isForeign() const { return m_currencies.report != zloty || m_currencies.documents != zloty; }

    bool paysZlotyInEuro() const { return m_currencies.report == euro && m_currencies.documents == zloty; }

    void begin()
    {
        cash.NewKind = m_side == 0 ? CashItemKind::Receipt : CashItemKind::Payment;
        cash.tblKP.append();
        cash.tblKP["@IKontrah"] = contractor("HANS");
        if (cash.tblKP["@IWalutaR"].asInteger() != m_currencies.documents)
            cash.tblKP["@IWalutaR"] = m_currencies.documents;
    }
    void typeRate()
    {
        if (isForeign())
            cash.tblKP["Kurs"] = m_rate;
    }
    void typePart(const Paid &paid, Currency part)
    {
        if (part.isZero() || !cash.tblKPPoz.Locate("@I", {paid.instalment}))
            return;
        cash.tblKPPoz.edit();
        cash.tblKPPoz[paysZlotyInEuro() ? "Paid" : "PaidWaluta"] = part;
        cash.tblKPPoz.post();
    }
    void takeOff(const Paid &paid)
    {
        if (!cash.tblKPPoz.Locate("@I", {paid.instalment}))
            return;
        try {
            cash.tblKPPoz.remove();
        } catch (const AbortError &) { // it goes back to its document
        }
    }

    void typeInOrder()
    {
        begin();
        typeRate();
        QList<int> all;
        for (const Paid &paid : m_paid)
            all << paid.instalment;
        cash.pay(all);
        for (const Paid &paid : m_paid)
            typePart(paid, paid.part);
        cash.tblKP.post();
    }
    void typeAnyhow()
    {
        begin();
        std::ranges::shuffle(m_paid, m_random);
        const bool isRateLast = below(2) && !paysZlotyInEuro(); // else parts are typed in zł, which need it
        const size_t rateAfter = size_t(below(int(m_paid.size()) + 1));
        const auto tryWrong = [this](const std::function<void()> &wrong) {
            if (below(3) == 0)
                wrong();
        };
        for (size_t i = 0; i <= m_paid.size(); ++i) {
            if (i == rateAfter && !isRateLast) {
                tryWrong([this] { cash.tblKP["Kurs"] = isForeign() ? m_rate + 1 : Currency(1); });
                typeRate();
            }
            if (i == m_paid.size())
                break;
            const Paid &paid = m_paid[i];
            tryWrong([&] {
                cash.pay({paid.instalment});
                takeOff(paid);
            });
            cash.pay({paid.instalment});
        }
        for (const Paid &paid : m_paid) {
            tryWrong([&] { typePart(paid, paid.part.share(1, 2, 2)); });
            typePart(paid, paid.part);
        }
        typeRate();
        tryWrong([this] {
            cash.tblKP.post();
            cash.tblKP.edit();
        });
        cash.tblKP.post();
    }

    Currencies m_currencies{};
    int m_side = 0;
    std::vector<Paid> m_paid;
    Currency m_rate;
    std::mt19937 m_random;
};

std::string booksAfter(int seed, void (TypedItem::*type)())
{
    TypedItem item(seed);
    const AgreeingUser user;
    (item.*type)();
    return Months::everything() + AnyMoney::contradictions();
}

struct AnyTyping : testing::TestWithParam<int> { };

} // namespace

TEST_P(AnyTyping, MakesTheSameItem)
{
    EXPECT_EQ(booksAfter(GetParam(), &TypedItem::typeAnyhow), booksAfter(GetParam(), &TypedItem::typeInOrder));
}

INSTANTIATE_TEST_SUITE_P(Seeds, AnyTyping, testing::Range(1, 1 + 4 * stories()));
