import { Suspense, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { Navigate, Outlet, useLocation } from 'react-router'
import { LoadingIndicator } from '../components/LoadingIndicator.tsx'
import { useMissionSurface } from '../data/mission-board.data.ts'
import { usePlanUsage, useSurfaceCounts } from '../data/usage.data.ts'
import { useSteps } from '../lib/came-from.ts'
import { useGoTo } from '../lib/go-to.ts'
import { railShown, useRailChoices } from '../lib/rail-choices.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { setZen, useZen } from '../lib/zen.ts'
import { useArrivalFocus } from './arrival-focus.ts'
import { CommandPalette } from './CommandPalette.tsx'
import { useCollapsedRail } from './collapsed-rail.ts'
import { useCommandCenterStatus } from './command-center.data.ts'
import { ErrorBoundary } from './ErrorBoundary.tsx'
import { currentEntry, gateFor, onSetup, openRoom, paneMode, visibleEntries } from './navigation.ts'
import { useNotificationBridge } from './notifications/bridge.ts'
import { useDesignNews } from './notifications/design-news.ts'
import { NotificationsProvider, useNotificationsContext } from './notifications/notifications.data.tsx'
import { Rail } from './Rail.tsx'
import { SetupReturnLink } from './SetupReturnLink.tsx'
import styles from './Shell.module.css'
import { useScrollMemory } from './scroll-memory.ts'
import { useShortcuts } from './shortcuts.ts'
import { TitleBar } from './TitleBar.tsx'

/** The frame of every screen of a workspace: one notification stream and one change stream for all of them. */
export function Shell() {
  return (
    <NotificationsProvider>
      <ShellChrome />
    </NotificationsProvider>
  )
}

function ShellChrome() {
  const { pathname } = useLocation()
  const workspace = useWorkspace()
  const surface = useMissionSurface(openRoom(pathname))
  const locked = workspace !== null && !workspace.setupComplete
  const zen = useZenOfDesign(pathname)
  const [palette, setPalette] = useState(false)
  const goTo = useGoTo()
  const { items, unreadCount, markRead } = useNotificationsContext()
  useNotificationBridge(workspace?.workspaceId, items, unreadCount, markRead)
  useDesignNews(workspace?.workspaceId)

  useShortcuts(!locked, shortcut => {
    if (shortcut.kind === 'palette') setPalette(open => !open)
    else goTo(shortcut.to)
  })

  return (
    <div className={styles.shell} data-zen={zen || undefined}>
      <TitleBar locked={locked} onPalette={() => setPalette(true)} />
      {!zen && <ShellRail pathname={pathname} surface={surface} locked={locked} />}
      <Pane pathname={pathname} gate={gateFor(workspace, pathname, surface)} />
      {palette && !locked && <CommandPalette onClose={() => setPalette(false)} />}
    </div>
  )
}

/** Only the design screens may hide the rail; leaving them brings it back. */
function useZenOfDesign(pathname: string) {
  const zen = useZen()
  useLayoutEffect(() => {
    if (!pathname.startsWith('/design')) setZen(false)
  }, [pathname])
  return zen
}

function ShellRail({
  pathname,
  surface,
  locked,
}: {
  pathname: string
  surface: ReturnType<typeof useMissionSurface>
  locked: boolean
}) {
  const workspace = useWorkspace()
  const [choices] = useRailChoices(workspace?.workspaceId)
  const counts = useSurfaceCounts()
  const [collapsed, toggle] = useCollapsedRail(pathname)
  const entries = useMemo(
    () => (workspace ? visibleEntries(railShown(choices, counts)) : []),
    [workspace, choices, counts],
  )
  return (
    <Rail
      entries={entries}
      current={currentEntry(entries, pathname, surface)}
      locked={locked}
      onSetup={onSetup(pathname, surface)}
      onSettings={/^\/settings(\/|$)/.test(pathname)}
      collapsed={collapsed}
      onToggle={toggle}
      missionsInMotion={useCommandCenterStatus().missionsInMotion}
      usage={usePlanUsage()}
    />
  )
}

function Pane({ pathname, gate }: { pathname: string; gate: ReturnType<typeof gateFor> }) {
  const pane = useRef<HTMLElement>(null)
  useScrollMemory(pane)
  useArrivalFocus(pane)
  useSteps()
  return (
    <main ref={pane} tabIndex={-1} className={styles.pane} data-mode={paneMode(pathname)}>
      <SetupReturnLink />
      <ErrorBoundary resetKey={pathname}>
        {gate === 'redirect' && <Navigate to="/setup" replace />}
        {gate === 'open' && (
          <Suspense fallback={<LoadingIndicator />}>
            <div className={styles.screen}>
              <Outlet />
            </div>
          </Suspense>
        )}
      </ErrorBoundary>
    </main>
  )
}
