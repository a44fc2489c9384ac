#include "contractors/opencard.h"

#include "contractors/kdm.h"

/// Nothing when there is none.
static std::optional<Row> cardOf(int contractor)
{
    QList<Row> cards = storedRows("KONTRAH", R"("@I"=?1)", {contractor});
    if (cards.isEmpty())
        return {};
    const int address = dataModule<TKDM>().CurrentAddressId(contractor);
    cards[0].set("@IKontrAdr", address == 0 ? QVariant() : QVariant(address));
    return cards[0];
}

OpenCard::OpenCard(Dataset &document, int contractor, const QList<FromCard> &taken)
    : m_document(document), m_contractor(contractor), m_taken(taken)
{
    if (contractor != 0 && !taken.isEmpty())
        m_before = cardOf(contractor).value_or(Row());
}

void OpenCard::follow()
{
    if (m_contractor == 0 || m_taken.isEmpty() || !m_document.isEditing())
        return;
    const std::optional<Row> now = cardOf(m_contractor);
    if (!now)
        return;
    for (const auto &[contractor, column, ofCard] : m_taken) {
        Field &field = m_document[column];
        const QString before = m_before[ofCard].asString();
        const bool isKept =
            m_document.state() == DatasetState::Edit && !field.isNull() && field.value() == field.oldValue();
        if (m_document[contractor].asInteger() == m_contractor && field.asString() == before && !isKept
            && (*now)[ofCard].asString() != before)
            field.setValue((*now)[ofCard].value());
    }
}
