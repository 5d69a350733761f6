import type { LibrarySection } from '@quorvane/api-server'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { TextEditor } from '../../components/layout/TextEditor.tsx'
import { Markdown } from '../../components/markdown/Markdown.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { SaveState } from '../../components/SaveState.tsx'
import { editedLine } from '../../lib/edited-line.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './Company.module.css'
import { isNew } from './library-drafts.ts'
import { useLibraryEditor } from './library-editor.ts'

interface LibraryPaneProps {
  id: string
  /** What was done last, still to be confirmed. */
  notice?: string | null
  /** Begun just now: its title is typed first. */
  isBegun?: boolean
  /** A new document gets its own name by this, and a pane of its own. */
  onSaved?(id: string): void
  /** A new document was given up; its section stays open. */
  onDiscard?(section: LibrarySection | null): void
}

/** One document, read or in the editor. */
export function LibraryPane({ id, notice, isBegun, onSaved, onDiscard }: LibraryPaneProps) {
  const editor = useLibraryEditor(id)
  const { document, read, saving, stored } = editor
  // Until setup is finished no other screen can be reached.
  const hasHistory = useWorkspace()?.setupComplete && stored?.section !== 'now'
  /** The revision that the editor was opened on: untouched, it gives way to a newer one. */
  const [openFor, setOpenFor] = useState<string | null>(null)
  const revision = stored?.revision ?? ''
  const [preview, setPreview] = useState(false)

  function close() {
    setOpenFor(null)
    setPreview(false)
  }
  function cancel() {
    const { section } = document
    editor.discard()
    close()
    if (isNew(id)) onDiscard?.(section)
  }
  async function store() {
    const saved = await editor.save()
    if (!saved) return
    onSaved?.(saved.id)
    close()
  }

  if (read.loading) return <LoadingIndicator label="Loading document…" />
  const isEditing = openFor === revision || editor.isDirty
  if (!isEditing && !stored) return read.error ? <Failed error={read.error} retry={read.retry} /> : null

  function change(part: Partial<typeof document>) {
    setOpenFor(revision)
    editor.change(part)
  }
  return (
    <TextEditor
      title={document.title || 'Untitled draft'}
      marks={stored && !stored.editable && <Chip>{stored.section === 'now' ? 'Live' : 'Read only'}</Chip>}
      tools={
        isEditing ? (
          <Button onClick={() => setPreview(!preview)}>{preview ? 'Editor' : 'Preview'}</Button>
        ) : (
          <>
            {notice && <SaveState state="saved" words={{ saved: notice }} />}
            {hasHistory && <Link to={`/artifacts/${id}`}>History</Link>}
          </>
        )
      }
      // A save whose answer got lost is found in the stored text: nothing is left to complain of.
      editor={isEditing ? editor : { ...editor, error: null }}
      read={read}
      isEditing={isEditing}
      onEdit={
        stored?.editable
          ? () => {
              setOpenFor(revision)
              setPreview(false)
            }
          : undefined
      }
      onCancel={cancel}
      onSave={store}
    >
      {isEditing && !preview ? (
        <>
          <TextField
            label="Document title"
            autoFocus={isBegun}
            value={document.title}
            disabled={saving}
            onChange={event => change({ title: event.target.value })}
          />
          <TextArea
            label="Document content"
            isDocument
            value={document.content}
            disabled={saving}
            onChange={event => change({ content: event.target.value })}
          />
        </>
      ) : (
        <Markdown md={document.content} />
      )}
      {!isEditing && stored && <footer className={styles.edited}>{editedLine(stored)}</footer>}
    </TextEditor>
  )
}
