import { emptyWorkDocument, WORK_STATUSES, type WorkDocument } from '@quorvane/operating-contracts'
import { type ReactNode, useEffect } from 'react'
import { Link, useLocation, useNavigate, useParams, useSearchParams } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { SaveState } from '../../components/SaveState.tsx'
import { ConversationGoals } from '../../conversation/goals/ConversationGoals.tsx'
import { workLabel, workStatusTone } from '../../data/work-items.model.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useScope } from '../../lib/scope.ts'
import { useVisitState } from '../../lib/visit-state.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './editor.module.css'
import { WorkNotices } from './WorkNotices.tsx'
import { WorkPlanning } from './WorkPlanning.tsx'
import { WorkRequirements } from './WorkRequirements.tsx'
import { useWorkEditor } from './work-editor.ts'

/** Starts afresh for another account, workspace, item or address. */
export function RoutedWorkEditor() {
  const accountId = authClient.useSession().data?.user.id
  const workspaceId = useWorkspace()?.workspaceId
  const { recordId } = useParams()
  const { search } = useLocation()
  if (!accountId || !workspaceId) return null
  const place = [accountId, workspaceId, recordId, search]
  return <WorkEditor key={JSON.stringify(place)} recordId={recordId ?? null} />
}

/** Without a record it is new work. */
function WorkEditor({ recordId }: { recordId: string | null }) {
  const [query] = useSearchParams()
  const navigate = useNavigate()
  const isHere = useScope()
  const start: WorkDocument = {
    ...emptyWorkDocument(query.get('kind') === 'opportunity' ? 'opportunity' : 'task'),
    missionId: query.get('missionId') || null,
    parentId: query.get('parentId') || null,
  }
  // Whoever comes back to this address later doesn't ask for it again.
  const [isAsked, setAsked] = useVisitState('status asked for', true)
  const editor = useWorkEditor({
    recordId,
    start,
    askedStatus:
      (recordId && isAsked && WORK_STATUSES.find(status => status === query.get('status'))) || null,
  })
  const isTaken = editor.item !== null && query.has('status')
  useEffect(() => {
    if (isTaken) setAsked(false)
  }, [isTaken, setAsked])
  const { item, document, saving } = editor
  const title = recordId ? item?.document.title || 'Work requirements' : `New ${document.kind}`

  if (recordId && !item)
    return (
      <EditorFrame title={title}>
        {editor.loading ? (
          <LoadingIndicator label="Loading work requirements…" />
        ) : editor.readError ? (
          <Failed error="This work item could not be loaded." />
        ) : (
          <Empty
            action={
              <Link to="/product" className={styles.link}>
                Return to Product
              </Link>
            }
          >
            This work item was not found.
          </Empty>
        )}
      </EditorFrame>
    )
  if (item?.document.goal && item.document.missionId)
    return (
      <EditorFrame title={title}>
        <Empty action={<ConversationGoals missionId={item.document.missionId} />}>
          This goal belongs to a conversation. Edit it in Goals.
        </Empty>
      </EditorFrame>
    )

  const lacksSummary = document.status === 'done' && !document.completionSummary.trim()
  async function save() {
    const stillHere = isHere()
    const saved = await editor.save()
    if (saved && !recordId && stillHere())
      navigate(`/product/${encodeURIComponent(saved.id)}`, { replace: true })
  }
  return (
    <EditorFrame
      title={title}
      state={
        item && <Chip tone={workStatusTone(item.document.status)}>{workLabel(item.document.status)}</Chip>
      }
      right={
        <>
          {editor.isDirty && !saving && <SaveState state="unsaved" />}
          <Button
            variant="primary"
            takesFields
            disabled={lacksSummary}
            busy={saving}
            busyLabel="Saving…"
            onClick={() => void save()}
          >
            {recordId ? 'Save changes' : `Create ${document.kind}`}
          </Button>
        </>
      }
      notices={<WorkNotices editor={editor} />}
      side={
        <fieldset disabled={saving} className={styles.fields}>
          <WorkPlanning editor={editor} />
        </fieldset>
      }
    >
      <fieldset disabled={saving} className={styles.fields}>
        <WorkRequirements editor={editor} lacksSummary={lacksSummary} />
      </fieldset>
    </EditorFrame>
  )
}

interface EditorFrameProps {
  title: string
  state?: ReactNode
  right?: ReactNode
  notices?: ReactNode
  side?: ReactNode
  children: ReactNode
}

const EditorFrame = ({ title, state, right, ...body }: EditorFrameProps) => (
  <Editor
    bar={
      <TopBar back={{ to: '/product', label: 'Back to Product' }} title={title} right={right}>
        {state}
      </TopBar>
    }
    {...body}
  />
)
