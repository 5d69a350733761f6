/*
 * Lists posts made elsewhere with their account, day and present numbers. The account and day
 * columns and the name cell are the ones PostResults uses, so both tables read alike. Rows and
 * error arrive together as props, and either may be there without the other.
 */
import type { OutsidePost } from '@quorvane/api-server'
import { Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import type { TableColumn } from '../../../components/table/column.ts'
import type { Sort } from '../../../components/table/sort.ts'
import { Table } from '../../../components/table/Table.tsx'
import { useVisitState } from '../../../lib/visit-state.ts'
import { PostName, postAccount, postDay } from './post-cells.tsx'
import { Reading } from './Reading.tsx'

const AS_LISTED: Sort = { key: '', direction: 1 }

/** Posts on the company's accounts that somebody made elsewhere. */
export function OutsidePosts({ rows, error }: { rows: readonly OutsidePost[]; error: string | null }) {
  // Stands above the early return because React needs the same hooks to run on every render.
  const [sort, setSort] = useVisitState('outside sort', AS_LISTED)
  if (!rows.length && !error) return null
  return (
    <Section label="Outside Quorvane">
      {error && <Failed error={error} />}
      {rows.length > 0 && (
        <Table
          label="Outside Quorvane"
          columns={COLUMNS}
          rows={rows}
          rowId={post => post.id}
          sort={sort}
          onSort={setSort}
        />
      )}
    </Section>
  )
}

const COLUMNS: TableColumn<OutsidePost>[] = [
  { key: 'post', title: 'Post', width: 212, cell: post => <PostName post={post} /> },
  postAccount(),
  postDay(),
  {
    key: 'now',
    title: 'Now',
    width: 320,
    // The row's metrics are passed with a fixed status, so Reading goes by the metrics alone: an
    // empty list shows "Unavailable", not a dash.
    cell: ({ metrics }) => <Reading reading={{ status: 'available', metrics }} />,
  },
]
