import { CircleDot, Ellipsis } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../components/Button.tsx'
import { Board } from '../components/board/Board.tsx'
import { Chip } from '../components/Chip.tsx'
import { FilterBar, SearchField } from '../components/FilterBar.tsx'
import { List } from '../components/list/List.tsx'
import { ListRow } from '../components/list/ListRow.tsx'
import { Section } from '../components/Section.tsx'
import { StudioSelect } from '../components/StudioSelect.tsx'
import { Tabs } from '../components/Tabs.tsx'
import type { TableColumn } from '../components/table/column.ts'
import type { Sort } from '../components/table/sort.ts'
import { Table } from '../components/table/Table.tsx'
import { counted } from '../lib/counted.ts'

interface Lead {
  id: string
  name: string
  company: string
  stage: string
  fit: number | null
  due: string | null
}

const STAGES = ['Found', 'Qualified', 'Contacted', 'Replied', 'Won']
const NAMES = ['Ines Ferro', 'Jonas Holt', 'Maya Lindqvist', 'Tom Achterberg', 'Priya Raman', 'Luca Moretti']
export const LEADS: Lead[] = Array.from({ length: 400 }, (_, index) => ({
  id: `lead-${index}`,
  name: `${NAMES[index % 6]}${index > 5 ? ` ${index}` : ''}`,
  company: ['Ferro Marine', 'Holt & Daughters', 'Northwind'][index % 3]!,
  stage: STAGES[(index * 7) % 5]!,
  fit: index % 4 === 3 ? null : (index * 37) % 100,
  due: index % 5 === 2 ? null : `2026-03-${String((index % 27) + 1).padStart(2, '0')}`,
}))

const COLUMNS: TableColumn<Lead>[] = [
  { key: 'name', title: 'Name', width: 180, value: lead => lead.name, cell: lead => lead.name },
  { key: 'company', title: 'Company', width: 150, value: lead => lead.company, cell: lead => lead.company },
  {
    key: 'stage',
    title: 'Stage',
    width: 100,
    value: lead => STAGES.indexOf(lead.stage),
    cell: lead => <Chip tone={lead.stage === 'Won' ? 'ok' : 'mut'}>{lead.stage}</Chip>,
  },
  {
    key: 'fit',
    title: 'Fit',
    width: 64,
    numeric: true,
    value: lead => lead.fit,
    cell: lead => lead.fit ?? '–',
  },
  { key: 'due', title: 'Due', width: 100, value: lead => lead.due, cell: lead => lead.due ?? '–' },
]

export function Collections() {
  return (
    <>
      <Section label="List: fixed columns, arrows or j and k">
        <List columns="92px 48px">
          <ListRow
            to="/"
            title="Season opening"
            detail="Posts, one ad, a credit for early birds."
            cells={[<Chip>Plan</Chip>, '9h ago']}
          />
          <ListRow
            to="/"
            current
            title="One description of a berth that fits all sixty-one marinas, their piers, buoys and boxes"
            detail="Gives way first"
            cells={[<Chip tone="amb">2 to approve</Chip>, '3d ago']}
          />
          <ListRow to="/" title="Quiet hours" cells={[null, 'now']} />
        </List>
      </Section>
      <Section label="List: two lines, unread">
        <List lines="two" columns="44px">
          {['When does the harbour open?', 'Refund for March', 'Two masts, one berth'].map((title, index) => (
            <ListRow
              key={title}
              to="/"
              unread={index === 0}
              lead={<CircleDot size={15} />}
              title={title}
              detail="Customer: We arrive on the 3rd and would like to know whether the crane works on Sundays."
              cells={['Mar 3']}
              actions={
                <IconButton label="More">
                  <Ellipsis />
                </IconButton>
              }
            />
          ))}
        </List>
      </Section>
      <Leads />
      <Stages />
    </>
  )
}

function Leads() {
  const [search, setSearch] = useState('')
  const [stage, setStage] = useState('all')
  const [sort, setSort] = useState<Sort>({ key: 'fit', direction: -1 })
  const [open, setOpen] = useState<string | null>('lead-2')
  const found = LEADS.filter(
    lead =>
      (stage === 'all' || lead.stage === stage) &&
      lead.name.toLowerCase().includes(search.trim().toLowerCase()),
  )
  return (
    <Section label="Filter bar and table">
      <FilterBar result={counted(found.length, 'lead')}>
        <SearchField label="Search leads" value={search} onChange={setSearch} />
        <StudioSelect
          ariaLabel="Stage"
          value={stage}
          onChange={setStage}
          options={[
            { value: 'all', label: 'All stages' },
            ...STAGES.map(each => ({ value: each, label: each })),
          ]}
        />
      </FilterBar>
      <div style={{ '--table-height': '300px', marginTop: 8 } as React.CSSProperties}>
        <Table
          label="Leads"
          columns={COLUMNS}
          rows={found}
          rowId={lead => lead.id}
          sort={sort}
          onSort={setSort}
          currentId={open}
          onOpen={lead => setOpen(lead.id)}
        />
      </div>
    </Section>
  )
}

function Stages() {
  const [leads, setLeads] = useState(() => LEADS.slice(0, 34))
  const [look, setLook] = useState<'today' | 'board'>('board')
  return (
    <Section label="Tabs and board: drag, or Shift with an arrow">
      <Tabs
        label="Sales views"
        value={look}
        onChange={setLook}
        tabs={[
          { value: 'today', label: 'Today', count: 4 },
          { value: 'board', label: 'Board' },
        ]}
      />
      <div style={{ '--board-height': '320px', marginTop: 12 } as React.CSSProperties}>
        <Board
          label="Leads by stage"
          columns={STAGES.map(stage => ({
            id: stage,
            title: stage,
            items: leads.filter(lead => lead.stage === stage),
          }))}
          itemId={lead => lead.id}
          onOpen={() => {}}
          onMove={(moved, stage) =>
            setLeads(all => all.map(lead => (lead.id === moved.id ? { ...lead, stage } : lead)))
          }
          card={lead => (
            <>
              <b style={{ fontWeight: 550 }}>{lead.name}</b>
              <span style={{ color: 'var(--dim)', fontSize: 12 }}>{lead.company}</span>
            </>
          )}
        />
      </div>
    </Section>
  )
}
