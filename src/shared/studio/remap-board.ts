/*
 * Builds a copy of a board in which screen references have gone through a map, and leaves the
 * given board as it is. Renaming comes before filtering, because two old references may turn into
 * the same new one.
 */
import type { StudioBoard } from './board.ts'

/** Renames screen references, from source paths to ids or to dark variants; doubles that arise are dropped. */
export function remapStudioBoard(board: StudioBoard, ids: ReadonlyMap<string, string>): StudioBoard {
  const renamed = (screen: string) => ids.get(screen) ?? screen
  // Each call makes a filter with a memory of its own, true only for the first appearance of a
  // key.
  const firstOf = () => {
    const seen = new Set<string>()
    return (key: string) => !seen.has(key) && Boolean(seen.add(key))
  }
  // One memory serves all sections, so a screen stays only in the first section that lists it.
  const firstPlace = firstOf()
  const firstRoute = firstOf()
  return {
    ...board,
    ...(board.sections && {
      sections: board.sections.map(section => ({
        ...section,
        screens: section.screens
          .map(item => ({ ...item, screen: renamed(item.screen) }))
          .filter(item => firstPlace(item.screen)),
      })),
    }),
    ...(board.connections && {
      connections: board.connections
        .map(route => ({ ...route, from: renamed(route.from), to: renamed(route.to) }))
        .filter(
          ({ from, to, label }) => from !== to && firstRoute(JSON.stringify([from, to, label ?? null])),
        ),
    }),
    ...(board.notes && {
      notes: board.notes.map(note =>
        note.screen === undefined ? { ...note } : { ...note, screen: renamed(note.screen) },
      ),
    }),
  }
}
