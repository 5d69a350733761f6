import { memo } from 'react'
import styles from './Build.module.css'

type DiffLook = 'added' | 'removed' | 'place' | 'file' | 'plain'

/** Also for files that git only names with "??". */
export function diffLineClass(line: string): DiffLook {
  if (line.startsWith('+') && !line.startsWith('+++')) return 'added'
  if (line.startsWith('-') && !line.startsWith('---')) return 'removed'
  if (line.startsWith('@@') || line.startsWith('??')) return 'place'
  return line.startsWith('diff ') ? 'file' : 'plain'
}

/** What the agent changed in the working folder and nobody has committed. */
export const WorkingDiff = memo(function WorkingDiff({ diff }: { diff: string }) {
  return (
    <section aria-label="Working diff · uncommitted" className={styles.diff}>
      <h2>Working diff · uncommitted</h2>
      <pre>
        {diff
          .trimEnd()
          .split('\n')
          .map((line, index) => (
            <span key={index} data-look={diffLineClass(line)}>
              {line || ' '}
            </span>
          ))}
      </pre>
    </section>
  )
})
