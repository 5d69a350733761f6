import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Markdown } from '../../components/markdown/Markdown.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { formatDateTime } from '../../lib/dates.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './Company.module.css'
import { useCompanyLibraryDocument, useSaveCompanyLibraryDocument } from './library.data.ts'
import { draftFrom, dropDraft, isNew, keepDraft, useLibraryDrafts } from './library-drafts.ts'
import { RevisionConflict } from './RevisionConflict.tsx'

const STALE = /changed since you opened it|this document changed/i

/** One document, read or in the editor. */
export function LibraryPane({ id, onOpen }: { id: string; onOpen(id: string | null): void }) {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { document, loading, error: readError, retry } = useCompanyLibraryDocument(isNew(id) ? null : id)
  const { save, pending } = useSaveCompanyLibraryDocument()
  const draft = useLibraryDrafts(workspaceSlug).draftOf(id)
  const [error, setError] = useState<string | null>(null)
  const [isStale, setStale] = useState(false)
  const [preview, setPreview] = useState(false)

  function cancel() {
    dropDraft(workspaceSlug, id)
    setError(null)
    setStale(false)
    setPreview(false)
    if (isNew(id)) onOpen(null)
  }

  async function store(expectedRevision = draft?.expectedRevision) {
    if (!draft) return
    if (!draft.title.trim()) return setError('Add a title before saving.')
    setError(null)
    setStale(false)
    try {
      const saved = await save({
        ...(draft.id && { id: draft.id }),
        ...(expectedRevision && { expectedRevision }),
        title: draft.title.trim(),
        content: draft.content,
        section: draft.section,
      })
      dropDraft(workspaceSlug, id)
      if (saved.id !== id) onOpen(saved.id)
    } catch (cause) {
      const message = failureMessage(cause, 'The document could not be saved.')
      if (STALE.test(message)) setStale(true)
      else setError(message)
    }
  }

  if (loading) return <LoadingIndicator label="Loading document…" />
  if (!draft && !document)
    return readError ? <Failed error={readError} retry={retry} retryLabel="Retry" /> : null

  const title = draft ? draft.title || 'Untitled draft' : document!.title
  const change = (part: Partial<typeof draft>) => draft && keepDraft(workspaceSlug, id, { ...draft, ...part })
  return (
    <article className={styles.document}>
      <TopBar
        title={title}
        right={
          draft ? (
            <>
              <Button onClick={() => setPreview(!preview)}>{preview ? 'Editor' : 'Preview'}</Button>
              <Button disabled={pending} onClick={cancel}>
                Cancel
              </Button>
              <Button variant="primary" busy={pending} busyLabel="Saving…" onClick={() => store()}>
                Save changes
              </Button>
            </>
          ) : (
            <>
              <Link to={`/artifacts/${id}`}>History</Link>
              {document!.editable && (
                <Button onClick={() => keepDraft(workspaceSlug, id, draftFrom(document!))}>Edit</Button>
              )}
            </>
          )
        }
      />
      <div className={styles.body}>
        {isStale && draft && document && (
          <RevisionConflict
            mine={draft.content}
            theirs={document.content}
            busy={pending}
            onKeepMine={() => store(document.revision)}
            onTakeTheirs={cancel}
          />
        )}
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
        {draft && !preview ? (
          <>
            <TextField
              label="Document title"
              value={draft.title}
              disabled={pending}
              onChange={event => change({ title: event.target.value })}
            />
            <TextArea
              label="Document content"
              rows={24}
              value={draft.content}
              disabled={pending}
              onChange={event => change({ content: event.target.value })}
            />
          </>
        ) : (
          <Markdown md={draft ? draft.content : document!.content} />
        )}
        {!draft && document && (
          <footer className={styles.edited}>
            Edited {formatDateTime(document.updatedAt)} by {document.editedBy === 'agent' ? 'agent' : 'you'}
          </footer>
        )}
      </div>
    </article>
  )
}
