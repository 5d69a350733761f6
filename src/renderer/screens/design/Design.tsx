import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { desktopBridge } from '../../lib/desktop.ts'
import { isPlain, useKeydown } from '../../lib/keys.ts'
import { setZen, useZen } from '../../lib/zen.ts'
import { Banners } from './Banners.tsx'
import { DesignConversation } from './conversation/DesignConversation.tsx'
import { useDesignTalk } from './conversation/design-talk.ts'
import { StudioQuestionForm } from './conversation/StudioQuestionForm.tsx'
import styles from './Design.module.css'
import { useDesignScreen } from './design-screen.ts'
import { useStudio } from './open-project.ts'
import { ProjectCanvas } from './ProjectCanvas.tsx'
import { StudioHistory } from './pages/StudioHistory.tsx'
import type { Studio } from './studio/snapshot.ts'
import { Toolbar } from './Toolbar.tsx'
import { DesignTheme } from './theme/DesignTheme.tsx'
import { useThemeActions } from './theme/theme-actions.ts'

/** Projects and the designer live on the founder's own machine. */
export const Design = () =>
  desktopBridge() ? (
    <DesktopStudio />
  ) : (
    <div className={styles.elsewhere}>
      <h1>Design</h1>
      <p>
        The design studio is part of Quorvane’s desktop app. Open that on a machine with a display to design.
        Agents draw the designs of your initiatives without it.
      </p>
    </div>
  )

function DesktopStudio() {
  const { snapshot, ...studio } = useStudio()
  if (!snapshot) return <LoadingIndicator label="Loading design workspace…" />
  return <OpenStudio studio={{ snapshot, ...studio }} />
}

function OpenStudio({ studio }: { studio: Studio }) {
  const screen = useDesignScreen(studio)
  const talk = useDesignTalk(screen)
  const { questions } = talk
  const theme = useThemeActions(screen)
  const zen = useZen()
  useLeaveZen(zen)
  return (
    <div className={styles.screen}>
      <h1 className="only-read-aloud">Design</h1>
      <Toolbar screen={screen} />
      <Banners screen={screen} talk={talk} />
      <div className={styles.body} data-drawer={screen.drawer ?? undefined}>
        <DesignConversation screen={screen} talk={talk} hidden={zen} />
        {questions && (
          <StudioQuestionForm
            key={questions.draftId}
            form={questions.form}
            draftId={questions.draftId}
            disabled={screen.locked}
            hidden={questions.hidden}
            onShowDesign={screen.pages.length > 0 ? questions.hide : undefined}
            onSend={talk.runTurn}
          />
        )}
        {(!questions || questions.hidden) && <ProjectCanvas screen={screen} />}
        {screen.drawer === 'history' && !zen && <StudioHistory key={screen.project?.id} screen={screen} />}
        {screen.drawer === 'theme' && <DesignTheme screen={screen} actions={theme} />}
      </div>
    </div>
  )
}

/** Escape that nothing nearer took. */
function useLeaveZen(zen: boolean) {
  useKeydown(press => {
    if (press.key === 'Escape' && isPlain(press) && !press.defaultPrevented && !press.isComposing)
      setZen(false)
  }, zen)
}
