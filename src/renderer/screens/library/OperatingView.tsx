/*
 * Shows one operating document, found by its slug, as rendered Markdown or as a text field, and
 * lists the pending rule changes above it. Typed text goes into a draft held by useRecordEditor. A
 * save button hands its target through editor.save to the save callback, which turns the draft
 * into a request. Restoring an archived document skips the draft and calls the same mutation
 * directly. Both paths report their failures through the editor's error, so a single notice serves
 * them.
 */
import type { OperatingDocumentWithContent, OperatingSlug } from '@quorvane/api-server'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Markdown } from '../../components/markdown/Markdown.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { useDecisionQueue } from '../../data/decisions.data.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import { useOperatingDocument, useSaveOperatingDocument } from '../../data/operating-documents.data.ts'
import { editedLine } from '../../lib/edited-line.ts'
import { failureMessage } from '../../lib/errors.ts'
import { OPERATING_SCOPE_LABELS, PendingRuleChanges, pendingRuleChanges } from '../decisions/embed.ts'
import styles from './Company.module.css'

const SAVED = { account: 'Saved for all your companies', workspace: 'Saved for this company' }
/**
 * Without the m flag, ^ matches just the very start of the text, so the same words quoted further
 * down stay. The blank line after the mark is part of the match: "> Archived on …", an empty line
 * and "# Tone" become "# Tone".
 */
const ARCHIVE_LINE = /^> Archived on \d{4}-\d{2}-\d{2}\n\n/

/**
 * The scope tells where the text was read from, the target where it is to go. The two differ when,
 * for example, a baseline text is saved for one company.
 */
interface Guidance extends Pick<OperatingDocumentWithContent, 'content' | 'scope' | 'revision'> {
  /** For whom it is to be saved. */
  target?: 'account' | 'workspace'
}

const drafts = recordDrafts<Guidance>('qv:operating')
const NOTHING: Guidance = { content: '', scope: 'baseline', revision: '' }

