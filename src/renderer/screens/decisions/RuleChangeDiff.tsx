import { memo, useMemo } from 'react'
import { type DiffLine, diffHunks, diffWords } from '../../components/diff/text-diff.ts'
import { SeenText } from '../../components/SeenText.tsx'
import { counted } from '../../lib/counted.ts'
import styles from './changes.module.css'

interface DrawnLine extends DiffLine {
  /** Which words changed, where the line took the place of another. */
  words?: DiffLine[]
}

/** Each stretch of changed lines, removed ones first, paired to mark the words that changed. */
export function drawn(lines: readonly DiffLine[]): DrawnLine[] {
  const result: DrawnLine[] = []
  for (let at = 0; at < lines.length; ) {
    if (lines[at]!.type === 'same') {
      result.push(lines[at++]!)
      continue
    }
    const next = lines.findIndex((line, index) => index > at && line.type === 'same')
    const stretch = lines.slice(at, next < 0 ? undefined : next)
    at += stretch.length
    const removed = stretch.filter(line => line.type === 'del')
    const added = stretch.filter(line => line.type === 'add')
    const words = removed
      .slice(0, added.length)
      .map((line, index) => diffWords(line.text, added[index]!.text))
    const marked = (side: DiffLine[], other: DiffLine['type']) =>
      side.map((line, index) =>
        words[index] ? { ...line, words: words[index].filter(run => run.type !== other) } : line,
      )
    result.push(...marked(removed, 'add'), ...marked(added, 'del'))
  }
  return result
}

function countLine(added: number, removed: number): string {
  if (!added && !removed) return 'The text is unchanged.'
  if (!added) return `${counted(removed, 'line')} removed`
  return `${counted(added, 'line')} added${removed ? `, ${removed} removed` : ''}`
}

/** What a proposal does to a document: the changes, and the whole text as it would be. */
export const RuleChangeDiff = memo(function RuleChangeDiff({
  before,
  after,
}: {
  before: string
  after: string
}) {
  const diff = useMemo(() => {
    const { hunks, ...rest } = diffHunks(before, after)
    return { ...rest, hunks: hunks.map(({ skipped, lines }) => ({ skipped, lines: drawn(lines) })) }
  }, [before, after])
  return (
    <div className={styles.diff}>
      <p className={styles.hint}>{countLine(diff.added, diff.removed)}</p>
      {diff.hunks.length > 0 && (
        <div className={styles.hunks}>
          {diff.hunks.map(({ skipped, lines }, index) => (
            <div key={index}>
              <Gap lines={skipped} />
              {lines.map((line, at) => (
                <Line key={at} line={line} />
              ))}
            </div>
          ))}
          <Gap lines={diff.trailing} />
        </div>
      )}
      <details>
        <summary>Whole document after the change</summary>
        <pre className={styles.whole}>
          <SeenText prose text={after} />
        </pre>
      </details>
    </div>
  )
})

const Gap = ({ lines }: { lines: number }) =>
  lines > 0 && <p className={styles.gap}>{counted(lines, 'unchanged line')}</p>

const GUTTER = { same: ' ', add: '+', del: '-' }

function Line({ line: { type, text, words } }: { line: DrawnLine }) {
  const Mark = type === 'add' ? 'ins' : 'del'
  return (
    <div className={styles.line} data-type={type}>
      <span aria-hidden="true">{GUTTER[type]}</span>
      <span>
        {type === 'same' ? (
          <SeenText prose text={text || ' '} />
        ) : words ? (
          words.map((run, index) =>
            run.type === 'same' ? (
              <SeenText key={index} prose text={run.text} />
            ) : (
              <Mark key={index} data-word="">
                <SeenText prose text={run.text} />
              </Mark>
            ),
          )
        ) : (
          <Mark>
            <SeenText prose text={text || ' '} />
          </Mark>
        )}
      </span>
    </div>
  )
}
