import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { useBuildActions } from '../../data/builds.data.ts'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { useMissions } from '../../data/mission-board.data.ts'
import { useWorkItems } from '../../data/work-items.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useLeadOn } from '../../lib/scope.ts'
import { DecisionQueue } from '../decisions/embed.ts'
import styles from './editor.module.css'
import type { WorkEditorState } from './work-editor.ts'
import { workText } from './work-text.ts'

const TAKE = 'Load server version'

/** What the founder should know or decide before they go on with an item. */
export function WorkNotices({ editor }: { editor: WorkEditorState }) {
  const { item, newer, error, saving } = editor
  const { records } = useWorkItems()
  return (
    <>
      {item && <DecisionQueue scope={{ workItemId: item.id }} />}
      {newer && (
        <RevisionConflict
          mine={workText(newer.mine, records)}
          theirs={workText(newer.theirs, records)}
          takeLabel={TAKE}
          busy={saving}
          onKeepMine={editor.keepMine}
          onTakeTheirs={editor.takeLatest}
        >
          A newer revision arrived. Your unsaved draft is still here.
        </RevisionConflict>
      )}
      {error && !newer && !saving && (
        <Failed
          error={`${error} Your draft was kept.`}
          // Edits from before the plan was approved can't be saved or undone one by one any more.
          {...(item?.locked && editor.isDirty && { retry: editor.takeLatest, retryLabel: TAKE })}
        />
      )}
      {item?.locked && <ApprovedPlan editor={editor} />}
    </>
  )
}

/** Its Build is started here, or the founder's own task ended; what it asks for changes only in its initiative. */
function ApprovedPlan({ editor }: { editor: WorkEditorState }) {
  const { item, document, asked, saving } = editor
  const { missionId, parentId, kind, title, executor } = document
  const status = item?.document.status
  const isSummarized = document.completionSummary.trim() !== ''
  // What a Build made is seen and accepted there, with all that belongs to the task.
  const buildId = useMissions()
    .flatMap(({ tasksInReview }) => tasksInReview)
    .find(({ id }) => id === item?.id)?.buildId
  const { startTaskBuild, starting } = useBuildActions()
  const leadOn = useLeadOn()
  const [failure, setFailure] = useFailure(`build of ${item?.id}`)

  async function start() {
    setFailure(null)
    const goOn = leadOn()
    try {
      const sessionId = await startTaskBuild(missionId!, item!.id, title)
      if (sessionId) goOn(`/build/${encodeURIComponent(sessionId)}`)
    } catch (cause) {
      setFailure(failureMessage(cause, 'The Build could not start.'))
    }
  }
  return (
    <>
      <Notice
        actions={
          missionId && (
            <>
              <Link to={`/initiatives/${encodeURIComponent(missionId)}`} className={styles.notice}>
                Propose changes in its Initiative →
              </Link>
              {buildId && (
                <Link to={`/build/${encodeURIComponent(buildId)}`} className={styles.notice}>
                  Open Build →
                </Link>
              )}
              {(executor === 'founder' ? status !== 'done' : status === 'in_review' && !buildId) && (
                <Button
                  size="small"
                  disabled={saving || (asked === 'done' && !isSummarized)}
                  onClick={() => (isSummarized ? void editor.save('done') : editor.ask('done'))}
                >
                  Mark as done
                </Button>
              )}
              {executor !== 'founder' && kind === 'task' && !parentId && !buildId && (
                <Button size="small" busy={starting} busyLabel="Starting…" onClick={() => void start()}>
                  Start build
                </Button>
              )}
            </>
          )
        }
      >
        Part of an approved plan, so its requirements are locked. Status, evidence and notes stay editable.
      </Notice>
      {failure && <Failed error={failure} />}
    </>
  )
}
