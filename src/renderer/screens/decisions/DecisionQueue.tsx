// Everything that waits for the founder, each with exactly what an approval covers.
import { useRef, useState } from 'react'
import { Link } from 'react-router'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { PromptCard } from '../../conversation/prompts/PromptCard.tsx'
import type { QueueDesign, QueueItem } from '../../data/decision-queue.model.ts'
import { useDecisionQueue, useRunPromptActions } from '../../data/decisions.data.ts'
import type { RunPrompt } from '../../data/run-prompt.model.ts'
import { useKeys } from '../../lib/keys.ts'
import { ActionRow, type ActionRowProps, APPROVE, isReviewed } from './ActionRow.tsx'
import styles from './queue.module.css'
import { inScope, isNarrow, type QueueScope } from './queue-scope.ts'
import { useRefusedReturn } from './refused-return.ts'

export interface DecisionQueueProps {
  scope?: QueueScope
  /** The screen is there for its decisions: the first one is at hand for the keys at once. */
  leads?: boolean
}

export function DecisionQueue({ scope, leads = false }: DecisionQueueProps) {
  const queue = useDecisionQueue()
  const answers = useRunPromptActions()
  const panel = useRef<HTMLElement>(null)
  const [focusedId, setFocusedId] = useState<string | null>(null)
  const [rejecting, setRejecting] = useState<string | null>(null)

  const shows = inScope(scope)
  const actions = queue.pending.filter(shows.action)
  const prompts = queue.prompts.filter(shows.prompt)
  const designs = queue.designs.filter(shows.design)
  const at = actions.findIndex(({ id }) => id === focusedId)
  const focused = actions[at] ?? (leads ? actions[0] : undefined)

  const rowOf = (id: string) => panel.current?.querySelector<HTMLElement>(`#action-${CSS.escape(id)}`)

  /** With the keyboard's place, so that Enter can't press a button of the row before. */
  function focus(item: QueueItem | undefined) {
    setFocusedId(item?.id ?? null)
    const row = item && rowOf(item.id)
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }
  function move(step: number) {
    if (!actions.length) return false
    const from = at < 0 ? 0 : at + step
    focus(actions[Math.min(Math.max(from, 0), actions.length - 1)])
  }
  /** Whoever works through the queue goes on with its neighbour. */
  function leave(id: string) {
    setRejecting(null)
    if (id !== focused?.id) return
    const index = actions.indexOf(focused)
    focus(actions[index + 1] ?? actions[index - 1])
    waitHere()
  }
  const waitHere = useRefusedReturn(queue.refused, ({ actionId, decision }) => {
    focus(actions.find(({ id }) => id === actionId))
    if (decision === 'reject') setRejecting(actionId)
  })
  const decisions: ActionRowProps['decisions'] = {
    deciding: queue.deciding,
    refused: queue.refused,
    approve(id, hash) {
      queue.approve(id, hash)
      leave(id)
    },
    reject(id, reason) {
      queue.reject(id, reason)
      leave(id)
    },
    later(id) {
      queue.later(id)
      leave(id)
    },
  }
  useKeys({
    j: () => move(1),
    k: () => move(-1),
    a() {
      if (!focused || focused.blockedBy || isReviewed(focused)) return false
      rowOf(focused.id)?.querySelector<HTMLElement>(`[${APPROVE}]`)?.focus()
    },
    r() {
      if (!focused || isReviewed(focused)) return false
      setRejecting(focused.id)
    },
    l() {
      // What is put off doesn't come back in this window, so it takes a row that the founder went to.
      if (at < 0) return false
      decisions.later(actions[at]!.id)
    },
  })

  const count = actions.length + prompts.length + designs.length
  if (isNarrow(scope) && (queue.loading || (!count && !queue.loadError))) return null
  if (queue.loading) return <LoadingIndicator label="Loading decisions…" />
  // What was read before can still be decided: each approval names what it covers.
  const failed = queue.loadError && <Failed error={queue.loadError} retry={queue.retry} retryLabel="Retry" />
  if (failed && !count) return failed
  return (
    <section ref={panel} aria-label="Decisions" className={styles.queue}>
      {failed}
      {count === 0 && (
        <Empty title="Nothing waiting on you.">
          Agents ask here before anything reaches outside, and when they need an answer.
        </Empty>
      )}
      {prompts.map(prompt => (
        <div key={prompt.id} className={styles.prompt}>
          {!scope && <PromptOrigin prompt={prompt} />}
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
                focused={item.id === focused?.id}
                rejecting={rejecting === item.id}
                setRejecting={open => setRejecting(open ? item.id : null)}
                decisions={decisions}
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

/** The work in which the agent asks. */
const PromptOrigin = ({ prompt: { build, missionTitle, room } }: { prompt: RunPrompt }) => {
  if (room)
    return (
      <p>
        <Link to={room.route}>{room.title}</Link>
      </p>
    )
  const titles = [build?.title, missionTitle].filter(Boolean)
  return titles.length > 0 && <p>{titles.join(' · ')}</p>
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
