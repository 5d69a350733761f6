import type { ReactNode, Ref } from 'react'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import type { TranscriptEntry } from '../../data/builds.model.ts'
import { displayCase } from '../../lib/display-case.ts'
import { SavedAttachments } from '../attachments/SavedAttachments.tsx'
import { WorkingRow } from '../status/Working.tsx'
import { Stream, type StreamHandle } from '../stream/Stream.tsx'
import { AgentMessage } from './AgentMessage.tsx'
import { FounderMessage } from './FounderMessage.tsx'
import { ReceiptRow } from './ReceiptRow.tsx'
import { ToolRow } from './ToolRow.tsx'
import styles from './transcript.module.css'
import { WholeStep } from './WholeStep.tsx'

const keyOf = ({ id }: TranscriptEntry) => id

/** A guess that spares the list most corrections: a tool call is one line, about 100 letters make a line of text. */
const estimate = ({ tool, text, attachments }: TranscriptEntry) =>
  tool ? 33 : 56 + Math.ceil((text?.length ?? 0) / 100) * 20 + (attachments ? 136 : 0)

/** Everything said and done in a Build. It scrolls by itself and fills the height that it is given. */
export const BuildTranscript = ({
  transcript,
  running,
  begun = true,
  waitsFor = [],
  after,
  place,
  ref,
}: {
  transcript: readonly TranscriptEntry[]
  running: boolean
  /** Its first turn may still wait for something else. */
  begun?: boolean
  /** Titles of the tasks that it begins after. */
  waitsFor?: readonly string[] | undefined
  /** Stands beneath the last row, and scrolls along. */
  after?: ReactNode
  /** Name under which the reader's place is kept. */
  place?: string
  ref?: Ref<StreamHandle>
}) => (
  <Stream
    ref={ref}
    rows={transcript}
    keyOf={keyOf}
    estimate={estimate}
    Row={TranscriptRow}
    place={place}
    after={
      <>
        {transcript.length === 0 && (
          <p className={styles.note}>
            {begun ? 'The first turn is running.' : 'The first turn has not begun yet.'}
          </p>
        )}
        {waitsFor.length > 0 && (
          <p className={styles.note}>It begins by itself after: {waitsFor.join('; ')}</p>
        )}
        {running && <WorkingRow />}
        {after}
      </>
    }
  />
)

function TranscriptRow({ row: { tool, who, ai, at, text, ...entry } }: { row: TranscriptEntry }) {
  const { bodyOf } = entry
  if (tool)
    return (
      <ToolRow
        tool={tool}
        meta={entry.meta}
        at={at}
        body={bodyOf ? <WholeStep id={entry.id}>{bodyOf}</WholeStep> : (entry.body ?? null)}
      />
    )
  const files = { ids: entry.attachments, details: entry.attachmentDetails }
  if (!ai && who !== 'SYSTEM')
    return (
      <FounderMessage at={at}>
        <MarkdownLite typed md={text ?? ''} />
        <SavedAttachments {...files} align="end" />
      </FounderMessage>
    )
  const isSystem = who === 'SYSTEM'
  return (
    <AgentMessage author={displayCase(who ?? '')} at={at} ofSystem={isSystem}>
      <MarkdownLite md={text ?? ''} />
      {!isSystem && <SavedAttachments {...files} />}
      {!isSystem && entry.receipt && <ReceiptRow summary={entry.receipt} />}
    </AgentMessage>
  )
}
