#pragma once

#include "engine/dataset.h"
#include <QSet>
#include <QWidget>

class QToolButton;

enum TNavigateBtnX {
    nbxFirst,
    nbxRW, ///< back by `jump` rows
    nbxPrior,
    nbxNext,
    nbxFF, ///< forward by `jump` rows
    nbxLast,
    nbxInsert,
    nbxDelete,
    nbxEdit,
    nbxPost,
    nbxCancel,
    nbxRefresh,
    nbxMark, ///< remembers the row …
    nbxGoto, ///< … and goes back to it
};
using NavigatorButtons = QSet<TNavigateBtnX>;

/// Buttons that move through a dataset and change its rows. They follow its state: what makes no sense is disabled.
/// Left, Right and Space work them from the keyboard.
class TDBXNavigator : public QWidget {
    Q_OBJECT

public:
    explicit TDBXNavigator(QWidget *parent = nullptr);
    ~TDBXNavigator() override;

    void SetDataSource(DataSource *source);
    void SetVisibleButtons(const NavigatorButtons &buttons); ///< all at first
    void SetEnabledButtons(const NavigatorButtons &buttons); ///< what the owner allows, on top of the dataset's state
    void SetJump(int rows); ///< 50 at first; the hints tell it, in place of those set before
    void setHints(const QStringList &hints); ///< in the order of the buttons; an empty one takes the usual text
    bool ConfirmDelete = true;

    bool isButtonEnabled(TNavigateBtnX button) const;
    void PressButton(TNavigateBtnX button); ///< shown held down until it is clicked
    void ReleaseButtons();
    void BtnClick(TNavigateBtnX button); ///< what a click does; errors are thrown

    /// Before the action; may replace it. True: nothing more to do.
    std::function<bool(TNavigateBtnX button)> BeforeAction;
    std::function<void(TNavigateBtnX button)> OnClick; ///< after it

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void act(TNavigateBtnX button, Dataset &dataset);
    void update();
    void focusButton(int index);

    DataSource *m_source = nullptr;
    int m_listener = 0;
    QList<QToolButton *> m_buttons;
    NavigatorButtons m_enabled;
    Bookmark m_mark;
    int m_jump = 50;
};
