import { mkdirSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { CanvasRegistry, CanvasSection } from '@shared/studio/canvas.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { z } from 'zod'
import { entryAt } from '../files/durable.ts'
import { sha256 } from '../files/hashed.ts'
import { readJson, writeJsonAtomically } from '../files/json.ts'
import { idStem } from '../screens/names.ts'
import { HARNESS_SCRIPT_PATH } from './canvas-mode.ts'
import { readCanvasState } from './canvas-state.ts'
import { importedScriptFile, importedScriptSources } from './imported-scripts.ts'

export const CANVASES_DIR = '.quorvane/canvases'

const sections = z.array(
  z.looseObject({
    id: z.string(),
    title: z.string().optional(),
    subtitle: z.string().optional(),
    artboards: z.array(
      z.looseObject({ id: z.string(), label: z.string(), width: z.number(), height: z.number() }),
    ),
    notes: z.array(z.string()),
  }),
)
const registry = z.looseObject({
  sections,
  sources: z.record(z.string(), z.string()),
  failed: z.string().optional(),
  removed: z.array(z.string()).optional(),
  name: z.string().optional(),
})

export const isCanvasRegistrySections = (value: unknown): value is CanvasSection[] =>
  sections.safeParse(value).success
export const isCanvasRegistry = (value: unknown): value is CanvasRegistry => registry.safeParse(value).success

export const registryHasArtboards = ({ sections }: Pick<CanvasRegistry, 'sections'>): boolean =>
  sections.some(section => section.artboards.length > 0)

/** The page that a registry was read from. */
const pageOf = ({ sources }: CanvasRegistry): string | undefined =>
  Object.keys(sources).find(path => !path.startsWith('_imported/'))

/** Pages whose names differ only in case or blanks share a stem; the later one gets a registry of its own. */
export function registryPath(workspaceRoot: string, fileName: string): string {
  const pathFor = (name: string) => join(workspaceRoot, CANVASES_DIR, `${name}.json`)
  const stem = idStem(fileName)
  const found = readJson(pathFor(stem))
  const holder = isCanvasRegistry(found) ? pageOf(found) : undefined
  const isHeld = holder !== undefined && holder !== fileName && entryAt(join(workspaceRoot, holder))
  return pathFor(isHeld ? `${stem}-${sha256(fileName).slice(0, 8)}` : stem)
}

/** As a checkpoint names it. */
export const registryPlace = (workspaceRoot: string, fileName: string): string =>
  `${CANVASES_DIR}/${basename(registryPath(workspaceRoot, fileName))}`

/** What the registry was read from. The shipped harness is the studio's, not the design's. */
export function canvasSourceHashes(workspaceRoot: string, fileName: string): Record<string, string> {
  const html = readFileSync(join(workspaceRoot, fileName), 'utf8')
  const scripts = importedScriptSources(html).filter(script => script !== HARNESS_SCRIPT_PATH)
  return Object.fromEntries([
    [basename(fileName), sha256(html)],
    ...scripts.map(script => {
      const path = importedScriptFile(workspaceRoot, script)
      return [script, sha256(path ? readFileSync(path, 'utf8') : '')]
    }),
  ])
}

/** A missing or invalid registry, or one without its page, is none; `stale` after a change of its sources. */
export function readCanvasRegistryEntry(
  workspaceRoot: string,
  fileName: string,
): { registry: CanvasRegistry; stale: boolean } | undefined {
  const found = readJson(registryPath(workspaceRoot, fileName))
  if (!isCanvasRegistry(found) || !entryAt(join(workspaceRoot, fileName))) return undefined
  if (![undefined, fileName].includes(pageOf(found))) return undefined
  const recorded = Object.entries(found.sources).filter(([path]) => path !== HARNESS_SCRIPT_PATH)
  const current = canvasSourceHashes(workspaceRoot, fileName)
  const isCurrent =
    recorded.length === Object.keys(current).length &&
    recorded.every(([path, hash]) => current[path] === hash)
  return { registry: found, stale: !isCurrent }
}

export function readCanvasRegistry(workspaceRoot: string, fileName: string): CanvasRegistry | undefined {
  const entry = readCanvasRegistryEntry(workspaceRoot, fileName)
  return entry?.stale === false ? entry.registry : undefined
}

/** Renders a canvas page in probe mode and answers the sections that its harness reported. */
export type CanvasProbe = (
  workspaceRoot: string,
  fileName: string,
  state: unknown,
) => Promise<CanvasSection[] | undefined>

/** A page that can't be read stays one screen, and is not probed again until it changes. */
export async function probeCanvas(
  probe: CanvasProbe | undefined,
  workspaceRoot: string,
  fileName: string,
  state: unknown,
  warnings: string[],
): Promise<CanvasRegistry> {
  let reason = 'no canvas reader is available'
  let reported: CanvasSection[] | undefined
  try {
    if (probe) {
      reported = await probe(workspaceRoot, fileName, state)
      reason = 'its harness reported no artboards'
    }
  } catch (error) {
    reason = error instanceof Error ? error.message : 'unknown error'
  }
  const sources = canvasSourceHashes(workspaceRoot, fileName)
  const { removed, name } = readCanvasRegistryEntry(workspaceRoot, fileName)?.registry ?? {}
  const found: CanvasRegistry = {
    ...(reported && registryHasArtboards({ sections: reported })
      ? { sections: reported, sources }
      : { sections: [], sources, failed: reason }),
    ...(removed && { removed }),
    ...(name && { name }),
  }
  if (found.failed !== undefined)
    warnings.push(`${fileName}: the canvas could not be read (${reason}); it stays one page.`)
  const path = registryPath(workspaceRoot, fileName)
  mkdirSync(dirname(path), { recursive: true })
  writeJsonAtomically(path, found)
  return found
}

/** Probes the canvases of the given artboard screens again where their sources changed, one at a time. */
export async function refreshCanvasRegistries(
  workspaceRoot: string,
  screens: readonly WorkspaceScreen[],
  probe: CanvasProbe | undefined,
  warnings: string[],
): Promise<void> {
  const state = readCanvasState(workspaceRoot)
  const canvases = new Set(screens.filter(screen => screen.artboard).map(screen => screen.sourcePath))
  for (const fileName of canvases) {
    if (!entryAt(join(workspaceRoot, fileName)) || readCanvasRegistry(workspaceRoot, fileName)) continue
    await probeCanvas(probe, workspaceRoot, fileName, state, warnings)
  }
}
