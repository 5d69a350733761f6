import { useMemo } from 'react'
import { type DiffLine, diffLines, sideBySideRows } from '../../../components/diff/text-diff.ts'
import { MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import styles from './DiffView.module.css'

/** Two texts beside each other, line by line. */
export function DiffView({ before, after }: { before: string; after: string }) {
  const { rows, added, removed } = useMemo(() => {
    const lines = diffLines(before, after)
    const count = (type: DiffLine['type']) => lines.filter(line => line.type === type).length
    return { rows: sideBySideRows(lines), added: count('add'), removed: count('del') }
  }, [before, after])
  return (
    <div>
      <p className={styles.counts}>
        <b data-type="add">+{added}</b> · <b data-type="del">−{removed}</b>
      </p>
      <div className={styles.rows}>
        {rows.map(({ left, right }, index) => (
          <div key={index} className={styles.row}>
            <Side line={left} />
            <Side line={right} />
          </div>
        ))}
      </div>
    </div>
  )
}

const Side = ({ line }: { line: DiffLine | null }) => (
  <div data-type={line?.type}>{line?.text.trim() ? <MarkdownLite md={line.text} /> : '\u00a0'}</div>
)
