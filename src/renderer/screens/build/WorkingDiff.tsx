import { memo, useState } from 'react'
import { counted } from '../../lib/counted.ts'
import styles from './Build.module.css'

type DiffLook = 'added' | 'removed' | 'place' | 'file' | 'plain'

/** A line that was added may itself begin with "++": only the head of a file has names there. */
export function diffLooks(lines: readonly string[]): DiffLook[] {
  let inHead = false
  return lines.map(line => {
    if (line.startsWith('diff ')) inHead = true
    if (line.startsWith('@@') || line.startsWith('?? ')) inHead = false
    if (inHead) return line.startsWith('diff ') ? 'file' : 'plain'
    if (line.startsWith('+')) return 'added'
    if (line.startsWith('-')) return 'removed'
    // Git only names some new files, with "??".
    return line.startsWith('@@') || line.startsWith('??') ? 'place' : 'plain'
  })
}

/** A taller one would push the agent's last words out of sight, so that it waits for a press. */
const MOST_LINES = 16

/** What the agent changed in the working folder and nobody has committed. */
export const WorkingDiff = memo(function WorkingDiff({ diff }: { diff: string }) {
  const lines = diff.trimEnd().split('\n')
  const looks = diffLooks(lines)
  const [choice, setChoice] = useState<boolean | null>(null)
  const isOpen = choice ?? lines.length <= MOST_LINES
  const count = (...wanted: DiffLook[]) => looks.filter(look => wanted.includes(look)).length
  const files = count('file') + lines.filter(line => line.startsWith('?? ')).length
  return (
    <section aria-label="Working diff · uncommitted" className={styles.diff}>
      <h2>
        <button type="button" aria-expanded={isOpen} onClick={() => setChoice(!isOpen)}>
          Working diff · uncommitted
          <span>
            {counted(files, 'file')} · +{count('added')} −{count('removed')}
          </span>
        </button>
      </h2>
      {isOpen && (
        <pre>
          {lines.map((line, index) => (
            <span key={index} data-look={looks[index]}>
              {line || ' '}
            </span>
          ))}
        </pre>
      )}
    </section>
  )
})
