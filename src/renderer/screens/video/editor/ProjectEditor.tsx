import type { VideoProject } from '@quorvane/api-server'
import { Download } from 'lucide-react'
import { useState } from 'react'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { Editor } from '../../../components/layout/Room.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { RevisionConflict } from '../../../components/RevisionConflict.tsx'
import { SaveState } from '../../../components/SaveState.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { compared } from '../../../data/drafts/compared.ts'
import { counted } from '../../../lib/counted.ts'
import { useLeaveGuard } from '../../../lib/leave-guard.ts'
import { useScope } from '../../../lib/scope.ts'
import { ExportProgress, ExportReady } from '../export/ExportPanel.tsx'
import { useExport } from '../export/use-export.ts'
import { useImportMedia } from '../video.data.ts'
import { BriefSettings } from './BriefSettings.tsx'
import styles from './editor.module.css'
import { SceneSettings } from './SceneSettings.tsx'
import { SceneStage } from './SceneStage.tsx'
import { StoryboardList } from './StoryboardList.tsx'
import { messageOf, useStoryboard } from './use-storyboard.ts'

const TABS = [
  { value: 'scene', label: 'Scene' },
  { value: 'brief', label: 'Brief & script' },
] as const

/** One video project: its scenes, the take and words of the open one, and what holds for all. */
export function ProjectEditor({ project, refresh }: { project: VideoProject; refresh(): void }) {
  const storyboard = useStoryboard(project)
  const { document, scene, isDirty, newer, saving, error } = storyboard
  const { importMedia, isPending: importing } = useImportMedia()
  const [hasLooseClip, setHasLooseClip] = useState(false)
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('scene')
  const isHere = useScope()
  const exporting = useExport(cause => storyboard.setError(messageOf(cause)))
  const busy = saving || importing || exporting.progress !== null
  const isComplete = document.scenes.length > 0 && document.scenes.every(each => each.selectedMediaId)

  useLeaveGuard(isDirty || exporting.progress !== null)

  async function take(file: File) {
    storyboard.setError(null)
    const stillHere = isHere()
    try {
      const { id, mimeType } = await importMedia(file)
      // The storyboard may have been edited anew since the founder left; the file waits among the videos.
      if (!stillHere()) return
      if (mimeType.startsWith('audio/')) {
        storyboard.change({ soundtrackMediaId: id })
        setTab('brief')
      } else if (scene) storyboard.chooseTake(id)
      else setHasLooseClip(true)
    } catch (cause) {
      if (stillHere()) storyboard.setError(messageOf(cause))
    }
  }
  return (
    <Editor
      bar={
        <TopBar
          back={{ to: '/video', label: 'Back to video projects', name: 'All video projects' }}
          title={document.title || 'Untitled video'}
          right={
            <>
              <SaveState
                state={saving ? 'saving' : isDirty ? 'unsaved' : 'saved'}
                words={{ unsaved: 'Unsaved draft' }}
              />
              <LinkButton to="/assets" variant="quiet">
                Assets
              </LinkButton>
              <Button
                takesFields
                disabled={busy || !isDirty || newer !== null}
                onClick={() => void storyboard.save()}
              >
                Save
              </Button>
              <Button
                variant="primary"
                disabled={busy || isDirty || !isComplete}
                data-tooltip={isDirty ? 'Save changes before exporting' : 'Assemble the saved cut'}
                onClick={() => {
                  storyboard.setError(null)
                  void exporting.start(document)
                }}
              >
                <Download aria-hidden="true" /> Export cut
              </Button>
            </>
          }
        >
          <span className={styles.format}>
            {counted(document.scenes.length, 'scene')} · {document.aspectRatio}
          </span>
        </TopBar>
      }
      notices={
        <>
          {error && <Failed error={error} />}
          {hasLooseClip && !scene && (
            <Notice>The clip is in Assets. Add a scene, then choose it under “Use existing video”.</Notice>
          )}
          {!storyboard.isKept && (
            <Notice tone="amb">Local draft storage is unavailable. Save before leaving this page.</Notice>
          )}
          {newer && (
            <RevisionConflict
              {...compared(newer)}
              takeLabel="Discard draft and load saved version"
              busy={saving}
              onKeepMine={storyboard.keepMine}
              onTakeTheirs={storyboard.takeLatest}
            >
              A newer version was saved elsewhere. Your draft is preserved; load that version before editing
              further.
            </RevisionConflict>
          )}
          {exporting.progress && <ExportProgress progress={exporting.progress} onCancel={exporting.cancel} />}
          {exporting.cut && <ExportReady cut={exporting.cut} onClose={exporting.close} />}
        </>
      }
      parts={<StoryboardList storyboard={storyboard} disabled={busy} onChosen={() => setTab('scene')} />}
      side={
        <>
          <Tabs look="switch" label="Settings" tabs={TABS} value={tab} onChange={setTab} />
          <fieldset disabled={busy} className={styles.fields}>
            {tab === 'brief' ? (
              <BriefSettings document={document} assets={project.assets} change={storyboard.change} />
            ) : scene ? (
              <SceneSettings storyboard={storyboard} scene={scene} />
            ) : (
              <p className={styles.quiet}>Add a scene to write its direction.</p>
            )}
          </fieldset>
        </>
      }
    >
      <SceneStage
        project={project}
        storyboard={storyboard}
        disabled={busy}
        importing={importing}
        onFile={file => void take(file)}
        refresh={refresh}
      />
    </Editor>
  )
}
