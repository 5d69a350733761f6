import { ChevronRight } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { Link } from 'react-router'
import { classes } from '../../../components/classes.ts'
import { inline, MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { SavedAttachments } from '../../../conversation/attachments/SavedAttachments.tsx'
import { useUnfolded } from '../../../conversation/stream/unfolded.ts'
import { FounderMessage } from '../../../conversation/transcript/FounderMessage.tsx'
import { ReceiptRow } from '../../../conversation/transcript/ReceiptRow.tsx'
import { WholeStep } from '../../../conversation/transcript/WholeStep.tsx'
import type { GraphEvent } from '../../../data/graph-event.ts'
import { type GraphTool, graphTool } from '../../../data/tool-call.ts'
import styles from './GraphRow.module.css'
import { bodyOf, foldLine, headline, labelOf, toneOf } from './graph-row.ts'

/** Something said or done in the conversation. */
export const GraphRow = memo(function GraphRow({ row }: { row: GraphEvent }) {
  if (row.label === 'FOUNDER')
    return (
      <div className={classes(row.pending && styles.pending)}>
        <FounderMessage at={row.pending ? 'Sending…' : row.at}>
          <MarkdownLite typed md={row.title} />
          <SavedAttachments ids={row.attachments} details={row.attachmentDetails} align="end" />
        </FounderMessage>
      </div>
    )
  if (row.label === 'OPERATOR')
    return (
      <div className={styles.reply}>
        <span aria-hidden="true" className={styles.avatar}>
          {labelOf(row)[0]}
        </span>
        <Head row={row} />
        <div className={styles.said}>
          <MarkdownLite md={row.title} />
          <SavedAttachments ids={row.attachments} details={row.attachmentDetails} />
          {row.receipt && <ReceiptRow summary={row.receipt} />}
        </div>
      </div>
    )
  return (
    <div className={styles.row} data-tone={toneOf(row)}>
      <Head row={row} />
      {row.label === 'SYSTEM' ? (
        <HostNote row={row} />
      ) : row.tool ? (
        <ToolCall row={row} tool={row.tool} />
      ) : (
        <>
          <MarkdownLite md={row.title} />
          {row.detail && (
            <div className={styles.detail}>
              <MarkdownLite md={row.detail} />
            </div>
          )}
        </>
      )}
      {row.href && (
        <Link to={row.href} className={styles.open}>
          Open →
        </Link>
      )}
    </div>
  )
})

const Head = ({ row }: { row: GraphEvent }) => (
  <p className={styles.head}>
    <b>{labelOf(row)}</b>
    <span className={styles.at}>{row.at}</span>
  </p>
)

function Disclosure({ name, summary, children }: { name: string; summary: ReactNode; children: ReactNode }) {
  const [open, toggle] = useUnfolded(name)
  return (
    <>
      <button type="button" aria-expanded={open} onClick={toggle} className={styles.summary}>
        <ChevronRight size={13} aria-hidden="true" className={styles.chevron} />
        <span className={styles.summaryText}>{summary}</span>
      </button>
      {open && children}
    </>
  )
}

function HostNote({ row }: { row: GraphEvent }) {
  const body = bodyOf(row.title)
  if (!body) return <MarkdownLite md={headline(row.title)} />
  return (
    <Disclosure name={`note ${row.id}`} summary={inline(headline(row.title))}>
      <MarkdownLite md={body} />
    </Disclosure>
  )
}

const ToolCall = ({ row, tool }: { row: GraphEvent; tool: GraphTool }) => (
  <Disclosure name={`tool ${row.id}`} summary={tool.status ? `${row.title} · ${tool.status}` : row.title}>
    <div className={styles.tool}>
      {row.detail && <MarkdownLite md={row.detail} />}
      <code>{tool.name}</code>
      {row.isClosed ? (
        <WholeStep id={row.id}>{step => <Captured tool={graphTool(step)} />}</WholeStep>
      ) : (
        <Captured tool={tool} />
      )}
    </div>
  </Disclosure>
)

const Captured = ({ tool: { input, output } }: { tool: GraphTool }) => (
  <>
    {input && <Text heading="Input" text={input} />}
    {output && <Text heading="Output" text={output} />}
    {!input && !output && <p>No input or output was captured for this tool call.</p>}
  </>
)

const Text = ({ heading, text }: { heading: string; text: string }) => (
  <div>
    <h4>{heading}</h4>
    {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard */}
    <pre tabIndex={0}>{text}</pre>
  </div>
)

/** The agent's working trace between two things that it said, on one line. */
export function QuietRound({ round }: { round: readonly GraphEvent[] }) {
  const [open, toggle] = useUnfolded('fold')
  const { count, summary } = foldLine(round)
  return (
    <>
      <button type="button" aria-expanded={open} onClick={toggle} className={styles.fold}>
        <i aria-hidden="true" className={styles.dot} />
        <span className={styles.summaryText}>
          {count} · {round.some(row => row.kind !== 'EVIDENCE') ? inline(summary) : summary}
        </span>
        <span className={styles.at}>{round.at(-1)?.at}</span>
        <ChevronRight size={13} aria-hidden="true" className={styles.chevron} />
      </button>
      {open && (
        <div className={styles.foldRows}>
          {round.map(row => (
            <GraphRow key={row.id} row={row} />
          ))}
        </div>
      )}
    </>
  )
}
