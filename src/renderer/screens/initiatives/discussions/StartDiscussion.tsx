import { useNavigate } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { SessionComposer } from '../../../conversation/start/SessionComposer.tsx'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { useWorkspaceDiscussionActions } from './discussions.data.ts'
import styles from './discussions.module.css'

interface Beginning {
  name: string
  /** Begins with the rules that agents follow here. */
  agreements: boolean
}
const beginnings = ownDrafts<Beginning>('qv:new-discussion')

/** What a new discussion begins with, besides its opening message. */
export function useBeginning() {
  const draft = useOwnDraft(beginnings, 'new')
  const beginning = draft.value ?? { name: '', agreements: false }
  return {
    ...beginning,
    change: (part: Partial<Beginning>) => draft.write({ ...beginning, ...part }),
    clear: draft.clear,
  }
}

export function StartDiscussion() {
  const { name, agreements, change, clear } = useBeginning()
  const navigate = useNavigate()
  const { start, busy } = useWorkspaceDiscussionActions()
  return (
    <div className={styles.start}>
      {agreements && (
        <p className={styles.template}>
          <span>
            Template: <b>Working agreements</b> — seeded with this workspace's resolved operating rules and
            posture.
          </span>
          <Button variant="quiet" size="small" onClick={() => change({ agreements: false })}>
            Clear template
          </Button>
        </p>
      )}
      <TextField
        label="Discussion name"
        placeholder="Discussion name"
        maxLength={160}
        value={name}
        onChange={event => change({ name: event.target.value })}
      />
      <SessionComposer
        kind="discussion"
        expanded
        draftId="new-founder-discussion"
        starting={busy}
        onStart={async ({ objective, engine, model, mediaIds = [] }, isCurrent) => {
          if (!name.trim()) throw new Error('Give this discussion a name.')
          const { sessionId } = await start({
            title: name,
            openingMessage: objective,
            ...(agreements && { template: 'working_agreements' }),
            engine,
            model,
            mediaIds,
          })
          clear()
          if (isCurrent()) navigate(`/initiatives/${sessionId}`)
        }}
      />
    </div>
  )
}
