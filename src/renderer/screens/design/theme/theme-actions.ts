// What the founder does to the workspace's theme. The studio holds the theme; here is only what is under way.
import type { DesktopBridge } from '@shared/bridge.ts'
import { isRecord } from '@shared/studio/record.ts'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { companyBridge } from '../../../lib/desktop.ts'
import type { DesignScreen } from '../design-screen.ts'
import { bridge, safeMessage } from '../studio/bridge.ts'
import { configureThemeSources } from '../studio/theme-sources.ts'

export type ThemeOperation = 'extracting' | 'changing' | 'applying' | 'discarding'

type Studio = DesktopBridge['studio']
type Company = DesktopBridge['company']

export function useThemeActions(screen: DesignScreen) {
  const { workspaceSlug, refresh } = screen
  // Kept in one state, so that a new operation clears the last error in the same update.
  const [state, setState] = useState({
    operation: null as ThemeOperation | null,
    error: null as string | null,
  })
  // The number of the latest run. It is a ref because a run has to see the current value after its
  // waits, and a change needs no render.
  const newest = useRef(0)
  const setError = (error: unknown) => setState(now => ({ ...now, error: safeMessage(error) }))

  // Calls the latest refresh, so the subscription below depends on the workspace alone and isn't
  // renewed with each render.
  const ended = useEffectEvent(() => void refresh())
  useEffect(
    () =>
      bridge().onStream((event: unknown) => {
        if (isRecord(event) && event.type === 'theme-run' && event.workspaceSlug === workspaceSlug) ended()
      }),
    [workspaceSlug],
  )

  /** Says whether it was done. A later operation takes over what is shown, and each ends only itself. */
  async function run(operation: ThemeOperation, act: (studio: Studio) => Promise<unknown>): Promise<boolean> {
    if (screen.isLocked()) return false
    const number = ++newest.current
    setState({ operation, error: null })
    try {
      await act(bridge())
      // Read again before the operation ends, so the progress gives way to the new state. If this
      // read fails, the run counts as failed too.
      await refresh()
      return true
    } catch (error) {
      setError(error)
      return false
    } finally {
      // If run 2 starts applying while run 1 still extracts, run 1 finds 2 here and leaves
      // "applying" in place.
      if (newest.current === number) setState(now => ({ ...now, operation: null }))
    }
  }

  // Goes through the company's bridge, not the studio's, and sets no operation, so the drawer
  // shows no progress for it. The value that refresh yields isn't needed here, hence the empty
  // callback.
  async function changeSources(act: (company: Company) => Promise<unknown>) {
    if (screen.isLocked()) return
    const company = companyBridge()
    if (!company) return setError('Company preload bridge is unavailable')
    await configureThemeSources(
      () => act(company),
      refresh,
      () => {},
      setError,
    )
  }

  return {
    ...state,
    setError,
    // Passes on whether the run succeeded, by which the drawer decides if the written words may
    // go.
    change: (instruction: string) =>
      run('changing', studio => studio.changeTheme(instruction, workspaceSlug)),
    extract: (codebaseId: string) => run('extracting', studio => studio.extract(codebaseId, workspaceSlug)),
    apply: (id: string) => run('applying', studio => studio.applyProposed(id, workspaceSlug)),
    discard: (id: string) => run('discarding', studio => studio.discardProposed(id, workspaceSlug)),
    // Meant for an error kept in the snapshot's run, with which the drawer offers it. It sets no
    // operation, and its own failure goes to the shared error.
    async readAgain() {
      if (screen.isLocked()) return
      try {
        await bridge().rereadImportedTheme(workspaceSlug)
        await refresh()
      } catch (error) {
        setError(error)
      }
    },
    addCodebase: () => changeSources(company => company.addCodebase(workspaceSlug)),
    addFiles: (id: string) => changeSources(company => company.addThemeFiles(workspaceSlug, id)),
    addDirectories: (id: string) => changeSources(company => company.addThemeDirectories(workspaceSlug, id)),
    removeSource: (id: string, sourceId: string) =>
      changeSources(company => company.removeThemeSource(workspaceSlug, id, sourceId)),
  }
}

/**
 * Taken from the hook itself, so the drawer and its rows follow when an action is added or
 * changed.
 */
export type ThemeActions = ReturnType<typeof useThemeActions>
