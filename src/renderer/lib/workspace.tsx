import type { WorkspaceRecord } from '@quorvane/api-server'
import { useQuery } from '@tanstack/react-query'
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useTRPC } from './api.ts'
import { apiErrorMessage } from './errors.ts'
import { isFormOpen, useKeydown } from './keys.ts'
import { readStored, writeStored } from './stored.ts'

export interface ActiveWorkspace {
  workspaceId: string
  workspaceSlug: string
  workspaceName: string
  workspaceLogoUrl: string | null
  setupComplete: boolean
}

export interface WorkspaceContext {
  active: ActiveWorkspace | null
  /** In the server's order, which the number keys follow. */
  all: ActiveWorkspace[]
  /** The latest read of the list succeeded. */
  loaded: boolean
  error: string | null
  retry(): Promise<unknown>
  switchTo(slug: string): void
  /** The slug of the workspace in which each place of this window's history stands. */
  places: Map<string, string>
  /** The slug of the active one, also for an answer whose screen is gone. */
  latestSlug(): string | undefined
}

const CHOICE = 'qv-active-workspace'
const PLACES = 'qv-places'
const NO_WORKSPACES: ActiveWorkspace[] = []

const Context = createContext<WorkspaceContext>({
  active: null,
  all: NO_WORKSPACES,
  loaded: false,
  error: null,
  retry: async () => {},
  switchTo() {},
  places: new Map(),
  latestSlug: () => undefined,
})

export const useWorkspaceSwitcher = () => useContext(Context)
export const useWorkspace = () => useContext(Context).active

const activeWorkspace = (record: WorkspaceRecord): ActiveWorkspace => ({
  workspaceId: record.id,
  workspaceSlug: record.slug,
  workspaceName: record.name,
  workspaceLogoUrl: record.logoUrl,
  setupComplete: Boolean(record.setupCompletedAt),
})

/** Which workspace a number key asks for, counting from 0; null when the press means something else. */
function workspaceKey(press: KeyboardEvent): number | null {
  const alone = (press.metaKey || press.ctrlKey) && !press.shiftKey && !press.altKey
  return alone && /^[1-9]$/.test(press.key) ? Number(press.key) - 1 : null
}

/** They outlive a reload: another window may have chosen another workspace meanwhile. */
function usePlaces() {
  const [places] = useState(() => {
    try {
      return new Map<string, string>(JSON.parse(readStored(PLACES, 'session') ?? '[]'))
    } catch {
      return new Map<string, string>()
    }
  })
  useEffect(() => {
    const keep = () => writeStored(PLACES, JSON.stringify([...places]), 'session')
    window.addEventListener('pagehide', keep)
    return () => window.removeEventListener('pagehide', keep)
  }, [places])
  return places
}

export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const list = useQuery(useTRPC().listWorkspaces.queryOptions())
  const [choice, setChoice] = useState(() => readStored(CHOICE))
  const places = usePlaces()
  const all = useMemo(() => list.data?.map(activeWorkspace) ?? NO_WORKSPACES, [list.data])
  const active = all.find(workspace => workspace.workspaceSlug === choice) ?? all[0] ?? null
  const { refetch, isSuccess: loaded } = list

  const switchTo = useCallback((slug: string) => {
    setChoice(slug)
    writeStored(CHOICE, slug)
  }, [])

  const stale = loaded && choice !== null && active?.workspaceSlug !== choice
  useEffect(() => {
    if (!stale) return
    setChoice(null)
    writeStored(CHOICE, null)
  }, [stale])

  const shown = active?.workspaceSlug
  const latest = useRef(shown)
  useEffect(() => {
    latest.current = shown
    // The next window opens where the founder is, not where another window went.
    const remember = () => shown && writeStored(CHOICE, shown)
    window.addEventListener('focus', remember)
    return () => window.removeEventListener('focus', remember)
  }, [shown])

  useKeydown(press => {
    const index = workspaceKey(press)
    const workspace = index === null ? undefined : all[index]
    if (!workspace) return
    press.preventDefault()
    if (!isFormOpen()) switchTo(workspace.workspaceSlug)
  })

  // While a list that failed is asked for again the failure stands; its screen would vanish for that moment.
  const [error, setError] = useState<string | null>(null)
  const failure = list.error ? apiErrorMessage(list.error) : list.isPending ? error : null
  if (failure !== error) setError(failure)

  const value = useMemo(
    () => ({
      active,
      all,
      loaded,
      error,
      retry: () => refetch(),
      switchTo,
      places,
      latestSlug: () => latest.current,
    }),
    [active, all, loaded, error, refetch, switchTo, places],
  )
  return <Context value={value}>{children}</Context>
}

/** Everything below keeps seeing this workspace, if one is given, while the choice has already moved on. */
export function HeldWorkspace({
  workspace,
  children,
}: {
  workspace: ActiveWorkspace | null
  children: ReactNode
}) {
  const context = useContext(Context)
  return <Context value={workspace ? { ...context, active: workspace } : context}>{children}</Context>
}
