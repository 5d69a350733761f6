import { History, Images, Maximize2, Palette } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { ColorModeToggle } from '../../components/ColorModeToggle.tsx'
import { setZen, useZen } from '../../lib/zen.ts'
import styles from './Design.module.css'
import type { DesignScreen } from './design-screen.ts'
import { PagesMenu } from './pages/PagesMenu.tsx'
import { memberOf } from './project-view.ts'
import { ProjectControls } from './projects/ProjectControls.tsx'

export function Toolbar({ screen }: { screen: DesignScreen }) {
  const { project, view, generation, drawer, setDrawer } = screen
  const zen = useZen()
  const toggleDrawer = (name: 'history' | 'theme') => setDrawer(drawer === name ? null : name)
  return (
    <div role="toolbar" aria-label="Design" className={styles.toolbar}>
      <div className={styles.project}>
        <Link to="/assets" aria-label="Assets" data-tooltip="Pictures and files" className={styles.assets}>
          <Images size={15} aria-hidden="true" />
          <span className={styles.spareLabel}>Assets</span>
        </Link>
        <ProjectControls screen={screen} />
        {project && (
          <>
            <span className={styles.divider} />
            {view.kind === 'feature' && view.pageId === null ? (
              <span className={styles.count}>
                Feature canvas · {view.pages.length} {view.pages.length === 1 ? 'screen' : 'screens'}
              </span>
            ) : (
              <PagesMenu screen={screen} />
            )}
          </>
        )}
      </div>
      <div className={styles.shown}>
        {generation.workspacePhase && (
          <span role="status" className={styles.phase}>
            {capitalize(generation.workspacePhase)}
          </span>
        )}
        <CanvasMode screen={screen} />
        <span className={styles.toggles}>
          <Toggle
            on={drawer === 'history'}
            label="History"
            tooltip="Saved versions"
            onClick={() => toggleDrawer('history')}
          >
            <History />
          </Toggle>
          <Toggle
            on={drawer === 'theme'}
            label="Theme"
            tooltip="Theme and design notes"
            onClick={() => toggleDrawer('theme')}
          >
            <Palette />
          </Toggle>
          <Toggle
            on={zen}
            label="Zen"
            isSpare
            tooltip="Show only the page (Esc to exit)"
            onClick={() => setZen(!zen)}
          >
            <Maximize2 />
          </Toggle>
        </span>
      </div>
    </div>
  )
}

export const capitalize = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

function CanvasMode({ screen }: { screen: DesignScreen }) {
  const { view, visiblePage, pages, mode, locked } = screen
  const hasModes = view.kind === 'feature' ? view.pages.length > 0 : Boolean(view.page?.colorModes)
  if (!hasModes) return null
  return (
    <ColorModeToggle
      mode={mode}
      disabled={locked}
      onChange={next => {
        if (screen.isLocked()) return
        screen.setMode(next)
        const member = visiblePage && memberOf(visiblePage, next, pages)
        if (member) screen.selectPage(member.id)
      }}
    />
  )
}

interface ToggleProps {
  on: boolean
  label: string
  /** Its label is the first to go. */
  isSpare?: boolean
  tooltip: string
  onClick(): void
  /** Its icon, which stands alone in a narrow toolbar. */
  children: ReactNode
}

const Toggle = ({ on, label, isSpare = false, tooltip, onClick, children }: ToggleProps) => (
  <Button variant="quiet" aria-pressed={on} aria-label={label} data-tooltip={tooltip} onClick={onClick}>
    {children}
    <span className={isSpare ? styles.spareLabel : styles.label}>{label}</span>
  </Button>
)
