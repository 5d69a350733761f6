/*
 * Turns a canvas registry into workspace screens that all carry the same page, whose board repeats
 * the canvas sections as rows of columns. Ids are claimed first, removed artboards are dropped
 * next, and notes and board are built from what is left. The claimed set is changed in place, so
 * later calls with the same set avoid these ids.
 */
import { posix } from 'node:path'
import type { StudioBoard } from '@shared/studio/board.ts'
import type { CanvasRegistry } from '@shared/studio/canvas.ts'
import type { ScreenArtboard, WorkspaceScreen } from '@shared/studio/screen.ts'
import { idStem, slug } from '../screens/names.ts'

export const artboardKey = ({ section, id }: ScreenArtboard): string => `${section}/${id}`

/** One screen for each artboard of a canvas page, on a named page whose board mirrors the canvas. */
export function canvasScreens(
  fileName: string,
  registry: CanvasRegistry,
  claimed: Set<string>,
): WorkspaceScreen[] {
  const stem = idStem(fileName)
  // Counts up from 2 until an id is free: with "a" and "a-2" taken, "a" becomes "a-3".
  const claim = (preferred: string): string => {
    let id = preferred
    for (let number = 2; claimed.has(id); number++) id = `${preferred}-${number}`
    claimed.add(id)
    return id
  }
  const sections = registry.sections.map(section => ({
    ...section,
    screens: section.artboards
      .map(
        (artboard): WorkspaceScreen => ({
          id: claim(`screen-${stem}--${slug(section.id) || 'x'}--${slug(artboard.id) || 'x'}`),
          name: artboard.label,
          sourcePath: fileName,
          x: 0,
          y: 0,
          width: artboard.width,
          height: artboard.height,
          artboard: { section: section.id, id: artboard.id },
        }),
      )
      // Only now: the others keep their ids.
      .filter(({ artboard }) => !registry.removed?.includes(artboardKey(artboard!))),
  }))
  // Notes hang on the first remaining screen of their section; if none remains, they are kept
  // without a screen.
  const notes = sections.flatMap(({ notes, screens: [first] }) =>
    notes.map(text => ({ text, ...(first && { screen: first.id }) })),
  )
  const board: StudioBoard = {
    sections: sections.map(({ id, title = '', subtitle, screens }) => ({
      id,
      title,
      ...(subtitle !== undefined && { description: subtitle }),
      screens: screens.map((screen, column) => ({ screen: screen.id, column, row: 0 })),
    })),
    ...(notes.length > 0 && { notes }),
  }
  const name = registry.name ?? (posix.parse(fileName).name.trim() || 'Canvas')
  const page = { id: claim(`canvas-${stem}`), name, board }
  // The page travels only on screens, so a canvas with no remaining artboards yields an empty
  // list.
  return sections.flatMap(({ screens }) => screens.map(screen => ({ ...screen, page })))
}
