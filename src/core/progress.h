#pragma once

#include <QString>

/// Shows long work to the user: a dialog with a bar and a break button while the program runs, nothing without one.
/// `level` is 1, or 2 for work inside work.
class ProgressView {
public:
    virtual ~ProgressView() = default;
    /// `dialog`: false for short work, which only gets the waiting cursor.
    virtual void begin(int level, bool dialog, const QString &caption, const QString &message, bool mayBreak) = 0;
    virtual void message(int level, const QString &text) = 0;
    /// Percent done. `remaining` and `elapsed` are seconds; `remaining` is -1 while it can't be told.
    virtual void position(int level, int percent, int remaining, int elapsed) = 0;
    virtual void breathe() = 0; ///< lets the dialog repaint and hear its button; nothing else may act meanwhile
    virtual bool breakRequested(int level) const = 0;
    virtual void end(int level) = 0;
};
ProgressView *setProgressView(ProgressView *view); ///< returns the one before; the caller keeps the ownership

/// Announces work of `steps` steps for its lifetime: call `step` once per unit and stop early when it says so. Fewer
/// steps than `threshold` show no dialog. Work may contain work: the second level has a dialog of its own, deeper ones
/// none.
class Progress {
public:
    enum Break { MayBreak, NoBreak };
    Progress(int threshold, int steps, const QString &caption, const QString &message, Break mayBreak = MayBreak);
    ~Progress();
    Progress(const Progress &) = delete;
    Progress &operator=(const Progress &) = delete;

    bool step(const QString &newMessage = {}); ///< false: its user wants to stop
    void setPosition(int stepsDone);
    bool broken() const;
};

// The same by calls; each begin needs its end, also after an error.
void ProgressBegin(int threshold, int steps, const QString &caption, bool breakForbidden, const QString &message);
void ProgressStep(const QString &newMessage = {});
void progressSetPosition(int stepsDone);
bool ProgressBreakRequested();
void ProgressEnd();
void progressBreathe(); ///< while the work only waits: lets the dialog repaint and hear its button
QString progressCaption(); ///< of the work on the first level; "" when there is none
