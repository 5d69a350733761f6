import type { StudioSelection } from '@shared/studio/selection.ts'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { shownDesign } from '../../lib/shown-design.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { useOpenProject } from './open-project.ts'
import { pageSignature, projectView } from './project-view.ts'
import { useProjectNote } from './projects/project-note.ts'
import { bridge } from './studio/bridge.ts'
import { useGeneration } from './studio/generation.ts'
import type { Studio } from './studio/snapshot.ts'
import { useWorkspaceLive } from './studio/working-tree.ts'

/** What the parts of the screen share. Each part takes it whole and keeps its own state beside it. */
export function useDesignScreen(studio: Studio) {
  const { snapshot, refresh } = studio
  const open = useOpenProject(studio)
  const { project, pages, visiblePage, mode } = open
  const projectId = project?.id ?? null
  const generation = useGeneration(refresh, projectId)
  useEffect(() => {
    shownDesign.set(projectId)
    return () => shownDesign.set(null)
  }, [projectId])
  const lock = useLock()
  const told = useProjectNote(project, generation)

  const [liveRevision, setLiveRevision] = useState(0)
  useWorkspaceLive(bridge, projectId, () => {
    setLiveRevision(revision => revision + 1)
    void refresh()
  })

  // Not the project itself, which changes with every file: a new view draws all its screens anew.
  const origin = project?.origin
  const view = useMemo(
    () => projectView(origin, pages, visiblePage, mode),
    [origin, pages, visiblePage, mode],
  )
  const picking = usePicking(`${projectId} ${view.kind === 'feature' ? view.documentKey : ''}`)
  // Each page has a zoom of its own: the one of a large board would make a single page a speck.
  const zoomed = view.kind === 'page' ? `${projectId} ${view.page?.id}` : 'board'
  const [zooms, setZooms] = useState<Record<string, number>>({})
  const setZoom = useCallback((next: number) => setZooms(all => ({ ...all, [zoomed]: next })), [zoomed])
  const [activeScreenId, setActiveScreenId] = useState<string | null>(null)
  const [drawer, setDrawer] = useState<'history' | 'theme' | null>(null)

  /** Where the founder writes to the designer. */
  const composer = useRef<HTMLTextAreaElement>(null)

  return {
    workspaceSlug: useWorkspace()!.workspaceSlug,
    snapshot,
    refresh,
    ...open,
    generation,
    ...lock,
    ...told,
    ...picking,
    view,
    documentRevision: `${pageSignature(pages, snapshot.theme.revision)} ${liveRevision} ${generation.busy}`,
    zoom: zooms[zoomed] ?? 1,
    /** Nobody has chosen its zoom yet. */
    isFitted: zooms[zoomed] === undefined,
    setZoom,
    /** The screen of the canvas that the founder works in. */
    activeScreenId,
    setActiveScreenId,
    /** What lies over the right side; one at a time. */
    drawer,
    setDrawer,
    composer,
  }
}

export type DesignScreen = ReturnType<typeof useDesignScreen>

/** Holds from Send until the turn is handed over or dropped. */
function useLock() {
  const [isPreparing, setIsPreparing] = useState(false)
  const now = useRef(false)
  return {
    locked: isPreparing,
    /** For an action that began on a control drawn before the lock. */
    isLocked: useCallback(() => now.current, []),
    setPreparing: useCallback((preparing: boolean) => {
      now.current = preparing
      setIsPreparing(preparing)
    }, []),
  }
}

const MOST_PICKS = 12
const NO_PICKS: StudioSelection[] = []

/** Elements picked on the canvas for the next turn; they belong to the board on which they were picked. */
function usePicking(board: string) {
  const [state, setState] = useState({ board, selecting: false, selections: NO_PICKS })
  const current = state.board === board ? state : { board, selecting: false, selections: NO_PICKS }
  if (current !== state) setState(current)
  const change = useCallback(
    (next: (now: typeof state) => Partial<typeof state>) =>
      setState(now => (now.board === board ? { ...now, ...next(now) } : now)),
    [board],
  )
  return {
    selecting: current.selecting,
    selections: current.selections,
    setSelecting: useCallback((selecting: boolean) => change(() => ({ selecting })), [change]),
    setSelections: useCallback((selections: StudioSelection[]) => change(() => ({ selections })), [change]),
    addSelection: useCallback(
      (pick: StudioSelection) =>
        change(({ selections }) =>
          selections.length >= MOST_PICKS || selections.some(isSame(pick))
            ? {}
            : { selections: [...selections, pick] },
        ),
      [change],
    ),
  }
}

const isSame = (one: StudioSelection) => (other: StudioSelection) =>
  one.screenId === other.screenId &&
  one.src === other.src &&
  one.tag === other.tag &&
  one.label === other.label
