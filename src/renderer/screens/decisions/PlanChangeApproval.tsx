import type { PayloadOf } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { DecisionCard } from '../../components/DecisionCard.tsx'
import { DecisionFooter, type DecisionWords } from '../../components/DecisionFooter.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import type { DecisionMark } from '../../data/decisions.data.ts'
import styles from './changes.module.css'
import { PlanEdits } from './PlanEdits.tsx'

const DECIDED: Record<DecisionMark, string> = {
  APPROVE: '✓ Change approved',
  REVISE: '↻ Revision requested',
  REJECT: '○ Change rejected',
}

const WORDS: DecisionWords = {
  hint: 'Approve applies exactly these edits and locks the tasks again.',
  accept: 'Approve change',
  reject: 'Reject change',
  askRevision: 'What must change in this proposal',
  askRejection: 'Why the plan should stay as approved (optional)',
}

interface Decisions {
  actionId: string
  /** A decision is on its way to the server. */
  deciding: boolean
  onApprove(actionId: string): void
  onRevise(actionId: string, reason: string): void
  onReject(actionId: string, reason?: string): void
}

/** A change that an agent proposes to a plan the founder approved. */
export function PlanChangeApproval({
  change,
  decided,
  actionId,
  deciding,
  onApprove,
  onRevise,
  onReject,
}: Decisions & { change: PayloadOf<'change_initiative_plan'>; decided: DecisionMark | undefined }) {
  const [whole, setWhole] = useState(false)
  return (
    <DecisionCard
      waits
      aria-label="Plan change awaiting your approval"
      title="Plan change"
      about={change.initiativeTitle}
      mark={<Chip tone="amb">Awaiting your approval</Chip>}
    >
      {change.summary && (
        <p>
          <SeenText prose text={change.summary} />
        </p>
      )}
      <PlanEdits change={change} whole={whole} />
      <Button size="small" className={styles.toggle} aria-expanded={whole} onClick={() => setWhole(!whole)}>
        {whole ? 'Hide full change' : 'Show full change'}
      </Button>
      <DecisionFooter
        actionId={actionId}
        words={WORDS}
        decided={decided && DECIDED[decided]}
        deciding={deciding}
        onAccept={() => onApprove(actionId)}
        onRevise={reason => onRevise(actionId, reason)}
        onReject={reason => onReject(actionId, reason)}
      />
    </DecisionCard>
  )
}
