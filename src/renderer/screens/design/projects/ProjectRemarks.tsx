import { useId } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Notice } from '../../../components/Notice.tsx'
import type { DesignScreen } from '../design-screen.ts'
import styles from './projects.module.css'

/** What an import left out or couldn't do: whole sentences, which have no room in the toolbar. */
export function ProjectRemarks({ screen: { note, tell } }: { screen: DesignScreen }) {
  const label = useId()
  const [first, ...more] = new Set(note?.remarks)
  if (!note || first === undefined) return null
  return (
    <Notice
      actions={
        <Button size="small" variant="quiet" onClick={() => tell({ ...note, remarks: [] }, note.projectId)}>
          Close
        </Button>
      }
    >
      {more.length === 0 ? (
        first
      ) : (
        <>
          <p id={label}>Some things came in otherwise than they were:</p>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a long list scrolls by keyboard as well */}
          <ul aria-labelledby={label} className={styles.remarks} tabIndex={0}>
            {[first, ...more].map(remark => (
              <li key={remark}>{remark}</li>
            ))}
          </ul>
        </>
      )}
    </Notice>
  )
}
