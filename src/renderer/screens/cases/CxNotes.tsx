// What the support team knows by heart. Its agent reads the notes on every case and adds to them.
import type { CxNotesDocument } from '@quorvane/api-server'
import { useState } from 'react'
import { Link } from 'react-router'
import { TextArea } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TextEditor } from '../../components/layout/TextEditor.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Markdown } from '../../components/markdown/Markdown.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import { grouped } from '../../lib/counted.ts'
import styles from './CxNotes.module.css'
import { useCxNotes } from './cx-notes.data.ts'

const drafts = recordDrafts<{ content: string; revision: string }>('qv:support-notes')
const BACK = { to: '/operations', label: 'Cases' }

/** The server ends a text with a line break, which counts. */
const isTooLong = (content: string, limit: number) => content.trim().length + 1 > limit

export function CxNotes() {
  const { notes, loading, error: readError, retry, save } = useCxNotes()
  const [isOpen, setIsOpen] = useState(false)
  const editor = useRecordEditor({
    drafts,
    draftId: 'notes',
    record: notes && { id: 'notes', document: { content: notes.content, revision: notes.revision } },
    start: { content: '', revision: '' },
    fallback: 'Could not save the notes.',
    async save({ content, revision }) {
      const saved = await save({ content, expectedRevision: revision })
      return { id: 'notes', document: { content: saved.content, revision: saved.revision } }
    },
  })
  const { content } = editor.document

  function close() {
    editor.discard()
    setIsOpen(false)
  }
  async function store() {
    if (await editor.save()) setIsOpen(false)
  }

  if (!notes)
    return (
      <Editor bar={<TopBar back={BACK} title="CX notes" />}>
        {loading ? (
          <LoadingIndicator label="Loading notes…" />
        ) : (
          readError && <Failed error={readError} retry={retry} />
        )}
      </Editor>
    )

  const isEditing = isOpen || editor.isDirty
  return (
    <TextEditor
      back={BACK}
      title="CX notes"
      tools={
        isEditing ? (
          <Counter content={content} limit={notes.limit} />
        ) : (
          notes.id && <Link to={`/artifacts/${notes.id}`}>History</Link>
        )
      }
      editor={editor}
      read={{ error: readError, retry }}
      isEditing={isEditing}
      isSavable={Boolean(content.trim()) && !isTooLong(content, notes.limit)}
      onEdit={() => setIsOpen(true)}
      onCancel={close}
      onSave={store}
    >
      {isEditing ? (
        <TextArea
          label="CX notes"
          isDocument
          value={content}
          disabled={editor.saving}
          onChange={event => {
            setIsOpen(true)
            editor.change({ content: event.target.value })
          }}
        />
      ) : notes.content ? (
        <Markdown md={notes.content} />
      ) : (
        <Empty>
          Write down what support should know on every case: how refunds work, which answers never change, who
          decides what. The support agent adds what it learns.
        </Empty>
      )}
    </TextEditor>
  )
}

const Counter = ({ content, limit }: Pick<CxNotesDocument, 'content' | 'limit'>) => (
  <span className={styles.counter} data-over={isTooLong(content, limit) || undefined}>
    {grouped(content.length)} / {grouped(limit)}
  </span>
)
