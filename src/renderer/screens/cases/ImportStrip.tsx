import { Button } from '../../components/Button.tsx'
import { grouped } from '../../lib/counted.ts'
import type { CxImport } from './import.data.ts'
import type { CxImportProgress } from './import-runner.ts'
import styles from './queue.module.css'

const PREFIX: Partial<Record<CxImportProgress['phase'], string>> = {
  running: 'Importing cases…',
  waiting: 'Waiting for the current sync to finish…',
  stopping: 'Stopping after the current batch…',
  stopped: 'Refresh stopped.',
  completed: 'Refresh complete.',
}

/** How far an import by hand is. */
export function ImportStrip({ load: { phase, error, imported, busy, stop } }: { load: CxImport }) {
  if (phase === 'idle') return null
  return (
    <div role={phase === 'failed' ? 'alert' : 'status'} className={styles.strip} data-phase={phase}>
      <p>
        {phase === 'failed' ? error : PREFIX[phase]} {grouped(imported)} cases imported or updated.
        {busy && ' Keep this page open until refresh finishes.'}
      </p>
      {busy && (
        <Button size="small" disabled={phase === 'stopping'} onClick={stop}>
          {phase === 'stopping' ? 'Stopping…' : 'Stop refresh'}
        </Button>
      )}
    </div>
  )
}
