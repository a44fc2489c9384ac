#pragma once

#include "assets/srdm.h"
#include "ui/windows/tlprform.h"
#include <QKeyEvent>

class DetailsBox;

/// What the window of the assets does with those beside it.
struct BesideAssets {
    std::function<bool(QKeyEvent &key)> assetKeys; ///< true: done with it
    std::function<void()> onLeft; ///< another window is active now
    std::function<void()> onClosed;
    std::function<void()> nameAsset; ///< another asset is current
};

/// A window beside that of the assets: rows of the asset on which that one stands. `Form` is `TLForm` or `TLPRForm`.
template <class Form> class AssetRecordWindow : public Form, public BesideAssets {
protected:
    AssetRecordWindow(QzTable &table, const char *name, const char *help, const char *documents, QWidget *parent)
        : Form(parent), m_module(dataModule<TSrDM>()), m_title(table.OutTableName())
    {
        this->setObjectName(QString("frm") + name);
        this->setWindowTitle(m_title);
        this->HelpTopic = help;
        this->Table = &table;
        this->IniSection = name;
        this->DocumentWindowCode = documents;
        this->StatementsOffered = true;
        nameAsset = [this] {
            const QString caption = m_title + " - " + m_module.tblST["Skrot"].asString();
            if (!m_module.tblST.active() || caption == this->BaseCaption)
                return;
            this->BaseCaption = caption;
            this->setWindowTitle(caption);
        };
    }

    void FormShow() override
    {
        m_module.tblST.EnsureOpen();
        nameAsset();
        Form::FormShow();
    }
    void FormClose() override
    {
        Form::FormClose();
        if (onClosed)
            onClosed();
    }
    void FormDeactivate() override
    {
        Form::FormDeactivate();
        if (onLeft)
            onLeft();
    }
    bool FormKeyDown(QKeyEvent &key) override { return (assetKeys && assetKeys(key)) || Form::FormKeyDown(key); }

    TSrDM &m_module;

private:
    const QString m_title;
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
    void FollowRow() override;
    void PrintMenuPopup() override;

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
    void GridPopupMenuPopup() override;
    void PrintMenuPopup() override;
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    struct Command {
        const char *icon, *caption;
        void (TfrmAmortST::*run)();
    };
    static const std::array<Command, 4> commands;

    void showTracks();
    void goToWorkingMonth();
    TRokMiesiac currentMonth() const;
    void writeOff();
    void writeOffAll();
    void undo();
    void undoAll();

    int m_asset = 0; ///< whose months show
};
