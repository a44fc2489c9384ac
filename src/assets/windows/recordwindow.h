#pragma once

#include "assets/srdm.h"
#include "ui/windows/masterform.h"

class DetailsBox;

/// A window beside that of the assets: rows of the asset on which that one stands.
template <class Form> class AssetRecordWindow : public RecordForm<Form> {
protected:
    AssetRecordWindow(QzTable &table, const char *name, const char *help, const char *documents, QWidget *parent)
        : RecordForm<Form>(table, dataModule<TSrDM>().tblST, "Skrot", table.outTableName(), parent),
          m_module(dataModule<TSrDM>())
    {
        this->setObjectName(QString("frm") + name);
        this->HelpTopic = help;
        this->IniSection = name;
        this->DocumentWindowCode = documents;
    }

    TSrDM &m_module;
};

/// Purchase and sale documents.
class TfrmDokST : public AssetRecordWindow<TLPRForm> {
public:
    explicit TfrmDokST(QWidget *parent = nullptr);
};

/// What happened to the asset. Its entry shows the fields that the kind of operation has.
class TfrmOperacjeST : public AssetRecordWindow<TLPRForm> {
public:
    explicit TfrmOperacjeST(QWidget *parent = nullptr);

protected:
    void followRow() override;
    void PrintMenuPopup() override;
    bool GridKeyAction(DataGrid &grid, QKeyEvent &key, QWidget *previous, QWidget *next, QWidget *escape) override;

private:
    QWidget *m_values[2] = {}; ///< of the balance and of the tax track
    QWidget *m_sale[2] = {};
    DetailsBox *m_documents;
};

class TfrmCzesciST : public AssetRecordWindow<TLPRForm> {
public:
    explicit TfrmCzesciST(QWidget *parent = nullptr);
};

/// The plan and the write-offs, month by month: both are typed in the list.
class TfrmAmortST : public AssetRecordWindow<TLForm> {
public:
    explicit TfrmAmortST(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void SetDate() override;
    void PrintMenuPopup() override;
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    struct Command {
        const char *icon, *caption;
        void (TfrmAmortST::*run)();
    };
    static const std::array<Command, 5> commands;

    void showTracks();
    void goToWorkingMonth();
    TRokMiesiac currentMonth() const;
    void writeOff();
    void writeOffAll();
    void undo();
    void undoAll();
    void showDocument();

    int m_asset = 0; ///< whose months show
    std::optional<TRokMiesiac> m_notChosen; ///< where the list began, as the asset has no plan for the working month
};
