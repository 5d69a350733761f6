import type { StudioSnapshot } from '@shared/studio/generation.ts'
import { useEffect } from 'react'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { isPlain } from '../../lib/keys.ts'
import { setZen, useZen } from '../../lib/zen.ts'
import { Banners } from './Banners.tsx'
import { DesignConversation } from './conversation/DesignConversation.tsx'
import styles from './Design.module.css'
import { useDesignScreen } from './design-screen.ts'
import { ProjectCanvas } from './ProjectCanvas.tsx'
import { StudioHistory } from './pages/StudioHistory.tsx'
import { useSnapshot } from './studio/snapshot.ts'
import { Toolbar } from './Toolbar.tsx'
import { DesignTheme } from './theme/DesignTheme.tsx'

export function Design() {
  const { snapshot, refresh } = useSnapshot()
  if (!snapshot) return <LoadingIndicator label="Loading design workspace…" />
  return <OpenStudio snapshot={snapshot} refresh={refresh} />
}

function OpenStudio({ snapshot, refresh }: { snapshot: StudioSnapshot; refresh(): Promise<void> }) {
  const screen = useDesignScreen(snapshot, refresh)
  const zen = useZen()
  useLeaveZen(zen)
  return (
    <div className={styles.screen}>
      <Toolbar screen={screen} />
      <Banners screen={screen} />
      <div className={styles.body}>
        <DesignConversation screen={screen} hidden={zen} />
        <ProjectCanvas screen={screen} />
        {screen.drawer === 'history' && !zen && <StudioHistory screen={screen} />}
        {screen.drawer === 'theme' && <DesignTheme screen={screen} />}
      </div>
    </div>
  )
}

/** Escape that nothing nearer took. */
function useLeaveZen(zen: boolean) {
  useEffect(() => {
    if (!zen) return
    const leave = (press: KeyboardEvent) => {
      if (press.key === 'Escape' && isPlain(press) && !press.defaultPrevented && !press.isComposing)
        setZen(false)
    }
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [zen])
}
