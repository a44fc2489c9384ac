#pragma once

#include "templates/documents.h"
#include <QDialog>

class QBoxLayout;
class QTreeWidget;

/// "Makiety dokumentów": the documents, and the layouts of the one chosen. Every change is stored at once. Making the
/// window throws while another user has it open.
class TMKLObjF : public QDialog {
public:
    explicit TMKLObjF(QWidget *parent = nullptr);

    QTreeWidget *const DocumentList;
    QTreeWidget *const LayoutList;

private:
    /// A button beside a list, and the keys that press it from the list.
    struct Command {
        QString text;
        QList<QKeySequence> keys;
        void (TMKLObjF::*run)();
        bool (TMKLObjF::*enabled)() const;
    };
    void addList(const QString &title, QTreeWidget *list, const QList<Command> &commands);
    void showDocuments(int number); ///< these two stand on it afterwards, or as near as they can
    void showLayouts(const QString &file);
    void updateButtons();

    std::shared_ptr<TMKL> document() const; ///< null when there is none
    QString layoutFile() const; ///< "" when there is none
    bool isStandardLayout() const;
    bool hasOwnDocument() const;
    bool hasLayout() const { return !layoutFile().isEmpty(); }
    bool mayChangeLayout() const;

    void newDocument();
    void editDocument();
    void deleteDocument();
    void newLayout();
    void editLayout();
    void activateLayout();
    void previewLayout();
    void removeLayout();

    LayoutsLock m_lock;
    QList<std::shared_ptr<TMKL>> m_documents; ///< the rows of `DocumentList`
    QList<std::pair<QWidget *, bool (TMKLObjF::*)() const>> m_buttons;
    QBoxLayout *m_column;
};
