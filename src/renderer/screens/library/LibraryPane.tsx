import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Markdown } from '../../components/markdown/Markdown.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { editedLine } from '../../lib/edited-line.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './Company.module.css'
import { useCompanyLibraryDocument, useSaveCompanyLibraryDocument } from './library.data.ts'
import { draftFrom, isNew, type LibraryDraft, libraryDrafts, savedAs } from './library-drafts.ts'

/** One document, read or in the editor. */
export function LibraryPane({ id, onDiscard }: { id: string; onDiscard(): void }) {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { document, loading, error: readError, retry } = useCompanyLibraryDocument(isNew(id) ? null : id)
  const { save, pending } = useSaveCompanyLibraryDocument(id)
  const kept = libraryDrafts.useAll(workspaceSlug).get(id)
  const [error, setError] = useState<string | null>(null)
  const [preview, setPreview] = useState(false)

  const movedOn = kept !== undefined && document !== null && kept.expectedRevision !== document.revision
  const draft = movedOn && kept.isUntouched ? undefined : kept
  const isStale = movedOn && draft !== undefined && !pending

  function cancel() {
    libraryDrafts.drop(workspaceSlug, id)
    setError(null)
    setPreview(false)
    if (isNew(id)) onDiscard()
  }

  async function store({ title, expectedRevision, content, section }: LibraryDraft) {
    if (!title.trim()) return setError('Add a title before saving.')
    setError(null)
    try {
      const saved = await save({
        ...(!isNew(id) && { id, expectedRevision }),
        title: title.trim(),
        content,
        section,
      })
      if (isNew(id)) savedAs.set(id, saved.id)
      libraryDrafts.drop(workspaceSlug, id)
      setPreview(false)
    } catch (cause) {
      setError(failureMessage(cause, 'The document could not be saved.'))
    }
  }

  if (loading) return <LoadingIndicator label="Loading document…" />
  if (!draft && !document)
    return readError ? <Failed error={readError} retry={retry} retryLabel="Retry" /> : null

  const change = (part: Partial<LibraryDraft>) => {
    if (!draft) return
    const { isUntouched: _, ...text } = draft
    libraryDrafts.keep(workspaceSlug, id, { ...text, ...part })
  }
  return (
    <Editor
      bar={
        <TopBar
          title={draft ? draft.title || 'Untitled draft' : document!.title}
          right={
            draft ? (
              <>
                <Button onClick={() => setPreview(!preview)}>{preview ? 'Editor' : 'Preview'}</Button>
                <Button disabled={pending} onClick={cancel}>
                  Cancel
                </Button>
                <Button variant="primary" busy={pending} busyLabel="Saving…" onClick={() => store(draft)}>
                  Save changes
                </Button>
              </>
            ) : (
              <>
                {document!.section !== 'now' && <Link to={`/artifacts/${id}`}>History</Link>}
                {document!.editable && (
                  <Button onClick={() => libraryDrafts.keep(workspaceSlug, id, draftFrom(document!))}>
                    Edit
                  </Button>
                )}
              </>
            )
          }
        >
          {document && !document.editable && <Chip>{document.section === 'now' ? 'Live' : 'Read only'}</Chip>}
        </TopBar>
      }
      notices={
        (isStale || error || readError) && (
          <>
            {isStale ? (
              <RevisionConflict
                mine={draft.content}
                theirs={document.content}
                busy={pending}
                onKeepMine={() => store({ ...draft, expectedRevision: document.revision })}
                onTakeTheirs={cancel}
              />
            ) : (
              error && <Failed error={error} />
            )}
            {readError && <Failed error={readError} retry={retry} retryLabel="Retry" />}
          </>
        )
      }
    >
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
            isDocument
            value={draft.content}
            disabled={pending}
            onChange={event => change({ content: event.target.value })}
          />
        </>
      ) : (
        <Markdown md={draft ? draft.content : document!.content} />
      )}
      {!draft && document && <footer className={styles.edited}>{editedLine(document)}</footer>}
    </Editor>
  )
}
