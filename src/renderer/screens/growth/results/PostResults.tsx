/*
 * Shows how each published post did on its first day and after a week, with a verdict against its
 * pool. The component first settles loading, failure and emptiness, and only then draws the table.
 * resultRows picks the two readings for each row, and the columns below pass them to Reading.
 * Verdict turns the pool figure into a chip and, for posts above their pool, a link that starts an
 * ad.
 */
import type { SocialResultRow } from '@quorvane/api-server'
import { Link } from 'react-router'
import { LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import type { TableColumn } from '../../../components/table/column.ts'
import type { Sort } from '../../../components/table/sort.ts'
import { Table } from '../../../components/table/Table.tsx'
import type { LoadState } from '../../../data/load-state.ts'
import { useVisitState } from '../../../lib/visit-state.ts'
import { CONNECT } from '../connect.ts'
import { PostName, postAccount, postDay } from './post-cells.tsx'
import { Reading } from './Reading.tsx'
import { boostPath, isWorthBoosting, poolChip, type ResultRow, resultRows } from './readings.ts'
import styles from './results.module.css'

interface PostResultsProps extends LoadState {
  rows: readonly SocialResultRow[]
  /** Why no numbers come in. */
  note: string | null
  /** Unknown until it was read. */
  isConnected: boolean | undefined
}

/** The newest first, until a heading is pressed. */
const AS_LISTED: Sort = { key: '', direction: 1 }

/**
 * The checks run in order: loading hides everything, an error fills the place only when there are
 * no rows, and otherwise it stands above the rows still held. The sort hook comes before them all,
 * so it runs on every render.
 */
export function PostResults({ rows, note, loading, error, retry, isConnected }: PostResultsProps) {
  const [sort, setSort] = useVisitState('results sort', AS_LISTED)
  if (loading) return <LoadingIndicator label="Loading results…" />
  if (!rows.length && error) return <Failed error={error} retry={retry} />
  // The connect button needs an explicit false. While the account state is undefined it stays
  // away, so people with a connected account don't see it flash up.
  if (!rows.length)
    return (
      <Empty
        title="No published posts yet."
        action={isConnected === false && <LinkButton to={CONNECT}>Connect an account</LinkButton>}
      >
        What each post earned will stand here, a day and a week after it went out.
      </Empty>
    )
  return (
    <>
      {error && <Failed error={error} retry={retry} />}
      {note && <Notice>{note}</Notice>}
      <Table
        label="Results"
        columns={COLUMNS}
        rows={resultRows(rows)}
        rowId={row => row.destinationId}
        sort={sort}
        onSort={setSort}
      />
    </>
  )
}

const COLUMNS: TableColumn<ResultRow>[] = [
  {
    key: 'post',
    title: 'Post',
    width: 152,
    // The link goes by postId while the table tells rows apart by destinationId, so rows that
    // share a post lead to the same page.
    cell: row => (
      <Link to={`/growth/posts/${row.postId}`} className={styles.link}>
        <PostName post={row} />
      </Link>
    ),
  },
  postAccount(),
  postDay(),
  { key: 'one', title: 'Day 1', width: 148, cell: row => <Reading reading={row.dayOne} /> },
  {
    key: 'seven',
    title: 'Day 7',
    width: 284,
    // The column's value is the pool figure, not one of the metrics that the cell prints first.
    value: row => row.versusPool,
    cell: row => (
      <span className={styles.verdict}>
        <Reading reading={row.daySeven} />
        <Verdict row={row} />
      </span>
    ),
  },
]

/**
 * Shows nothing when versusPool is null. The chip's text is rounded but its tone and the link go
 * by the exact figure: 1.04 reads "1.0× pool" and still gets the link, while exactly 1 is dim and
 * has none.
 */
const Verdict = ({ row }: { row: ResultRow }) => {
  const verdict = poolChip(row.versusPool)
  return (
    verdict && (
      <>
        <Chip tone={isWorthBoosting(row) ? 'ok' : 'dim'}>{verdict}</Chip>
        {isWorthBoosting(row) && (
          <Link to={boostPath(row)} className={styles.boost}>
            Boost
          </Link>
        )}
      </>
    )
  )
}
