import { Button } from '../../../components/Button.tsx'
import { BareInput } from '../../../components/fields/TextField.tsx'
import { Section } from '../../../components/Section.tsx'
import styles from './Pipeline.module.css'
import { AddButton, NameInput, Row } from './PipelineRow.tsx'
import type { PipelineDraft } from './pipeline-draft.ts'

const MOST_WAITS = 5

interface SectionProps {
  draft: PipelineDraft
  change(fields: Partial<PipelineDraft>): void
}

export function Cadence({ draft: { waits }, change }: SectionProps) {
  return (
    <Section label="Follow-up cadence">
      {waits.map((wait, at) => (
        <Row key={at}>
          <span>After message {at + 1}, wait</span>
          <BareInput
            label={`Wait after message ${at + 1}`}
            inputMode="numeric"
            className={styles.days}
            value={wait}
            onChange={({ target }) =>
              /^\d*$/.test(target.value) && change({ waits: waits.with(at, target.value) })
            }
          />
          <span>days</span>
        </Row>
      ))}
      <div className={styles.adds}>
        <AddButton
          disabled={waits.length >= MOST_WAITS}
          onClick={() => change({ waits: [...waits, waits.at(-1) ?? '4'] })}
        >
          Add wait
        </AddButton>
        <Button
          size="small"
          variant="quiet"
          disabled={waits.length <= 1}
          onClick={() => change({ waits: waits.slice(0, -1) })}
        >
          Remove last wait
        </Button>
      </div>
    </Section>
  )
}

export function Goal({ draft, change }: SectionProps) {
  return (
    <Section label="Goal">
      <Row>
        <NameInput
          label="Goal label"
          placeholder="What leads add up to"
          value={draft.goalLabel}
          onChange={goalLabel => change({ goalLabel })}
        />
        <BareInput
          label="Goal target"
          placeholder="Target"
          inputMode="decimal"
          className={styles.target}
          value={draft.goalTarget}
          onChange={({ target }) => change({ goalTarget: target.value })}
        />
      </Row>
    </Section>
  )
}
