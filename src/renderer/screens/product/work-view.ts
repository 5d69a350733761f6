// Which work the product screen shows, in which order, and what hangs beneath what.
import type { WorkItem } from '@quorvane/api-server'
import { WORK_PRIORITIES, WORK_STATUSES, type WorkDocument } from '@quorvane/operating-contracts'
import type { WorkStatus } from '../../data/work-items.model.ts'

export interface WorkFilters {
  search: string
  status: WorkStatus | 'all'
  capability: WorkDocument['capability'] | 'all'
  horizon: WorkDocument['horizon'] | 'all'
  archived: boolean
}

export const NO_FILTERS: WorkFilters = {
  search: '',
  status: 'all',
  capability: 'all',
  horizon: 'all',
  archived: false,
}

/** Goals belong to their conversations. */
export const isProductWork = ({ document }: WorkItem) => !document.goal

export function filteredWork(records: readonly WorkItem[], filters: WorkFilters): WorkItem[] {
  const search = filters.search.trim().toLowerCase()
  const fits = <Word extends string>(filter: Word | 'all', word: Word) => filter === 'all' || filter === word
  return records.filter(item => {
    const { archived, status, capability, horizon, title, description, owner } = item.document
    return (
      isProductWork(item) &&
      (filters.archived || !archived) &&
      fits(filters.status, status) &&
      fits(filters.capability, capability) &&
      fits(filters.horizon, horizon) &&
      [title, description, owner].join(' ').toLowerCase().includes(search)
    )
  })
}

/** Cancelled work is shown only to whoever asks for it. */
export const visibleStatuses = (filter: WorkStatus | 'all') =>
  WORK_STATUSES.filter(status => (filter === 'all' ? status !== 'cancelled' : status === filter))

export const isFinished = ({ document: { status } }: WorkItem) => status === 'done' || status === 'cancelled'

const natural = new Intl.Collator(undefined, { numeric: true })
const rank = ({ document }: WorkItem) => WORK_PRIORITIES.indexOf(document.priority)

export const orderedWork = (records: readonly WorkItem[]) =>
  records.toSorted((a, b) => rank(a) - rank(b) || natural.compare(a.document.title, b.document.title))

/** The shown items by what they are a part of. One whose parent isn't shown stands by itself. */
export function workTree(shown: readonly WorkItem[]) {
  const ids = new Set(shown.map(({ id }) => id))
  const children = new Map<string | null, WorkItem[]>()
  for (const item of orderedWork(shown)) {
    const { parentId } = item.document
    const parent = parentId !== null && ids.has(parentId) ? parentId : null
    const siblings = children.get(parent)
    if (siblings) siblings.push(item)
    else children.set(parent, [item])
  }
  const childrenOf = (id: string) => children.get(id) ?? []
  const below = (id: string): WorkItem[] => childrenOf(id).flatMap(child => [child, ...below(child.id)])
  return {
    roots: children.get(null) ?? [],
    childrenOf,
    /** Finished and all of what hangs beneath, as "3/5"; null where nothing does. */
    progress(id: string): string | null {
      const all = below(id)
      return all.length ? `${all.filter(isFinished).length}/${all.length}` : null
    },
  }
}
export type WorkTree = ReturnType<typeof workTree>

/** The ids of an item and of all that hangs beneath it, also where parents run in a circle. */
export function withDescendants(records: readonly WorkItem[], id: string): Set<string> {
  const found = new Set([id])
  for (const parent of found)
    for (const item of records) if (item.document.parentId === parent) found.add(item.id)
  return found
}
