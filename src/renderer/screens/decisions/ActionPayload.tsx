import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import type { BuildProposal, QueueItem } from '../../data/decision-queue.model.ts'
import { OperationActionReview } from '../settings/embed.ts'
import styles from './actions.module.css'
import { canonical } from './canonical.ts'
import { RuleChangeDiff } from './RuleChangeDiff.tsx'

/** Exactly what approving an action covers. */
export function ActionPayload({ item }: { item: QueueItem }) {
  const { operation, planBundle, planChange, ruleChange, buildProposal, missionId, reviewPath } = item
  if (operation)
    return (
      <OperationActionReview
        action={{
          id: item.id,
          actionHash: item.operationActionHash || item.actionHash,
          status: 'Pending',
          preview: operation,
          execution: null,
        }}
        executionEnabled={item.operationExecutionEnabled === true}
      />
    )
  if (planBundle && missionId)
    return (
      <Link to={`/initiatives/${missionId}/plan/${item.id}`} className={styles.review}>
        Review the full plan →
      </Link>
    )
  if (reviewPath)
    return (
      <Link to={reviewPath} className={styles.review}>
        Review the request →
      </Link>
    )
  let shown: ReactNode
  if (planChange)
    shown = (
      <>
        <p>{planChange.summary}</p>
        {planChange.edits.map((edit, index) => (
          <Json key={index} value={edit} />
        ))}
      </>
    )
  else if (ruleChange)
    shown = (
      <>
        {ruleChange.reason && <p>{ruleChange.reason}</p>}
        <RuleChangeDiff before={ruleChange.before} after={ruleChange.after} />
      </>
    )
  else if (buildProposal) shown = <BuildBrief proposal={buildProposal} />
  else shown = <Json value={item.payload ?? {}} />
  return (
    <>
      {shown}
      {item.actionHash && <code className={styles.hash}>{item.actionHash}</code>}
    </>
  )
}

const Json = ({ value }: { value: unknown }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
  <pre tabIndex={0} className={styles.json}>
    {canonical(value)}
  </pre>
)

const BuildBrief = ({ proposal }: { proposal: BuildProposal }) => (
  <>
    {proposal.failure && <p className={styles.error}>Did not start: {proposal.failure}</p>}
    <MarkdownLite md={proposal.description} />
    {proposal.outcome.trim() && (
      <section>
        <h4>Outcome</h4>
        <MarkdownLite md={proposal.outcome} />
      </section>
    )}
    <section>
      <h4>Acceptance criteria</h4>
      <MarkdownLite md={proposal.acceptanceCriteria} />
    </section>
    <p className={styles.place}>
      <Link to={`/product/${encodeURIComponent(proposal.workItemId)}`}>Open the item</Link>
      {proposal.workingDirectory && <code>{proposal.workingDirectory}</code>}
    </p>
  </>
)
