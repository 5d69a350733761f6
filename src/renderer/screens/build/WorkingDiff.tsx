import { memo, useMemo, useState } from 'react'
import { counted } from '../../lib/counted.ts'
import styles from './WorkingDiff.module.css'
import { type DiffPart, diffParts } from './working-diff.ts'

/** A taller one would push the agent's last words out of sight, so that it waits for a press. */
const MOST_LINES = 16
/** Code that a program packed stands on one line, which would take longer to lay out than all others. */
const LONGEST_LINE = 2000

/** What the agent changed in the working folder and nobody has committed. */
export const WorkingDiff = memo(function WorkingDiff({ diff }: { diff: string }) {
  const parts = useMemo(() => diffParts(diff), [diff])
  const [choice, setChoice] = useState<boolean | null>(null)
  const sum = (count: (part: DiffPart) => number) => parts.reduce((total, part) => total + count(part), 0)
  const isShort = sum(({ lines }) => lines.length) <= MOST_LINES
  const isOpen = choice ?? isShort
  const files = sum(part => part.files)
  return (
    <section aria-label="Working diff · uncommitted" className={styles.diff}>
      <h2>
        <button type="button" aria-expanded={isOpen} onClick={() => setChoice(!isOpen)}>
          Working diff · uncommitted
          {files > 0 && (
            <span>
              {counted(files, 'file')} · +{sum(part => part.added)} −{sum(part => part.removed)}
              {parts.some(part => part.isCut) && ' and more'}
            </span>
          )}
        </button>
      </h2>
      {isOpen && (
        <div className={styles.parts}>
          {parts.map(part =>
            part.name === null ? (
              <Lines key="" part={part} />
            ) : (
              <File key={part.name} part={part} startsOpen={isShort || files === 1} />
            ),
          )}
        </div>
      )}
    </section>
  )
})

function File({ part, startsOpen }: { part: DiffPart; startsOpen: boolean }) {
  const [isOpen, setIsOpen] = useState(startsOpen)
  const { name, files, added, removed, isCut } = part
  return (
    <article>
      <h3>
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <b title={name ?? undefined}>{name}</b>{' '}
          <span>{files > 1 ? files : `+${added} −${removed}${isCut ? ' and more' : ''}`}</span>
        </button>
      </h3>
      {isOpen && <Lines part={part} />}
    </article>
  )
}

const Lines = ({ part: { lines } }: { part: DiffPart }) => (
  <pre>
    {lines.map(({ text, look }, index) => (
      <span key={index} data-look={look}>
        {text.length > LONGEST_LINE ? `${text.slice(0, LONGEST_LINE)} …` : text || ' '}
      </span>
    ))}
  </pre>
)