/** Guidance that agents follow, and the changes to it that they ask for. */
export function OperatingView({ slug }: { slug: OperatingSlug }) {
  const { document, loading, error: readError, retry } = useOperatingDocument(slug)
  const { save, pending } = useSaveOperatingDocument(slug)
  const queue = useDecisionQueue('library')
  const changes = pendingRuleChanges(queue.all)
  const [isOpen, setIsOpen] = useState(false)
  const [notice, setNotice] = useState<string | null>(null)
  // The record stays empty until the document has loaded, which is why this hook can run before
  // the loading check below.
  const editor = useRecordEditor({
    drafts,
    draftId: slug,
    record: document && { id: slug, document: document as Guidance },
    start: NOTHING,
    fallback: 'The document could not be saved.',
    async save(guidance) {
      const { content, scope, revision, target } = guidance
      // The revision belongs to the copy that was read, so it is sent only when that same copy is
      // overwritten. Account to account sends it; account to workspace gives false, and spreading
      // false adds no field.
      const expected = scope === target && { expectedRevision: revision }
      // The target is filled in by saveFor, the one caller of editor.save here. Another caller
      // would have to pass it too.
      const saved = await save({ scope: target!, content, reason: 'Edited in Library', ...expected })
      // When the mutation answers with nothing, the text just sent stands in as the saved
      // document.
      return { id: slug, document: saved ?? guidance }
    },
  })

  // This return has to stay below the hooks, which must run in the same order on every render. A
  // failed read gets here only when there is no document; otherwise its error appears among the
  // notices and the text stays readable.
  if (!document)
    return loading ? (
      <LoadingIndicator label="Loading document…" />
    ) : (
      readError && <Failed error={readError} retry={retry} />
    )

  // Serves both Cancel and "Take latest" in a conflict, since each gives up the draft. Without the
  // discard a dirty draft would keep the editor open.
  function close() {
    editor.discard()
    setIsOpen(false)
    setNotice(null)
  }

  // An empty answer from editor.save means that nothing was saved, so the editor stays open and no
  // success is announced.
  async function saveFor(target: 'account' | 'workspace') {
    if (!(await editor.save({ target }))) return
    setIsOpen(false)
    setNotice(SAVED[target])
  }

  const { scope, revision, content, archived } = document
  async function restore() {
    // Baseline text has no copy to restore here; the check also narrows scope to the two values
    // that can be saved.
    if (scope === 'baseline') return
    const text = content.replace(ARCHIVE_LINE, '')
    // It goes back to the scope it was read from, so the revision always applies, unlike in the
    // editor's save.
    const input = { scope, expectedRevision: revision, content: text, archived: false }
    // Clears the message of an earlier attempt, which would otherwise stand beside "Restored".
    editor.setError(null)
    try {
      await save({ ...input, reason: 'Restored in Library' })
      setNotice('Restored')
    } catch (cause) {
      editor.setError(failureMessage(cause, 'The document could not be restored.'))
    }
  }

  const label = OPERATING_SCOPE_LABELS.get(scope)
  // A draft with changes opens the editor by itself, without a press on Edit.
  const isEditing = isOpen || editor.isDirty
  const { newer } = editor
  // The editor's own error hides one from the queue. While a newer revision is reported neither is
  // shown, because the conflict notice takes that place.
  const shownError = editor.error ?? queue.error
  return (
    <Editor
      isEditing={isEditing}
      bar={
        <TopBar
          title={document.title}
          right={
            isEditing ? (
              <>
                <Button disabled={pending} onClick={close}>
                  Cancel
                </Button>
                {scope !== 'workspace' && (
                  <Button disabled={pending} onClick={() => saveFor('account')}>
                    Save for all my companies
                  </Button>
                )}
                <Button
                  variant="primary"
                  busy={pending}
                  busyLabel="Saving…"
                  onClick={() => saveFor('workspace')}
                >
                  Save for this company
                </Button>
              </>
            ) : (
              <>
                {document.id && <Link to={`/artifacts/${document.id}`}>History</Link>}
                {archived && (
                  <Button disabled={pending} onClick={restore}>
                    Restore
                  </Button>
                )}
                {document.editable && (
                  <Button
                    // Its own, or it would become "Save" under the finger that pressed it.
                    key="edit"
                    onClick={() => {
                      setIsOpen(true)
                      // Otherwise "Saved for this company" would still stand above text that is
                      // being changed again.
                      setNotice(null)
                    }}
                  >
                    Edit
                  </Button>
                )}
              </>
            )
          }
        >
          <Chip tone={scope === 'baseline' ? 'dim' : 'mut'}>{label}</Chip>
          {archived && <Chip>Archived</Chip>}
        </TopBar>
      }
      notices={
        <>
          {shownError && !newer && <Failed error={shownError} />}
          {readError && <Failed error={readError} retry={retry} />}
          {notice && <Notice tone="ok">{notice}</Notice>}
          {newer && (
            <RevisionConflict
              mine={newer.mine.content}
              theirs={newer.theirs.content}
              busy={pending}
              onKeepMine={editor.keepMine}
              onTakeTheirs={close}
            />
          )}
          {changes.length > 0 && (
            <PendingRuleChanges
              items={changes}
              decided={queue.decided}
              onApprove={queue.approve}
              onReject={queue.reject}
            />
          )}
        </>
      }
    >
      {isEditing ? (
        <>
          {scope !== 'workspace' && (
            <p className={styles.edited}>
              A copy saved for this company stops following the {scope === 'account' ? 'account' : 'Quorvane'}{' '}
              version.
            </p>
          )}
          <TextArea
            label="Operating document content"
            isDocument
            value={editor.document.content}
            disabled={pending}
            onChange={event => {
              // An editor opened by a leftover draft has isOpen still false. Without this, it
              // would close in the middle of typing as soon as the draft no longer counted as
              // dirty.
              setIsOpen(true)
              editor.change({ content: event.target.value })
            }}
          />
        </>
      ) : (
        <>
          <Markdown md={content} />
          <footer className={styles.edited}>
            {[label, editedLine(document), document.lanes.join(', ')].filter(Boolean).join(' · ')}
          </footer>
        </>
      )}
    </Editor>
  )
}
