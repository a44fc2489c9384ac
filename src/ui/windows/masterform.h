#pragma once

#include "ui/windows/tlprform.h"
#include <QKeyEvent>
#include <memory>
#include <vector>

/// What a window of records and the one on whose row they hang tell each other.
struct RecordLink {
    std::function<bool(const QKeyEvent &key)> masterKeys; ///< true: done with it
    std::function<void()> onLeft; ///< another window is active now
    std::function<void()> onClosed;
    std::function<void()> masterMoved; ///< to another row, or that one changed
};

/// A list window with others beside it that show the records of its current row, as the trips of a vehicle. Buttons and
/// keys open them: Ctrl+Shift and the letter of each, Ctrl+Shift+W for all; Ctrl+G leads back. They close while a new
/// row is typed in, and go with this window.
class MasterForm : public TLPRForm {
public:
    explicit MasterForm(QWidget *parent = nullptr);
    ~MasterForm() override;

protected:
    struct RecordsOffer {
        QString caption; ///< "Przejazdy"
        QString hint; ///< of its button; "" takes the caption
        QString icon;
        Qt::Key key;
        std::function<QString()> refusal{}; ///< why the current row has none; "" when it has
    };
    /// `Window` is a `RecordForm`; it is made when it opens for the first time.
    template <class Window> void addRecords(const RecordsOffer &offer)
    {
        addRecords(offer, [] {
            auto window = std::make_unique<Window>();
            RecordLink *link = window.get();
            return std::pair<std::unique_ptr<TLForm>, RecordLink *>(std::move(window), link);
        });
    }

    bool FormCloseQuery() override;
    void FormActivate() override;
    void FormDeactivate() override;
    bool FormKeyDown(QKeyEvent &key) override;
    void followRow() override;
    void GridPopupMenuPopup() override;
    void tableMessage(QzTable &table, TableMessage message) override;

private:
    using MakeWindow = std::pair<std::unique_ptr<TLForm>, RecordLink *> (*)();
    struct Records;

    void addRecords(const RecordsOffer &offer, MakeWindow make);
    void toggle(Records &records);
    void open(Records &records);
    bool closeRecords();
    bool recordKey(const QKeyEvent &key);

    std::vector<std::unique_ptr<Records>> m_records;
    const Records *m_lastLeft = nullptr; ///< its window was the active one until now
    std::vector<Records *> m_closed; ///< while a row is typed in
};

/// One of the windows beside: rows of `records` that belong to the row on which `master` stands, titled "PRZEJAZDY - WX
/// 12345" with the field `name` of that one. `Form` is `TLForm` or `TLPRForm`.
template <class Form> class RecordForm : public Form, public RecordLink {
protected:
    RecordForm(QzTable &records, QzTable &master, const QString &name, const QString &title, QWidget *parent)
        : Form(parent), m_master(master), m_name(name), m_title(title)
    {
        this->setWindowTitle(title);
        this->Table = &records;
        this->StatementsOffered = true;
        masterMoved = [this] {
            nameMaster();
            this->followRow();
        };
    }

    void FormShow() override
    {
        m_master.EnsureOpen();
        nameMaster();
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
    bool FormKeyDown(QKeyEvent &key) override { return (masterKeys && masterKeys(key)) || Form::FormKeyDown(key); }

private:
    void nameMaster()
    {
        const QString caption = m_title + " - " + m_master[m_name].asString();
        if (!m_master.active() || caption == this->BaseCaption)
            return;
        this->BaseCaption = caption;
        this->setWindowTitle(caption);
    }

    QzTable &m_master;
    const QString m_name, m_title;
};
