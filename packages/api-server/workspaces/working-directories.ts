// The folders that a workspace's agents work in. The first is the default.
import { z } from 'zod'
import type { Store, Touch } from '../store/store.ts'

/** Those that the founder names while setting up, with an agent or by hand. */
export const namedFolders = z.array(z.string().trim().min(1).max(4096)).max(20).default([])

export function workingDirectoriesOf(store: Store, workspaceId: string): string[] {
  const row = store.get<{ folders: string }>(
    'SELECT working_directories AS folders FROM workspaces WHERE id = ?',
    workspaceId,
  )
  return JSON.parse(row?.folders ?? '[]') as string[]
}

/** A folder that the founder named once is offered from then on, until they take it off the list. */
export function rememberWorkingDirectory(store: Store, touch: Touch, workspaceId: string, folder: string) {
  const added = store.run(
    `UPDATE workspaces SET working_directories = json_insert(working_directories, '$[#]', ?)
     WHERE id = ? AND NOT EXISTS (SELECT 1 FROM json_each(working_directories) WHERE value = ?)`,
    folder,
    workspaceId,
    folder,
  )
  if (added) touch({ workspaceId, entity: 'workspace', id: workspaceId })
}

/** What the founder does with the list in the settings. A change that is there already changes nothing. */
export function changeWorkingDirectory(
  store: Store,
  touch: Touch,
  workspaceId: string,
  change: 'add' | 'remove' | 'prefer',
  folder: string,
) {
  const folders = workingDirectoriesOf(store, workspaceId)
  const others = folders.filter(other => other !== folder)
  const isListed = others.length < folders.length
  if (change === 'add' ? isListed : !isListed) return
  const next = { add: [...folders, folder], remove: others, prefer: [folder, ...others] }[change]
  store.run('UPDATE workspaces SET working_directories = ? WHERE id = ?', JSON.stringify(next), workspaceId)
  touch({ workspaceId, entity: 'workspace', id: workspaceId })
}
