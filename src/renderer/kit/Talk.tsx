import { useState } from 'react'
import { Section } from '../components/Section.tsx'
import { AttachButton } from '../conversation/attachments/AttachButton.tsx'
import { AttachmentStrip } from '../conversation/attachments/AttachmentStrip.tsx'
import { useAttachments } from '../conversation/attachments/use-attachments.ts'
import { RoomComposer } from '../conversation/composer/RoomComposer.tsx'
import { EffortPicker } from '../conversation/pickers/EffortPicker.tsx'
import { SessionModelPicker } from '../conversation/pickers/ModelPicker.tsx'
import { type SessionSelection, sessionLevels } from '../conversation/pickers/session-selection.ts'
import { PromptCard } from '../conversation/prompts/PromptCard.tsx'
import { RunStatus } from '../conversation/status/RunStatus.tsx'
import { WorkingPill, WorkingRow } from '../conversation/status/Working.tsx'
import { FounderMessage } from '../conversation/transcript/FounderMessage.tsx'
import { ToolRow } from '../conversation/transcript/ToolRow.tsx'
import { TurnFailureRow } from '../conversation/transcript/TurnFailureRow.tsx'
import type { RunPrompt } from '../data/run-prompt.model.ts'
import styles from './KitPage.module.css'

const COMMANDS = ['clear', 'compact', 'model', 'effort', 'review'].map(name => ({
  name,
  description: `What /${name} does, in one line`,
  argumentHint: name === 'model' ? '<model>' : null,
  source: 'quorvane',
}))

const QUESTION: RunPrompt = {
  id: 'q',
  runId: 'r',
  kind: 'question',
  toolName: 'AskUserQuestion',
  createdAt: '',
  summary: '',
  detail: null,
  more: null,
  questions: [
    {
      question: 'Which bookings may move by themselves?',
      header: 'Scope',
      multiSelect: false,
      options: [
        { label: 'Same harbour (recommended)', description: 'Nobody has to sail further than planned.' },
        { label: 'Any harbour', description: 'Fills more berths, but needs a message to the boater.' },
      ],
    },
    {
      question: 'Who hears of it?',
      header: null,
      multiSelect: true,
      options: ['The boater', 'The harbour master', 'Nobody'].map(label => ({ label, description: null })),
    },
  ],
}

/** What every agent's room embeds. */
export function Talk() {
  const [draft, setDraft] = useState('')
  const [selection, setSelection] = useState<SessionSelection>({ engine: 'claude', model: 'claude-opus-5' })
  const attachments = useAttachments({ allowDocuments: true })
  const idle = { running: false, sending: false, stopping: false, onWithdraw() {}, onSend() {}, onStop() {} }
  return (
    <>
      <Section label="Agents at work">
        <div className={styles.row}>
          {['COMPLETED', 'BUILDING', 'AwaitingInput', 'Failed', 'HELD'].map(status => (
            <RunStatus key={status} status={status} />
          ))}
          <WorkingPill />
          <WorkingPill since={new Date(Date.now() - 250_000).toISOString()} onStop={() => {}} />
        </div>
        <FounderMessage at="Today at 9:12 AM">Move the unpaid bookings first.</FounderMessage>
        <ToolRow tool="$ npm test -- bookings" meta="exit 0" at="9:13 AM" body="212 passed" />
        <ToolRow tool="read src/booking/expire.ts" meta={null} at="9:14 AM" />
        <WorkingRow />
        <TurnFailureRow
          failure={{ message: 'The registry could not be reached.', at: null }}
          retryLabel="Send again"
          retrying={false}
          onRetry={() => {}}
        />
      </Section>
      <Section label="Prompts and composers">
        <div className={styles.fields} style={{ gridTemplateColumns: '1fr' }}>
          <PromptCard prompt={QUESTION} deciding={false} onDecide={() => Promise.reject(new Error())} />
          <RoomComposer
            {...idle}
            bare
            running
            value={draft}
            onChange={setDraft}
            placeholder="Steer this build, or type / for commands…"
            queued={[{ id: '1', content: 'And tell the harbour master.' }]}
            disabledReason={selection.engine === 'deepseek' ? 'Add your DeepSeek API key.' : null}
            onRetryRuntime={() => {}}
            canSend={draft.trim() !== ''}
            onFiles={attachments.addShots}
            commands={{ items: COMMANDS, loading: false, unavailable: null }}
            above={<AttachmentStrip {...attachments} onRemove={attachments.removeShot} />}
          >
            <SessionModelPicker size="sm" selection={selection} onChange={setSelection} />
            <EffortPicker
              levels={sessionLevels(selection.engine, selection.model)}
              effort={selection.effort}
              onChange={effort => setSelection({ ...selection, effort: effort ?? undefined })}
            />
            <AttachButton allowDocuments onFiles={attachments.addShots} />
          </RoomComposer>
        </div>
      </Section>
    </>
  )
}
