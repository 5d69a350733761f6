import { posix } from 'node:path'
import type { ScreenColorModes } from '@shared/studio/project.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { idStem } from './names.ts'

/** Holds each pair under both of its ids. */
export function workspaceScreenColorModes(
  screens: readonly Pick<WorkspaceScreen, 'id' | 'sourcePath' | 'page'>[],
): Map<string, ScreenColorModes> {
  const byKey = new Map(
    screens
      .filter(screen => screen.sourcePath.startsWith('screens/'))
      .map(screen => [`${posix.dirname(screen.sourcePath)}/${idStem(screen.sourcePath)}`, screen]),
  )
  const pairs = new Map<string, ScreenColorModes>()
  for (const [key, dark] of byKey) {
    if (!key.endsWith('-dark')) continue
    const base = key.slice(0, -'-dark'.length)
    const light = byKey.get(base) ?? byKey.get(`${base}-light`)
    if (!light || light.page?.id !== dark.page?.id) continue
    const pair = { light: light.id, dark: dark.id }
    pairs.set(light.id, pair).set(dark.id, pair)
  }
  return pairs
}

/** An artboard paints its own canvas, and the dark mode of a paired screen is its sibling. */
export function darkModeCheckFor(screens: readonly WorkspaceScreen[], sourcePath: string): boolean {
  const screen = screens.find(screen => screen.sourcePath === sourcePath)
  return !screen || (!screen.artboard && !workspaceScreenColorModes(screens).has(screen.id))
}
