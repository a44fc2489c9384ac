#pragma once

#include "core/datamodule.h"
#include "ui/windows/tlprform.h"

class ChoiceBox;
class QzDBComboBox;

/// Names, numbers and layouts of documents, of every kind that a module announced (data/documentkinds.h).
class TfrmDocument : public TLPRForm {
public:
    explicit TfrmDocument(QWidget *parent = nullptr);

protected:
    void followRow() override;

private:
    QWidget *seriesBlock(const QString &suffix);

    ChoiceBox *m_kind;
    QWidget *m_money;
    struct SeriesBlock {
        QGroupBox *block;
        QzDBComboBox *layout;
    };
    QHash<QString, SeriesBlock> m_series; ///< by suffix
};

struct TdtmLang : DataModule {
    TdtmLang() : DataModule("dtmLang") { }

    QzTable tblLang{*this, "tblLang", "LANGUAGE"};
};

/// "Języki": in which documents for foreign partners are written.
class TfrmLang : public TLPRForm {
public:
    explicit TfrmLang(QWidget *parent = nullptr);
};
