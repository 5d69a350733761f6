import type { AutomationRun } from '@quorvane/api-server'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import { formatDateTime } from '../../lib/dates.ts'
import { AgentMessage } from './AgentMessage.tsx'
import { FounderMessage } from './FounderMessage.tsx'
import styles from './transcript.module.css'

type Run = Pick<AutomationRun, 'errorMessage' | 'transcript'>

/** What was said in one saved run of an agent: its words, why it failed, or what it is at. */
export const SavedWords = ({
  run: { errorMessage, transcript },
  agent,
  without,
}: {
  run: Run
  agent: string
  /** The standing question of each run, which its room shows once. */
  without?: string
}) => {
  const spoken = transcript.messages.filter(
    ({ role, text }) => role !== 'user' || text.trim() !== without?.trim(),
  )
  return (
    <>
      {spoken.map(({ role, text, at }, index) =>
        role === 'user' ? (
          <FounderMessage key={index} at={formatDateTime(at)}>
            <MarkdownLite typed md={text} />
          </FounderMessage>
        ) : (
          <AgentMessage key={index} author={agent} at={formatDateTime(at)}>
            <MarkdownLite md={text} />
          </AgentMessage>
        ),
      )}
      {errorMessage && <p className={styles.failed}>{errorMessage}</p>}
      {!spoken.length && !errorMessage && <p className={styles.note}>{transcript.activity}</p>}
    </>
  )
}
