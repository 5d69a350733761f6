import { useEffect, useRef } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { SessionComposer } from '../../../conversation/start/SessionComposer.tsx'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { useWorkspaceDiscussionActions } from './discussions.data.ts'
import styles from './discussions.module.css'

const names = ownDrafts<string>('qv:discussion-name')

/** `agreements`: begins with the rules that agents follow here. */
export function StartDiscussion({
  agreements,
  onClearTemplate,
}: {
  agreements: boolean
  onClearTemplate(): void
}) {
  const ordinary = useOwnDraft(names, 'new')
  const ofTemplate = useOwnDraft(names, 'agreements')
  const draft = agreements ? ofTemplate : ordinary
  const name = draft.value ?? (agreements ? 'Working agreements' : '')
  const navigate = useNavigate()
  const { start, busy } = useWorkspaceDiscussionActions()
  const nameField = useRef<HTMLInputElement>(null)
  // The message takes the cursor, which then jumps over a name that is still missing.
  useEffect(() => {
    const field = nameField.current
    if (!field?.value) field?.focus()
  }, [])
  return (
    <div className={styles.start}>
      {agreements && (
        <p className={styles.template}>
          <span>
            Template: <b>Working agreements</b> — seeded with this workspace's resolved operating rules and
            posture.
          </span>
          <Button
            variant="quiet"
            size="small"
            onClick={() => {
              // The name stays, unless another one waits there.
              if (!ordinary.value) ordinary.write(name)
              ofTemplate.clear()
              onClearTemplate()
            }}
          >
            Clear template
          </Button>
        </p>
      )}
      <TextField
        ref={nameField}
        label="Discussion name"
        placeholder="Discussion name"
        maxLength={160}
        value={name}
        onChange={event => draft.write(event.target.value)}
      />
      <SessionComposer
        kind="discussion"
        expanded
        draftId="new-founder-discussion"
        name={name}
        starting={busy}
        onStart={async ({ objective, engine, model, mediaIds = [] }, isCurrent) => {
          if (!name.trim()) {
            nameField.current?.focus()
            throw new Error('Give this discussion a name.')
          }
          const { sessionId } = await start({
            title: name,
            openingMessage: objective,
            ...(agreements && { template: 'working_agreements' }),
            engine,
            model,
            mediaIds,
          })
          draft.clear()
          if (isCurrent()) navigate(`/initiatives/${sessionId}`)
        }}
      />
    </div>
  )
}
