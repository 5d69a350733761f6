// The versions of a project and of its pages. Going back to one brings the whole project to that checkpoint, so each
// says which other pages that changes.
import type { PageVersion } from '@shared/studio/project.ts'
import { emptyPageId, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { checkpointHistory, headCheckpointOf, readWorkspaceCheckpointFile } from '../checkpoints/reads.ts'
import type { WorkspaceCheckpoint } from '../checkpoints/record.ts'
import { quietly } from '../files/durable.ts'
import { sha256 } from '../files/hashed.ts'
import { fewNames } from '../screens/names.ts'
import type { ProjectReads } from '../store/project-reads.ts'
import type { WorkspaceSet } from '../store/records.ts'
import { PAGES_FILE, parseWorkspacePages } from './page-manifest.ts'
import { ScreenContents } from './screen-content.ts'

type Shown = Pick<WorkspaceScreen, 'id' | 'sourcePath' | 'page'>
export type HashFor = (checkpoint: WorkspaceCheckpoint) => string | undefined

/** What a page showed; `hash` is none for a blank one. */
type Pages = Map<string, { name: string; hash: string | undefined }>

/** A named page has one history however many screens it holds. */
const keyOf = ({ id, page }: Shown) => (page ? emptyPageId(page.id) : id)

// Every snapshot of a project asks for its whole history, whose records never change.
const hashes = new WeakMap<WorkspaceCheckpoint, Map<string, string | undefined>>()
const shown = new WeakMap<WorkspaceCheckpoint, Pages>()

/** As much as a tooltip shows. */
const RECEIPT_SHOWN = 1000

export class PageHistory {
  readonly checkpoints: readonly WorkspaceCheckpoint[]
  private readonly records
  private readonly contents
  private readonly versions = new Map<string, PageVersion[]>()
  private readonly changed = new Map<number, { key: string; name: string; isRemoved: boolean }[]>()

  constructor(
    private readonly store: ProjectReads,
    private readonly set: WorkspaceSet,
    private readonly accepted: WorkspaceCheckpoint,
  ) {
    const { checkpoints, unreadable } = checkpointHistory(store, set.id)
    this.checkpoints = checkpoints
    this.records = [...checkpoints, ...unreadable].sort((a, b) => a.n - b.n)
    this.contents = new ScreenContents(store, set.id)
  }

  /** What a page showed at each checkpoint; nothing where it wasn't there. */
  hashesOf(page: Shown): HashFor {
    const key = page.page ? keyOf(page) : `${page.id} ${page.sourcePath}`
    return checkpoint => {
      const known = hashes.get(checkpoint) ?? new Map<string, string | undefined>()
      hashes.set(checkpoint, known)
      if (!known.has(key)) known.set(key, this.hashOf(checkpoint, page))
      return known.get(key)
    }
  }

  private hashOf(checkpoint: WorkspaceCheckpoint, shown: Shown): string | undefined {
    if (!shown.page) return this.contents.hashOf(checkpoint, shown)
    const members = checkpoint.setManifest.screens.filter(screen => screen.page?.id === shown.page!.id)
    if (!members.length) return undefined
    return sha256(
      JSON.stringify(
        members.map(({ id, sourcePath, width, height, page, device }) => ({
          id,
          width,
          height,
          page,
          device,
          projection: this.contents.hashOf(checkpoint, { id, sourcePath }),
        })),
      ),
    )
  }

  versionsOf(page: Shown): PageVersion[] {
    const key = keyOf(page)
    const known = this.versions.get(key) ?? this.list(this.hashesOf(page), key)
    this.versions.set(key, known)
    return known
  }

  /** Every checkpoint, also one whose pages are all gone. */
  versionsOfProject(): PageVersion[] {
    return this.list(({ n }) => String(n))
  }

  /**
   * Each distinct content once, under the words that brought it: at its latest checkpoint, where the other pages are
   * the newest, and as old as its last return, so that numbers and times ascend together.
   */
  private list(hashFor: HashFor, own?: string): PageVersion[] {
    const active = hashFor(this.accepted)
    const versions = new Map<string, PageVersion>()
    let previous: string | undefined
    for (const record of this.records) {
      const isUnreadable = 'error' in record
      // Nobody knows what a damaged record showed, so every history has it.
      const contentHash = isUnreadable ? `unreadable-${record.n}` : hashFor(record)
      const known = versions.get(contentHash ?? '')
      if (contentHash !== undefined) {
        const { instruction, receipt } = known ?? { instruction: '', receipt: '', ...record }
        const shown = receipt.slice(0, RECEIPT_SHOWN)
        const at = known && contentHash === previous ? known.at : record.at
        versions.delete(contentHash)
        versions.set(contentHash, {
          ...{ n: record.n, at, instruction, receipt: shown, contentHash, active: contentHash === active },
          ...(isUnreadable && { unreadable: true }),
        })
      }
      previous = contentHash
    }
    return [...versions.values()].map(version =>
      version.active || version.unreadable ? version : { ...version, ...this.changesAt(version.n, own) },
    )
  }

  /** Names the pages, but for one, that going from the head to a checkpoint changes or brings, and those it takes away. */
  private changesAt(n: number, own: string | undefined): Pick<PageVersion, 'changes' | 'removes'> {
    const changed = this.changed.get(n) ?? this.changedPages(this.checkpoints.find(one => one.n === n)!)
    this.changed.set(n, changed)
    const others = changed.filter(({ key }) => key !== own)
    const named = (removed: boolean) =>
      fewNames([...new Set(others.flatMap(({ name, isRemoved }) => (isRemoved === removed ? [name] : [])))])
    const [changes, removes] = [named(false), named(true)]
    return { ...(changes && { changes }), ...(removes && { removes }) }
  }

  private changedPages(checkpoint: WorkspaceCheckpoint) {
    const [then, now] = [this.pagesAt(checkpoint), this.pagesAt(this.accepted)]
    const { givenNames, screens } = this.set
    const held = new Set(checkpoint.setManifest.screens.map(({ id }) => id))
    // Its screens may only stand on another page there.
    const isHeld = (page: string) => {
      const own = this.accepted.setManifest.screens.filter(screen => keyOf(screen) === page)
      return own.length > 0 && own.every(({ id }) => held.has(id))
    }
    return [...new Map([...then, ...now])]
      .filter(([key]) => !then.has(key) || !now.has(key) || then.get(key)!.hash !== now.get(key)!.hash)
      .map(([key, { name }]) => {
        // The founder may have named the screen since.
        const given = screens.find(({ id }) => id === key)?.name ?? givenNames?.[key]
        return { key, name: given ?? name, isRemoved: !then.has(key) && !isHeld(key) }
      })
  }

  private pagesAt(checkpoint: WorkspaceCheckpoint): Pages {
    const known = shown.get(checkpoint)
    if (known) return known
    const pages: Pages = new Map()
    if (Object.hasOwn(checkpoint.files, PAGES_FILE))
      quietly(() => {
        const text = readWorkspaceCheckpointFile(this.store, this.set.id, checkpoint, PAGES_FILE)
        for (const { id, name } of parseWorkspacePages(text.toString('utf8')))
          pages.set(emptyPageId(id), { name, hash: undefined })
      })
    for (const screen of checkpoint.setManifest.screens)
      pages.set(keyOf(screen), {
        name: screen.page?.name ?? screen.name,
        hash: this.hashesOf(screen)(checkpoint),
      })
    shown.set(checkpoint, pages)
    return pages
  }
}

/** The versions of one entry of the canvas list, or of the whole project: also pages that are in no list any more. */
export function listVersions(store: ProjectReads, projectId: string, pageId: string | null): PageVersion[] {
  const set = store.requireSet(projectId)
  const accepted = headCheckpointOf(store, set)
  if (!accepted) return []
  const history = new PageHistory(store, set, accepted)
  if (pageId === null) return history.versionsOfProject()
  const screen = accepted.setManifest.screens.find(({ id }) => id === pageId)
  return screen ? history.versionsOf(screen) : []
}
