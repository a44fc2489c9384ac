#include "engine/dataset_p.h"

// What ties datasets to controls, grids and details.

void Dataset::addSource(DataSource *source)
{
    m_d->sources.push_back(source);
}

void Dataset::removeSource(DataSource *source)
{
    std::erase(m_d->sources, source);
}

const std::vector<Dataset *> &Dataset::details() const
{
    return m_d->details;
}

void Dataset::linkTo(Dataset &master)
{
    master.m_d->details.push_back(this);
}

void Dataset::unlinkFrom(Dataset &master)
{
    std::erase(master.m_d->details, this);
}

/// Whoever is told may take others away, with their windows.
template <class Follower> static void tellEach(const std::vector<Follower *> &followers, const auto &tell)
{
    for (Follower *follower : std::vector(followers))
        if (std::ranges::find(followers, follower) != followers.end())
            tell(*follower);
}

void Dataset::notify(DataEvent event, Field *field)
{
    if (event != DataEvent::UpdateRecord)
        tellEach(m_d->details, [](Dataset &detail) { detail.followMaster(); });
    if (m_controlsDisabled > 0) {
        m_d->changedWhileDisabled = true;
        return;
    }
    tellEach(m_d->sources, [=](DataSource &source) { source.notify(event, field); });
}

ControlsDisabled::ControlsDisabled(Dataset &dataset) : m_dataset(dataset)
{
    ++m_dataset.m_controlsDisabled;
}

ControlsDisabled::~ControlsDisabled()
{
    if (--m_dataset.m_controlsDisabled > 0 || !std::exchange(m_dataset.m_d->changedWhileDisabled, false))
        return;
    for (const DataEvent event : {DataEvent::StateChanged, DataEvent::RowsChanged, DataEvent::RowChanged})
        tellEach(m_dataset.m_d->sources, [event](DataSource &source) {
            try {
                source.notify(event);
            } catch (const Error &) { // the next refresh shows it
            }
        });
}

DataSource::DataSource(Dataset *dataset)
{
    setDataset(dataset);
}

DataSource::~DataSource()
{
    m_listeners.clear();
    setDataset(nullptr);
}

void DataSource::setDataset(Dataset *dataset)
{
    if (dataset == m_dataset)
        return;
    if (m_dataset)
        m_dataset->removeSource(this);
    m_dataset = dataset;
    if (m_dataset)
        m_dataset->addSource(this);
    notify(DataEvent::LayoutChanged);
}

Dataset &DataSource::rows() const
{
    if (!m_dataset)
        throw AbortError();
    return *m_dataset;
}

bool DataSource::edit()
{
    if (!m_dataset || !m_dataset->active())
        return false;
    if (!m_dataset->isEditing() && autoEdit && m_dataset->canModify())
        m_dataset->edit();
    return m_dataset->isEditing();
}

int DataSource::listen(Listener listener)
{
    m_listeners.emplace_back(m_nextId, std::move(listener));
    return m_nextId++;
}

void DataSource::ignore(int id)
{
    std::erase_if(m_listeners, [id](const auto &listener) { return listener.first == id; });
}

void DataSource::notify(DataEvent event, Field *field)
{
    const auto listeners = m_listeners; // they may come and go meanwhile
    for (const auto &[id, listener] : listeners) {
        const bool stays =
            std::any_of(m_listeners.begin(), m_listeners.end(), [id = id](const auto &one) { return one.first == id; });
        if (stays)
            listener(event, field);
    }
}
