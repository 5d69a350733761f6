import { Chip } from '../../components/Chip.tsx'
import { FilterBar, SearchField } from '../../components/FilterBar.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import type { TableColumn } from '../../components/table/column.ts'
import type { Sort } from '../../components/table/sort.ts'
import { Table } from '../../components/table/Table.tsx'
import { type AudienceRecord, audienceName, reasonName, stageName } from '../../data/sales.model.ts'
import { counted } from '../../lib/counted.ts'
import { formatDate } from '../../lib/dates.ts'
import { useVisitState } from '../../lib/visit-state.ts'
import type { LeadViewProps } from './lead-view.ts'
import { DueChip } from './SalesMarks.tsx'
import { type Lead, leadStatus, stageIndex } from './sales-view.ts'

const STATUSES = [
  { value: 'all', label: 'All statuses' },
  { value: 'active', label: 'Active' },
  { value: 'lost', label: 'Lost' },
  { value: 'won', label: 'Won' },
]
const BY_DUE_DAY: Sort = { key: 'due', direction: 1 }

export function SalesLeads(props: LeadViewProps & { audiences: readonly AudienceRecord[] }) {
  const { leads, pipeline, openId, onOpen } = props
  const [search, setSearch] = useVisitState('lead search', '')
  const [status, setStatus] = useVisitState('lead status', 'all')
  const [sort, setSort] = useVisitState('lead sort', BY_DUE_DAY)
  const wanted = search.trim().toLowerCase()
  const rows = leads.filter(
    lead =>
      (status === 'all' || leadStatus(lead, pipeline) === status) &&
      [lead.title, lead.company, lead.email, lead.note].join(' ').toLowerCase().includes(wanted),
  )
  return (
    <>
      <FilterBar result={counted(rows.length, 'lead')}>
        <SearchField
          label="Search leads"
          placeholder="Search name, company, email or note"
          value={search}
          onChange={setSearch}
        />
        <StudioSelect ariaLabel="Status" value={status} options={STATUSES} onChange={setStatus} />
      </FilterBar>
      {rows.length === 0 ? (
        <Empty>No leads match.</Empty>
      ) : (
        <Table
          label="Leads"
          columns={columnsOf(props)}
          rows={rows}
          rowId={lead => lead.id}
          sort={sort}
          onSort={setSort}
          currentId={openId}
          onOpen={(lead, order) => onOpen(lead.id, order)}
        />
      )}
    </>
  )
}

type Known = Pick<LeadViewProps, 'pipeline' | 'today'> & { audiences: readonly AudienceRecord[] }

const columnsOf = ({ pipeline, audiences, today }: Known): TableColumn<Lead>[] => [
  { key: 'name', title: 'Name', width: 152, value: lead => lead.title, cell: lead => lead.title },
  plain('audience', 'Audience', 124, lead => audienceName(audiences, lead.audienceId)),
  {
    key: 'stage',
    title: 'Stage',
    width: 84,
    value: lead => stageIndex(pipeline, lead.stageId),
    cell: lead => stageName(pipeline, lead.stageId),
  },
  {
    key: 'status',
    title: 'Status',
    width: 112,
    value: lead => leadStatus(lead, pipeline),
    cell: lead =>
      ({
        lost: <Chip tone="crit">{reasonName(pipeline, lead.lostReasonId)}</Chip>,
        won: <Chip tone="ok">Won</Chip>,
        active: 'Active',
      })[leadStatus(lead, pipeline)],
  },
  plain('source', 'Source', 130, lead => lead.source.label),
  {
    key: 'fit',
    title: 'Fit',
    width: 48,
    numeric: true,
    value: lead => lead.fit,
    cell: lead => lead.fit ?? '–',
  },
  {
    key: 'touches',
    title: 'Touches',
    width: 76,
    numeric: true,
    value: lead => lead.sentAt.length,
    cell: lead => lead.sentAt.length,
  },
  {
    key: 'last',
    title: 'Last activity',
    width: 96,
    value: lead => lead.lastActivityAt,
    cell: lead => formatDate(lead.lastActivityAt),
  },
  {
    key: 'due',
    title: 'Due',
    width: 112,
    value: lead => lead.dueDate,
    cell: lead => <DueChip lead={lead} pipeline={pipeline} today={today} />,
  },
  ...pipeline.fields.map(
    ({ id, name, type }): TableColumn<Lead> => ({
      key: `field:${id}`,
      title: name,
      width: 92,
      numeric: type === 'number',
      value: lead => lead.fields[id],
      cell: lead => lead.fields[id] ?? '–',
    }),
  ),
]

const plain = (
  key: string,
  title: string,
  width: number,
  value: (lead: Lead) => string,
): TableColumn<Lead> => ({
  key,
  title,
  width,
  value,
  cell: value,
})
