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

bool Dataset::hasDetails() const
{
    return !m_d->details.empty();
}

void Dataset::linkTo(Dataset &master)
{
    master.m_d->details.push_back(this);
}

void Dataset::unlinkFrom(Dataset &master)
{
    std::erase(master.m_d->details, this);
}

void Dataset::notify(DataEvent event, Field *field)
{
    if (event != DataEvent::UpdateRecord)
        for (Dataset *detail : std::vector(m_d->details))
            detail->followMaster();
    if (m_controlsDisabled > 0) {
        m_d->changedWhileDisabled = true;
        return;
    }
    for (DataSource *source : std::vector(m_d->sources))
        if (std::find(m_d->sources.begin(), m_d->sources.end(), source) != m_d->sources.end())
            source->notify(event, field);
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
        for (DataSource *source : std::vector(m_dataset.m_d->sources)) {
            try {
                source->notify(event);
            } catch (const Error &) { // the next refresh shows it
            }
        }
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
