import { SYSTEM_REASONS, SYSTEM_STAGES } from '@quorvane/operating-contracts'
import { ArrowDown, ArrowUp } from 'lucide-react'
import { IconButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Section } from '../../../components/Section.tsx'
import { counted } from '../../../lib/counted.ts'
import type { Lead } from '../sales-view.ts'
import styles from './Pipeline.module.css'
import { AddButton, NameInput, RemoveButton, Row } from './PipelineRow.tsx'
import { made, movedStage, type PipelineDraft, renamed, without, withStage } from './pipeline-draft.ts'

const MOST = { stages: 12, reasons: 20 }

interface SectionProps {
  draft: PipelineDraft
  change(fields: Partial<PipelineDraft>): void
  leads: readonly Lead[]
}

export function Stages({ draft: { stages }, change, leads }: SectionProps) {
  return (
    <Section label="Stages">
      {stages.map((stage, at) => {
        const here = leads.filter(({ stageId }) => stageId === stage.id).length
        const isOwn = at >= SYSTEM_STAGES.length
        return (
          <Row key={stage.id}>
            <NameInput
              label={`Stage ${at + 1} name`}
              value={stage.name}
              onChange={name => change({ stages: renamed(stages, stage.id, name) })}
            />
            {at === stages.length - 1 && <Chip tone="ok">Won stage</Chip>}
            {isOwn && (
              <>
                {here > 0 && <span className={styles.note}>{counted(here, 'lead')} here</span>}
                <IconButton
                  label={`Move ${stage.name} up`}
                  disabled={at === SYSTEM_STAGES.length}
                  onClick={() => change({ stages: movedStage(stages, at, -1) })}
                >
                  <ArrowUp aria-hidden="true" />
                </IconButton>
                <IconButton
                  label={`Move ${stage.name} down`}
                  disabled={at === stages.length - 1}
                  onClick={() => change({ stages: movedStage(stages, at, 1) })}
                >
                  <ArrowDown aria-hidden="true" />
                </IconButton>
                <RemoveButton
                  name={stage.name}
                  disabled={here > 0 || stages.length <= SYSTEM_STAGES.length + 1}
                  onClick={() => change({ stages: without(stages, stage.id) })}
                />
              </>
            )}
          </Row>
        )
      })}
      <AddButton
        disabled={stages.length >= MOST.stages}
        onClick={() => change({ stages: withStage(stages) })}
      >
        Add stage
      </AddButton>
    </Section>
  )
}

export function LostReasons({ draft: { lostReasons }, change, leads }: SectionProps) {
  return (
    <Section label="Lost reasons">
      {lostReasons.map((reason, at) => {
        const lost = leads.filter(({ lostReasonId }) => lostReasonId === reason.id).length
        return (
          <Row key={reason.id}>
            <NameInput
              label={`Reason ${at + 1} name`}
              value={reason.name}
              onChange={name => change({ lostReasons: renamed(lostReasons, reason.id, name) })}
            />
            {lost > 0 && <span className={styles.note}>{counted(lost, 'lead')} lost</span>}
            {at >= SYSTEM_REASONS.length && (
              <RemoveButton
                name={reason.name}
                disabled={lost > 0}
                onClick={() => change({ lostReasons: without(lostReasons, reason.id) })}
              />
            )}
          </Row>
        )
      })}
      <AddButton
        disabled={lostReasons.length >= MOST.reasons}
        onClick={() => change({ lostReasons: [...lostReasons, { ...made(), name: 'New reason' }] })}
      >
        Add reason
      </AddButton>
    </Section>
  )
}
