#include "ledger/windows/positionmarks.h"

#include "contractors/kdm.h"
#include "contractors/windows/kontrakt.h"
#include "ledger/dtmksiega.h"
#include "ledger/windows/rejestr.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/registry.h"
#include <QFormLayout>

PositionMarks::PositionMarks()
    : m_row(database(), {{"@IRejestr", FieldType::Integer}, {"@IKontrakt", FieldType::Integer}})
{
    struct Mark {
        const char *label, *field, *key, *table;
        QzTable &dictionary;
        int (*pick)(int, int);
    };
    const Mark marks[]{
        {"O&ddział", "Rejestr", "@IRejestr", "REJKS", dataModule<TdtmKsiega>().tblRejestr, pickIn<TfrmRejestr>},
        {"&Kontrakt", "Kontrakt", "@IKontrakt", "KNTRKTKS", dataModule<TKDM>().tblKontrakt, pickIn<TfrmKontrakt>}};
    for (const Mark &mark : marks)
        m_row.addField({mark.field, FieldType::Text, 60}, Field::Kind::Lookup).lookup = {
            .from = mark.table, .key = mark.key, .fromKey = "@I", .result = mark.field};
    m_row.open();
    m_row.append();
    m_row.post();
    m_source.setDataset(&m_row);
    auto *layout = new QFormLayout(this);
    layout->setContentsMargins({});
    for (const Mark &mark : marks) {
        mark.dictionary.EnsureOpen();
        if (mark.dictionary.isEmpty())
            continue;
        auto *list = new QzDBLookupComboBox(m_source, mark.field);
        list->OnKartotekaClick = mark.pick;
        layout->addRow(mark.label, list);
        if (mark.field == QString("Kontrakt"))
            contracts = list;
    }
    m_row["@IRejestr"].onChange += [this](const Field &) {
        if (onBranch)
            onBranch();
    };
    setVisible(layout->rowCount() > 0);
}

PositionMarks::~PositionMarks()
{
    m_source.setDataset(nullptr);
}

void PositionMarks::choose(int branch, int contract)
{
    m_row.edit();
    m_row["@IRejestr"] = branch;
    m_row["@IKontrakt"] = contract;
    m_row.post();
}
