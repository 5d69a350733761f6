import { Board } from '../../components/board/Board.tsx'
import { useCarriedMoves } from '../../components/board/carried-moves.ts'
import { Chip } from '../../components/Chip.tsx'
import { Switch } from '../../components/Switch.tsx'
import type { useSalesActions } from '../../data/sales.data.ts'
import { type AudienceRecord, audienceName, reasonName } from '../../data/sales.model.ts'
import { useVisitState } from '../../lib/visit-state.ts'
import type { LeadViewProps } from './lead-view.ts'
import styles from './Sales.module.css'
import { DueChip } from './SalesMarks.tsx'
import { daysInStage, type Lead } from './sales-view.ts'

interface SalesBoardProps extends LeadViewProps {
  audiences: readonly AudienceRecord[]
  onMove: ReturnType<typeof useSalesActions>['move']
}

const LAST = '9999'
const isLost = (lead: Lead) => Number(lead.status === 'lost')
const byUrgency = (one: Lead, other: Lead) =>
  isLost(one) - isLost(other) || (one.dueDate ?? LAST).localeCompare(other.dueDate ?? LAST)

/** One column a stage. */
export function SalesBoard({ leads, pipeline, audiences, today, openId, onOpen, onMove }: SalesBoardProps) {
  const [showLost, setShowLost] = useVisitState('show lost leads', false)
  const { shownPlace, carryTo } = useCarriedMoves<Lead, string>({
    idOf: lead => lead.id,
    placeOf: lead => lead.stageId,
    revisionOf: lead => lead.revision,
    async save(lead, stageId) {
      const { document } = await onMove({
        recordId: lead.id,
        expectedRevision: lead.revision,
        event: { type: 'move', stageId },
      })
      return { ...lead, stageId: document.stageId, revision: document.revision }
    },
  })
  const columns = pipeline.stages.map(({ id, name }) => ({
    id,
    title: name,
    items: leads
      .filter(lead => shownPlace(lead) === id && (showLost || lead.status !== 'lost'))
      .sort(byUrgency),
  }))
  const order = columns.flatMap(({ items }) => items.map(({ id }) => id))
  const card = (lead: Lead) => {
    const stageId = shownPlace(lead)
    return (
      <>
        <b className={styles.cardTitle} data-lost={lead.status === 'lost' || undefined}>
          {lead.title}
        </b>
        <span className={styles.cardLine}>
          {[audienceName(audiences, lead.audienceId), lead.source.label].filter(Boolean).join(' · ')}
        </span>
        <span className={styles.cardLine}>
          <span>
            {lead.fit !== null && `Fit ${lead.fit} · `}
            {stageId === lead.stageId ? daysInStage(lead, today) : 0}d here
          </span>
          {lead.status === 'lost' ? (
            <Chip tone="crit">{reasonName(pipeline, lead.lostReasonId)}</Chip>
          ) : (
            !['found', 'qualified'].includes(stageId) && (
              <DueChip lead={{ ...lead, stageId }} pipeline={pipeline} today={today} />
            )
          )}
        </span>
      </>
    )
  }
  return (
    <div className={styles.board}>
      <div className={styles.showLost}>
        <Switch ariaLabel="Show lost" checked={showLost} onChange={setShowLost} />
        <span aria-hidden="true">Show lost</span>
      </div>
      <Board
        label="Leads by stage"
        columns={columns}
        itemId={lead => lead.id}
        onOpen={lead => onOpen(lead.id, order)}
        card={card}
        currentId={openId}
        movable={lead => lead.status !== 'lost'}
        onMove={carryTo}
      />
    </div>
  )
}
