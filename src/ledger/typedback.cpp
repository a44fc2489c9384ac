/*
 * Restores an entry when the user types back the value a field had before, undoing what had
 * followed from the change. beginEdit notes the fields as shown, takeBack is asked about a typed
 * column, and followed records the state after the dependent values were filled in. The restoring
 * relies on that record: it happens only if nothing but the same column has changed since.
 */
#include "ledger/typedback.h"

/// Those that follow from another one.
static const QStringList following{"Rodzaj",
                                   "Data wpisu",
                                   "Data wystawienia",
                                   "Data sprzedazy",
                                   "Data otrzymania",
                                   "Data otrzym./sprzed.",
                                   "Termin",
                                   "Sposob rozlicz. vat",
                                   "@IKontrah",
                                   "@IKontrAdr",
                                   "@IZdarzenie1",
                                   "ImpTow",
                                   "WewExpUsl",
                                   "ImpUsl28b",
                                   "@IWaluta",
                                   "NBP",
                                   "@IKurs",
                                   "@IKursV",
                                   "Kurs",
                                   "KursV"};

TypedBack::TypedBack(CurrentEntry &entry) : m_entry(entry)
{
    entry.tblKsiega["@IKontrAdr"].onChange += [this](const Field &address) {
        if (m_entry.tblKsiega.followsTyping())
            addressChanged(address.value());
    };
}

void TypedBack::beginEdit()
{
    m_column.clear();
    for (const QString &column : following)
        m_shown[column] = m_entry.tblKsiega[column].value();
}

TypedBack::State TypedBack::now() const
{
    State state;
    for (const QString &column : following)
        state.fields[column] = m_entry.tblKsiega[column].value();
    if (m_entry.hasPositions())
        state.positions = plainPositionsOf(m_entry.id());
    return state;
}

/// Nothing follows from another address of the same contractor: what was typed before can still be typed back, and the
/// address stays.
void TypedBack::addressChanged(const QVariant &address)
{
    const QVariant contractor = m_entry.tblKsiega["@IKontrah"].value();
    // A snapshot with another contractor keeps its own address, which belongs to that contractor.
    for (State *state : {&m_before, &m_after})
        if (state->fields.value("@IKontrah") == contractor)
            state->fields["@IKontrAdr"] = address;
    m_shown["@IKontrAdr"] = address;
}

bool TypedBack::takeBack(const QString &column)
{
    State typed = now();
    // The typed column gets its recorded value, so the comparison below looks only at everything
    // else.
    const QVariant value = std::exchange(typed.fields[column], m_after.fields.value(column));
    if (m_column != column || typed != m_after) { // something else was typed since
        // This is a first change, so the state before it is the present one with the column as
        // last shown. If 4.20 becomes 4.30, 4.20 is kept here, and typing 4.20 again restores the
        // rest.
        typed.fields[column] = m_shown[column];
        m_before = typed;
        m_column = column;
        return false;
    }
    if (value != m_before.fields[column] || value == m_after.fields[column])
        return false;
    // Forgotten first, so the next typed value starts a new comparison.
    m_column.clear();
    const auto completing = m_entry.tblKsiega.completing();
    for (const auto &[name, before] : m_before.fields.asKeyValueRange())
        if (Field &field = m_entry.tblKsiega[name]; field.value() != before)
            field.setValue(before);
    std::vector<StoredPosition> positions;
    for (const Position &position : m_before.positions)
        positions.push_back({position.id, position});
    updatePositionAmounts(positions);
    // The restored values are now the shown ones, from which the next change is measured.
    m_shown = m_before.fields;
    return true;
}

void TypedBack::followed()
{
    m_after = now();
    m_shown = m_after.fields;
}
