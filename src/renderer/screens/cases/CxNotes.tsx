// What the support team knows by heart. Its agent reads the notes on every case and adds to them.
import type { CxNotesDocument } from '@quorvane/api-server'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Markdown } from '../../components/markdown/Markdown.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { failureMessage } from '../../lib/errors.ts'
import { unsavedTexts } from '../../lib/unsaved.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './CxNotes.module.css'
import { useCxNotes } from './cx-notes.data.ts'

interface Draft {
  content: string
  /** The revision that the text starts from. */
  expectedRevision: string
}

const drafts = unsavedTexts<Draft>('support-notes')
const NOTES = 'notes'
const BACK = { to: '/operations', label: 'Cases' }
const figure = new Intl.NumberFormat('en-US')

/** The server ends a text with a line break, which counts. */
const isTooLong = (content: string, limit: number) => content.trim().length + 1 > limit

export function CxNotes() {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { notes, loading, error: readError, retry, save, saving } = useCxNotes()
  const draft = drafts.useAll(workspaceSlug).get(NOTES)
  const [saveError, setSaveError] = useState<string | null>(null)

  const edit = (next: Draft) => drafts.keep(workspaceSlug, NOTES, next)
  function cancel() {
    drafts.drop(workspaceSlug, NOTES)
    setSaveError(null)
  }
  async function store(text: Draft) {
    setSaveError(null)
    try {
      await save(text)
      drafts.drop(workspaceSlug, NOTES)
    } catch (cause) {
      setSaveError(failureMessage(cause, 'Could not save the notes.'))
    }
  }

  if (!notes)
    return (
      <Editor bar={<TopBar back={BACK} title="CX notes" />}>
        {loading ? (
          <LoadingIndicator label="Loading notes…" />
        ) : (
          readError && <Failed error={readError} retry={retry} retryLabel="Retry" />
        )}
      </Editor>
    )

  const isStale = draft !== undefined && !saving && draft.expectedRevision !== notes.revision
  const isSavable =
    draft !== undefined && Boolean(draft.content.trim()) && !isTooLong(draft.content, notes.limit)
  return (
    <Editor
      bar={
        <TopBar
          back={BACK}
          title="CX notes"
          right={
            draft ? (
              <>
                <Counter content={draft.content} limit={notes.limit} />
                <Button disabled={saving} onClick={cancel}>
                  Cancel
                </Button>
                <Button
                  variant="primary"
                  disabled={!isSavable}
                  busy={saving}
                  busyLabel="Saving…"
                  onClick={() => store(draft)}
                >
                  Save changes
                </Button>
              </>
            ) : (
              <>
                {notes.id && <Link to={`/artifacts/${notes.id}`}>History</Link>}
                <Button onClick={() => edit({ content: notes.content, expectedRevision: notes.revision })}>
                  Edit
                </Button>
              </>
            )
          }
        />
      }
      notices={
        (isStale || saveError || readError) && (
          <>
            {isStale ? (
              <RevisionConflict
                mine={draft.content}
                theirs={notes.content}
                busy={saving}
                onKeepMine={() => store({ ...draft, expectedRevision: notes.revision })}
                onTakeTheirs={cancel}
              />
            ) : (
              saveError && <Failed error={saveError} />
            )}
            {readError && <Failed error={readError} retry={retry} retryLabel="Retry" />}
          </>
        )
      }
    >
      {draft ? (
        <TextArea
          label="CX notes"
          isDocument
          value={draft.content}
          disabled={saving}
          onChange={event => edit({ ...draft, content: event.target.value })}
        />
      ) : notes.content ? (
        <Markdown md={notes.content} />
      ) : (
        <Empty>
          Write down what support should know on every case: how refunds work, which answers never change, who
          decides what. The support agent adds what it learns.
        </Empty>
      )}
    </Editor>
  )
}

const Counter = ({ content, limit }: Pick<CxNotesDocument, 'content' | 'limit'>) => (
  <span className={styles.counter} data-over={isTooLong(content, limit) || undefined}>
    {figure.format(content.length)} / {figure.format(limit)}
  </span>
)
