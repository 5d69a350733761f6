// Everything that waits for the founder, each with exactly what an approval covers.
import { useRef, useState } from 'react'
import { Link } from 'react-router'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { PromptCard } from '../../conversation/prompts/PromptCard.tsx'
import type { QueueDesign } from '../../data/decision-queue.model.ts'
import { useDecisionQueue, useRunPromptActions } from '../../data/decisions.data.ts'
import { useKeys } from '../../lib/keys.ts'
import { ActionRow, APPROVE } from './ActionRow.tsx'
import styles from './queue.module.css'
import { inScope, isNarrow, type QueueScope } from './queue-scope.ts'

export function DecisionQueue({ scope }: { scope?: QueueScope }) {
  const queue = useDecisionQueue()
  const answers = useRunPromptActions()
  const panel = useRef<HTMLElement>(null)
  const [focusedId, setFocusedId] = useState<string | null>(null)
  const [rejectingId, setRejectingId] = useState<string | null>(null)

  const shows = inScope(scope)
  const actions = queue.pending.filter(shows.action)
  const prompts = queue.prompts.filter(shows.prompt)
  const designs = queue.designs.filter(shows.design)
  const at = actions.findIndex(({ id }) => id === focusedId)
  const focused = actions[at]

  function move(step: number) {
    if (!actions.length) return false
    setFocusedId(actions[at < 0 ? 0 : Math.min(Math.max(at + step, 0), actions.length - 1)]!.id)
  }
  useKeys({
    j: () => move(1),
    k: () => move(-1),
    a() {
      if (!focused || focused.blockedBy || focused.operation) return false
      const row = panel.current?.querySelector(`#action-${CSS.escape(focused.id)}`)
      row?.querySelector<HTMLElement>(`[${APPROVE}]`)?.focus()
    },
    r() {
      if (!focused || focused.operation) return false
      setRejectingId(focused.id)
    },
    l() {
      if (!focused) return false
      queue.later(focused.id)
    },
  })

  const count = actions.length + prompts.length + designs.length
  if (isNarrow(scope) && (queue.loading || (!count && !queue.loadError))) return null
  if (queue.loading) return <LoadingIndicator label="Loading decisions…" />
  if (queue.loadError) return <Failed error={queue.loadError} retry={queue.retry} retryLabel="Retry" />
  return (
    <section ref={panel} aria-label="Decisions" className={styles.queue}>
      {count === 0 && <Empty>Nothing waiting on you.</Empty>}
      {prompts.map(prompt => (
        <div key={prompt.id} className={styles.prompt}>
          {!scope && prompt.missionTitle && <p>{prompt.missionTitle}</p>}
          <PromptCard
            prompt={prompt}
            deciding={answers.deciding}
            onDecide={answer => answers.answer(prompt.id, answer)}
          />
        </div>
      ))}
      {actions.length > 0 && (
        <ul className={styles.rows}>
          {actions.map(item => (
            <li key={item.id}>
              <ActionRow
                item={item}
                focused={item.id === focusedId}
                rejecting={item.id === rejectingId}
                setRejecting={open => setRejectingId(open ? item.id : null)}
                deciding={queue.deciding}
                onApprove={() => queue.approve(item.id, item.actionHash)}
                onReject={reason => queue.reject(item.id, reason)}
                onLater={() => queue.later(item.id)}
              />
            </li>
          ))}
        </ul>
      )}
      {designs.map(design => (
        <DesignRow key={design.id} design={design} />
      ))}
      {queue.error && (
        <p role="alert" className={styles.refusal}>
          {queue.error}
        </p>
      )}
    </section>
  )
}

const DesignRow = ({ design: { missionId, missionTitle, title } }: { design: QueueDesign }) => (
  <div className={styles.design}>
    <div>
      <b>{title}</b>
      <p>{[missionTitle, 'Design ready for review'].filter(Boolean).join(' · ')}</p>
    </div>
    <Link to={`/initiatives/${missionId}`}>Review the design</Link>
  </div>
)
