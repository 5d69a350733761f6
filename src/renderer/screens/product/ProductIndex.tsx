import { WORK_CAPABILITIES, WORK_HORIZONS, WORK_STATUSES } from '@quorvane/operating-contracts'
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { FilterBar, SearchField } from '../../components/FilterBar.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useWorkItems } from '../../data/work-items.data.ts'
import { workLabel } from '../../data/work-items.model.ts'
import { usePreference, writePreference } from '../../lib/preference.ts'
import { useVisitState } from '../../lib/visit-state.ts'
import { LinearImport } from './LinearImport.tsx'
import { WorkBoard } from './WorkBoard.tsx'
import { WorkList } from './WorkList.tsx'
import { filteredWork, isProductWork, NO_FILTERS, visibleStatuses, workTree } from './work-view.ts'

const VIEW = 'qv:product-view'
const VIEW_CHANGED = 'qv-product-view-change'
const VIEWS = [
  { value: 'board', label: 'Board' },
  { value: 'list', label: 'List' },
] as const

const choices = <Word extends string>(all: string, words: readonly Word[]) => [
  { value: 'all', label: all },
  ...words.map(value => ({ value, label: workLabel(value) })),
]
const STATUSES = choices('All status', WORK_STATUSES)
const CAPABILITIES = choices('All capabilities', WORK_CAPABILITIES)
const HORIZONS = choices('All horizons', WORK_HORIZONS)

/** Every opportunity and task, by where it stands. */
export function ProductIndex() {
  const navigate = useNavigate()
  const view = usePreference(VIEW, VIEW_CHANGED) === 'list' ? 'list' : 'board'
  const [filters, setFilters] = useVisitState('work filters', NO_FILTERS)
  const [importing, setImporting] = useState(false)
  const narrow = (change: Partial<typeof filters>) => setFilters({ ...filters, ...change })
  return (
    <>
      <PageTitle
        title="Product"
        sub="Prioritize opportunities and tasks across every capability."
        right={
          <>
            <Button aria-pressed={importing} onClick={() => setImporting(!importing)}>
              Import from Linear
            </Button>
            <Button onClick={() => navigate('/product/new?kind=opportunity')}>+ Opportunity</Button>
            <Button variant="primary" onClick={() => navigate('/product/new?kind=task')}>
              + Task
            </Button>
          </>
        }
      />
      <FilterBar>
        <Tabs
          look="switch"
          label="Work view"
          tabs={VIEWS}
          value={view}
          onChange={next => writePreference(VIEW, next, VIEW_CHANGED)}
        />
        <SearchField
          label="Search work"
          placeholder="Search work…"
          value={filters.search}
          onChange={search => narrow({ search })}
        />
        <StudioSelect
          ariaLabel="Status filter"
          value={filters.status}
          options={STATUSES}
          onChange={status => narrow({ status: status as typeof filters.status })}
        />
        <StudioSelect
          ariaLabel="Capability filter"
          value={filters.capability}
          options={CAPABILITIES}
          onChange={capability => narrow({ capability: capability as typeof filters.capability })}
        />
        <StudioSelect
          ariaLabel="Horizon filter"
          value={filters.horizon}
          options={HORIZONS}
          onChange={horizon => narrow({ horizon: horizon as typeof filters.horizon })}
        />
        <CheckField label="Archived" checked={filters.archived} onChange={archived => narrow({ archived })} />
      </FilterBar>
      {importing && <LinearImport />}
      <Work view={view} filters={filters} />
    </>
  )
}

function Work({ view, filters }: { view: 'board' | 'list'; filters: typeof NO_FILTERS }) {
  const { records, isPending, error, refetch } = useWorkItems()
  const tree = useMemo(() => workTree(filteredWork(records, filters)), [records, filters])
  if (isPending) return <LoadingIndicator label="Loading work…" />
  if (error && !records.length)
    return (
      <Failed
        error="Work could not be loaded. Check the workspace connection and try again."
        retry={() => refetch()}
      />
    )
  if (!tree.roots.length)
    return records.some(isProductWork) ? (
      <Empty title="No work matches these filters." />
    ) : (
      <Empty title="No opportunities or tasks yet.">
        What your initiatives plan stands here with what you note yourself.
      </Empty>
    )
  const View = view === 'list' ? WorkList : WorkBoard
  return <View tree={tree} all={records} statuses={visibleStatuses(filters.status)} />
}
