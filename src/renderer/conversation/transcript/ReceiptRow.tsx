import { ChevronRight } from 'lucide-react'
import { Chip } from '../../components/Chip.tsx'
import { useUnfolded } from '../stream/unfolded.ts'
import { useTurnReceipt } from '../turn-receipt.data.ts'
import styles from './transcript.module.css'
import { receiptGroups } from './turn-receipt.ts'

export interface TurnReceiptSummary {
  runId: string
  entryCount: number
}

/** Says how much a reply rests on; the sources are read when the founder asks for them. */
export function ReceiptRow({ summary }: { summary: TurnReceiptSummary }) {
  const [open, toggle] = useUnfolded('receipt')
  return (
    <div className={styles.receipt}>
      <button type="button" aria-expanded={open} className={styles.receiptLine} onClick={toggle}>
        <ChevronRight size={12} aria-hidden="true" className={styles.chevron} />
        Read {summary.entryCount} sources
      </button>
      {open && <Sources runId={summary.runId} />}
    </div>
  )
}

function Sources({ runId }: { runId: string }) {
  const { data, loading, error } = useTurnReceipt(runId)
  return (
    <div className={styles.sources}>
      {loading && <p className={styles.note}>Loading the receipt…</p>}
      {error && (
        <p role="alert" className={styles.failed}>
          {error}
        </p>
      )}
      {data?.entries.length === 0 && <p className={styles.note}>This turn recorded no sources.</p>}
      {data &&
        receiptGroups(data).map(({ heading, lines }) => (
          <section key={heading} aria-label={heading}>
            <p className={styles.kind}>{heading}</p>
            <ul>
              {lines.map(({ ref, label, stale, names }) => (
                <li key={ref} className={styles.source}>
                  {label}
                  {stale && <Chip tone="crit">Stale</Chip>}
                  {names && <code>{names}</code>}
                </li>
              ))}
            </ul>
          </section>
        ))}
    </div>
  )
}
