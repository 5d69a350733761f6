// Everything that waits for the founder, each with exactly what an approval covers.
import { Fragment, type ReactNode } from 'react'
import { Link } from 'react-router'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import words from '../../components/words.module.css'
import { PromptCard } from '../../conversation/prompts/PromptCard.tsx'
import type { QueueDesign } from '../../data/decision-queue.model.ts'
import { useDecisionQueue, useRunPromptActions } from '../../data/decisions.data.ts'
import type { RunPrompt } from '../../data/run-prompt.model.ts'
import { ActionRow } from './ActionRow.tsx'
import styles from './queue.module.css'
import { inScope, isNarrow, type QueueScope } from './queue-scope.ts'
import { useQueueWalk } from './queue-walk.ts'

export interface DecisionQueueProps {
  scope?: QueueScope
  /** The screen is there for its decisions: the first one is at hand for the keys at once. */
  leads?: boolean
  /** Other things that wait stand beneath it, so an empty queue doesn't say that nothing does. */
  amongOthers?: boolean
  /** The ways to what waits on other screens: an empty queue is no reason to leave that. */
  elsewhere?: ReactNode
}

export function DecisionQueue(props: DecisionQueueProps) {
  const { scope, leads = false, amongOthers = false, elsewhere } = props
  const queue = useDecisionQueue()
  const answers = useRunPromptActions()

  const shows = inScope(scope)
  const actions = queue.pending.filter(shows.action)
  const prompts = queue.prompts.filter(shows.prompt)
  const designs = queue.designs.filter(shows.design)
  const { panel, rowProps } = useQueueWalk(queue, actions, leads)

  const count = actions.length + prompts.length + designs.length
  if (isNarrow(scope) && (queue.loading || (!count && !queue.loadError))) return null
  if (queue.loading) return <LoadingIndicator label="Loading decisions…" />
  // What was read before can still be decided: each approval names what it covers.
  const failed = queue.loadError && <Failed error={queue.loadError} retry={queue.retry} />
  if (failed && !count) return failed
  return (
    <section ref={panel} aria-label="Decisions" className={styles.queue}>
      {failed}
      {count === 0 && !amongOthers && (
        <Empty title="Nothing waiting on you." action={elsewhere}>
          {elsewhere
            ? 'No agent needs a decision or an answer here. Elsewhere there is more:'
            : 'Agents ask here before anything reaches outside, and when they need an answer.'}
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
              <ActionRow {...rowProps(item)} />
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

/** The work in which the agent asks, and what it is part of. */
const PromptOrigin = ({ prompt: { build, missionId, missionTitle, room } }: { prompt: RunPrompt }) => {
  const places = room
    ? [room]
    : [
        build && { title: build.title, route: `/build/${build.id}` },
        missionId && missionTitle && { title: missionTitle, route: `/initiatives/${missionId}` },
      ].filter(place => !!place)
  return (
    places.length > 0 && (
      <p>
        {places.map(({ title, route }, index) => (
          <Fragment key={route}>
            {index > 0 && ' · '}
            <Link to={route} className={words.way}>
              {title}
            </Link>
          </Fragment>
        ))}
      </p>
    )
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
