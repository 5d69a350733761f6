import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import type { BuildProposal, PlanBundle, QueueItem } from '../../data/decision-queue.model.ts'
import { recordOf, textOf } from '../../data/loose.ts'
import { OperationActionReview } from '../settings/embed.ts'
import styles from './actions.module.css'
import { canonical } from './canonical.ts'
import { PlanEdits } from './PlanEdits.tsx'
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
      <>
        <PlanOutline bundle={planBundle} />
        <Link to={`/initiatives/${missionId}/plan/${item.id}`} className={styles.review}>
          Review the full plan →
        </Link>
      </>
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
        {planChange.summary && <MarkdownLite md={planChange.summary} />}
        <PlanEdits change={planChange} whole />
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
      {planChange && (
        <details className={styles.exact}>
          <summary>Exact record</summary>
          <Json value={planChange.edits} />
        </details>
      )}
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

function PlanOutline({ bundle: { contract, plans } }: { bundle: PlanBundle }) {
  const { target, closeCondition } = recordOf(contract)
  const isTask = ({ versionId }: PlanBundle['plans'][number]) => !versionId
  const facts: [string, ReactNode][] = [
    ['Goal', textOf(target)],
    ['Done when', textOf(closeCondition)],
    ['Documents', <Titles key="documents" of={plans.filter(plan => !isTask(plan))} />],
    ['Tasks', <Titles key="tasks" of={plans.filter(isTask)} />],
  ]
  return (
    <dl className={styles.facts}>
      {facts.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value || '—'}</dd>
        </div>
      ))}
    </dl>
  )
}

const Titles = ({ of }: { of: { title: string }[] }) =>
  of.length ? (
    <ul>
      {of.map(({ title }, index) => (
        <li key={index}>{title}</li>
      ))}
    </ul>
  ) : (
    '—'
  )

const BuildBrief = ({ proposal }: { proposal: BuildProposal }) => (
  <>
    <dl className={styles.facts}>
      <div>
        <dt>Task</dt>
        <dd>
          <MarkdownLite md={proposal.description} />
        </dd>
      </div>
      {proposal.outcome.trim() && (
        <div>
          <dt>Outcome</dt>
          <dd>
            <MarkdownLite md={proposal.outcome} />
          </dd>
        </div>
      )}
      <div>
        <dt>Acceptance criteria</dt>
        <dd>
          <MarkdownLite md={proposal.acceptanceCriteria || '—'} />
        </dd>
      </div>
      {proposal.workingDirectory && (
        <div>
          <dt>Folder</dt>
          <dd>
            <code>{proposal.workingDirectory}</code>
          </dd>
        </div>
      )}
    </dl>
    <Link to={`/product/${encodeURIComponent(proposal.workItemId)}`} className={styles.review}>
      Open the item
    </Link>
  </>
)
