import { runAdAction } from '@quorvane/operating-contracts'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Fact, Facts } from '../../components/Facts.tsx'
import { ExactText } from '../../components/markdown/ExactText.tsx'
import { mediaSrc } from '../../conversation/attachments/upload.ts'
import { type AdApproval, adApproval } from '../../data/ad-approval.ts'
import type { BuildProposal, PlanBundle, QueueItem } from '../../data/decision-queue.model.ts'
import { recordOf, textOf } from '../../data/loose.ts'
import { counted } from '../../lib/counted.ts'
import { PostContent } from '../growth/embed.ts'
import { OperationActionReview } from '../settings/embed.ts'
import styles from './actions.module.css'
import { canonical } from './canonical.ts'
import { PlanEdits } from './PlanEdits.tsx'
import { RuleChangeDiff } from './RuleChangeDiff.tsx'

/** Exactly what approving an action covers. */
export function ActionPayload({ item }: { item: QueueItem }) {
  const { operation, planBundle, planChange, ruleChange, buildProposal, post, missionId, reviewPath } = item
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
  const ad = item.type === runAdAction.type ? adApproval(item.payload) : null
  let shown: ReactNode
  if (planChange)
    shown = (
      <>
        {planChange.summary && <p className={styles.reason}>{planChange.summary}</p>}
        <PlanEdits change={planChange} whole />
      </>
    )
  else if (ruleChange)
    shown = (
      <>
        {ruleChange.reason && <p className={styles.reason}>{ruleChange.reason}</p>}
        <RuleChangeDiff before={ruleChange.before} after={ruleChange.after} />
      </>
    )
  else if (buildProposal) shown = <BuildBrief proposal={buildProposal} />
  else if (ad) shown = <AdReview ad={ad} />
  else if (post)
    shown = (
      <>
        <PostContent
          {...post}
          destinations={Object.entries(post.labels).map(([accountId, label]) => ({ accountId, label }))}
        />
        <PostLink id={post.postId} />
      </>
    )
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
  // Tasks have no saved version of their own.
  const documents = plans.filter(plan => plan.versionId)
  const tasks = plans.filter(plan => !plan.versionId)
  return (
    <Facts>
      <Fact label="Goal">{textOf(target) || '—'}</Fact>
      <Fact label="Done when">{textOf(closeCondition) || '—'}</Fact>
      <Fact label={counted(documents.length, 'document')}>
        <Titles of={documents} />
      </Fact>
      <Fact label={counted(tasks.length, 'task')}>
        <Titles of={tasks} />
      </Fact>
    </Facts>
  )
}

const AdReview = ({ ad: { lines, postId, mediaId } }: { ad: AdApproval }) => (
  <>
    {mediaId && <img src={mediaSrc(mediaId)} alt="What the ad shows" className={styles.picture} />}
    <Facts>
      {lines.map(({ label, value }) => (
        <Fact key={label} label={label}>
          <span className={styles.written}>{value}</span>
        </Fact>
      ))}
    </Facts>
    {postId && <PostLink id={postId} />}
  </>
)

const PostLink = ({ id }: { id: string }) => (
  <Link to={`/growth/posts/${encodeURIComponent(id)}`} className={styles.review}>
    Open the post
  </Link>
)

const Titles = ({ of }: { of: { title: string }[] }) => (
  <ul>
    {of.map(({ title }, index) => (
      <li key={index}>{title}</li>
    ))}
  </ul>
)

const BuildBrief = ({ proposal }: { proposal: BuildProposal }) => {
  const { description, outcome, acceptanceCriteria, workingDirectory, workItemId } = proposal
  return (
    <>
      <Facts>
        <Fact label="Task">
          <ExactText lite md={description || '—'} />
        </Fact>
        {outcome.trim() && (
          <Fact label="Outcome">
            <ExactText lite md={outcome} />
          </Fact>
        )}
        <Fact label="Acceptance criteria">
          <ExactText lite md={acceptanceCriteria || '—'} />
        </Fact>
        {workingDirectory && (
          <Fact label="Folder">
            <code>{workingDirectory}</code>
          </Fact>
        )}
      </Facts>
      <Link to={`/product/${encodeURIComponent(workItemId)}`} className={styles.review}>
        Open the item
      </Link>
    </>
  )
}
