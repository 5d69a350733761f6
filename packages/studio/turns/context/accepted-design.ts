import { constants, mkdtempSync, readFileSync, realpathSync } from 'node:fs'
import { copyFile, mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { isBlankPage } from '../../design-import/imported-pages.ts'
import type { AcceptedDesign } from '../../preview/preview.ts'
import { blobFolder } from '../../workspace/checkpoints/blobs.ts'
import { headCheckpointOf, readWorkspaceCheckpointFile } from '../../workspace/checkpoints/reads.ts'
import type { WorkspaceCheckpoint } from '../../workspace/checkpoints/record.ts'
import { entryAt } from '../../workspace/files/durable.ts'
import { knownHash, readHashed } from '../../workspace/files/hashed.ts'
import { removeTree } from '../../workspace/files/remove-tree.ts'
import { ScreenContents } from '../../workspace/pages/screen-content.ts'
import { copiedFrom } from '../../workspace/screens/copied-from.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

export interface OpenDesign extends AcceptedDesign {
  close(): Promise<void>
}

/** Nothing before a project's first checkpoint, and where that can't be read: the work goes on without it. */
export function openAcceptedDesign(store: WorkspaceStore, set: WorkspaceSet): OpenDesign | undefined {
  try {
    const head = headCheckpointOf(store, set)
    return head && designOf(store, set, head)
  } catch {
    return undefined
  }
}

/** What a script seems to name may be too long for any disk. */
function presentAt(path: string) {
  try {
    return entryAt(path)
  } catch {
    return undefined
  }
}

function designOf(store: WorkspaceStore, set: WorkspaceSet, head: WorkspaceCheckpoint): OpenDesign {
  const texts = new Map<string, string>()
  const contents = new ScreenContents(store, set.id)
  const has = (file: string) => Object.hasOwn(head.files, file)
  let folder: string | undefined
  let filled: Promise<string> | undefined

  async function fill(): Promise<string> {
    const root = realpathSync(mkdtempSync(join(tmpdir(), 'quorvane-accepted-')))
    folder = root
    const blobs = blobFolder(store, set.id)
    for (const [path, { sha256 }] of Object.entries(head.files)) {
      const file = join(root, path)
      await mkdir(dirname(file), { recursive: true })
      // Where the disk can, the copy takes no room.
      await copyFile(join(blobs, sha256), file, constants.COPYFILE_FICLONE)
    }
    return root
  }

  function textOf(file: string): string | undefined {
    if (!has(file)) return undefined
    const text = texts.get(file) ?? readWorkspaceCheckpointFile(store, set.id, head, file).toString('utf8')
    texts.set(file, text)
    return text
  }

  return {
    id: `${set.id} ${head.n}`,
    textOf,
    partsOf: sourcePath => contents.partsOf(head, sourcePath),
    screenBehind(sourcePath) {
      // A page that was only added has nothing to be compared with.
      if (has(sourcePath) && !isBlankPage(textOf(sourcePath)!)) return sourcePath
      const screens = new Set(head.setManifest.screens.map(screen => screen.sourcePath))
      const text = readFileSync(store.workspacePath(set.id, sourcePath), 'utf8')
      return copiedFrom(text, [...screens], path => textOf(path) ?? '')
    },
    holds(file) {
      const path = store.workspacePath(set.id, file)
      const entry = presentAt(path)
      if (!entry?.isFile() || !has(file)) return !entry?.isFile() && !has(file)
      return head.files[file]!.sha256 === (knownHash(path, entry) ?? readHashed(path).sha256)
    },
    folder: () => (filled ??= fill()),
    async close() {
      // A cancelled turn doesn't wait for the last copy.
      await filled?.catch(() => {})
      if (folder) removeTree(folder)
    },
  }
}
