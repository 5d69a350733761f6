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
import { useOperatingDocument, useSaveOperatingDocument } from '../../data/operating-documents.data.ts'
import { editedLine } from '../../lib/edited-line.ts'
import { failureMessage } from '../../lib/errors.ts'
import { unsavedTexts } from '../../lib/unsaved.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { OPERATING_SCOPE_LABELS, PendingRuleChanges, pendingRuleChanges } from '../decisions/embed.ts'
import styles from './Company.module.css'

const SAVED = { account: 'Saved for all your companies', workspace: 'Saved for this company' }
const ARCHIVE_LINE = /^> Archived on \d{4}-\d{2}-\d{2}\n\n/

interface Draft {
  content: string
  /** The document that the text starts from. */
  from: Pick<OperatingDocumentWithContent, 'scope' | 'revision'>
}

const drafts = unsavedTexts<Draft>('operating')

/** Guidance that agents follow, and the changes to it that they ask for. */
export function OperatingView({ slug }: { slug: OperatingSlug }) {
  const { document, loading, error: readError, retry } = useOperatingDocument(slug)
  const { save, pending } = useSaveOperatingDocument(slug)
  const queue = useDecisionQueue()
  const changes = pendingRuleChanges(queue.all)
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const draft = drafts.useAll(workspaceSlug).get(slug)
  const [error, setError] = useState<string | null>(null)
  const [notice, setNotice] = useState<string | null>(null)

  if (!document)
    return loading ? (
      <LoadingIndicator label="Loading document…" />
    ) : (
      readError && <Failed error={readError} retry={retry} retryLabel="Retry" />
    )

  const keep = (next: Draft) => drafts.keep(workspaceSlug, slug, next)
  function edit(next: Draft | null) {
    if (next) keep(next)
    else drafts.drop(workspaceSlug, slug)
    setError(null)
    setNotice(null)
  }

  async function attempt(input: Parameters<typeof save>[0], done: string, otherwise: string) {
    setError(null)
    try {
      await save(input)
      drafts.drop(workspaceSlug, slug)
      setNotice(done)
    } catch (cause) {
      setError(failureMessage(cause, otherwise))
    }
  }

  function saveFor(scope: 'account' | 'workspace') {
    if (!draft) return
    const { content, from } = draft
    const expected = from.scope === scope && { expectedRevision: from.revision }
    const input = { scope, content, reason: 'Edited in Library', ...expected }
    return attempt(input, SAVED[scope], 'The document could not be saved.')
  }

  const { scope, revision, content, archived } = document
  function restore() {
    if (scope === 'baseline') return
    const text = content.replace(ARCHIVE_LINE, '')
    const input = { scope, expectedRevision: revision, content: text, archived: false }
    return attempt(
      { ...input, reason: 'Restored in Library' },
      'Restored',
      'The document could not be restored.',
    )
  }

  const label = OPERATING_SCOPE_LABELS.get(scope)
  const isStale = draft !== undefined && !pending && draft.from.revision !== revision
  const shownError = error ?? queue.error
  return (
    <Editor
      bar={
        <TopBar
          title={document.title}
          right={
            draft ? (
              <>
                <Button disabled={pending} onClick={() => edit(null)}>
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
                {document.editable && <Button onClick={() => edit({ content, from: document })}>Edit</Button>}
              </>
            )
          }
        >
          <Chip tone={scope === 'baseline' ? 'mut' : 'amb'}>{label}</Chip>
          {archived && <Chip>Archived</Chip>}
        </TopBar>
      }
      notices={
        <>
          {shownError && !isStale && <Failed error={shownError} />}
          {readError && <Failed error={readError} retry={retry} retryLabel="Retry" />}
          {notice && <Notice tone="ok">{notice}</Notice>}
          {isStale && (
            <RevisionConflict
              mine={draft.content}
              theirs={content}
              busy={pending}
              onKeepMine={() => edit({ ...draft, from: document })}
              onTakeTheirs={() => edit(null)}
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
      {draft ? (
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
            value={draft.content}
            disabled={pending}
            onChange={event => keep({ ...draft, content: event.target.value })}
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
