import { useMemo } from 'react'
import { type DiffLine, diffLines, sideBySideRows } from '../../../components/diff/text-diff.ts'
import { ExactText } from '../../../components/markdown/ExactText.tsx'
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

/** Where a piece of code begins or ends: alone in its line, it would be drawn as an empty piece. */
const FENCE = /^\s*(```|~~~)/

function Side({ line }: { line: DiffLine | null }) {
  const text = line?.text ?? ''
  return (
    <div data-type={line?.type}>
      {!text.trim() ? '\u00a0' : FENCE.test(text) ? text : <ExactText lite md={text} />}
    </div>
  )
}
