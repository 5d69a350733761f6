import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { asLiveError } from '../../bundle/live-build-error.ts'
import { buildPageDocument } from '../../page-document/build-page-documents.ts'
import { screenDocument } from '../../page-document/checkpoint-documents.ts'
import { pageDocumentGroups } from '../../page-document/page-groups.ts'
import { readWorkspaceProjection } from '../../workspace/pages/page-list.ts'
import { PAGES_FILE } from '../../workspace/pages/page-manifest.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { sameSnapshot, snapshotWorkspace, type WorkspaceSnapshot } from '../../workspace/tree/snapshot.ts'
import { liveScreens } from './live-screens.ts'

export const NO_PAGE_DOCUMENT = 'Workspace page document not found'
export const NO_SCREEN = 'Workspace page not found'

/** What can't be built meanwhile may only lack its next file. */
export const isBeingWritten = (store: WorkspaceStore, projectId: string) =>
  store.readSet(projectId)?.draft?.status === 'editing'

/** Documents of the working tree with the source place of every element, built when asked for and after a change. */
export function createLiveDocuments(store: WorkspaceStore) {
  const built = new Map<string, { snapshot: WorkspaceSnapshot; frames: string; document: Promise<string> }>()

  /** `frames` says where its screens stand: a checkpoint that measured them changes no file. */
  function remembered(
    projectId: string,
    key: string,
    frames: string,
    build: () => Promise<string>,
  ): Promise<string> {
    const place = `${projectId}\0${key}`
    const snapshot = snapshotWorkspace(store.workspacePath(projectId), 'editable')
    const known = built.get(place)
    if (known?.frames === frames && sameSnapshot(known.snapshot, snapshot)) return known.document
    const entry = { snapshot, frames, document: build() }
    built.set(place, entry)
    entry.document.catch(() => {
      if (built.get(place) === entry) built.delete(place)
    })
    return entry.document
  }

  const sourcesOf = (projectId: string) => {
    const place = { workspaceRoot: store.workspacePath(projectId), projectId, stampSource: true }
    return { ...place, documentOf: screenDocument.bind(null, place) }
  }

  const accepted = (projectId: string, { id }: WorkspaceScreen) =>
    store.requireSet(projectId).screens.some(screen => screen.id === id)
      ? readWorkspaceProjection(store, projectId, id)
      : undefined

  return {
    /** A page key's document; a key that the working tree has no page for fails with its own sentence. */
    async page(projectId: string, key: string) {
      const group = pageDocumentGroups(liveScreens(store, projectId)).find(page => page.key === key)
      if (!group) throw new Error(NO_PAGE_DOCUMENT)
      const acceptedOf = isBeingWritten(store, projectId) ? accepted.bind(null, projectId) : undefined
      return remembered(projectId, key, JSON.stringify([group, !acceptedOf]), () =>
        buildPageDocument({ ...sourcesOf(projectId), acceptedOf }, group).catch(error => {
          throw asLiveError(error, group.screens[0]?.sourcePath ?? PAGES_FILE)
        }),
      )
    },

    screen: (projectId: string, screenId: string) =>
      remembered(projectId, `screen:${screenId}`, '', async () => {
        const screen = liveScreens(store, projectId).find(({ id }) => id === screenId)
        if (!screen) throw new Error(NO_SCREEN)
        return screenDocument(sourcesOf(projectId), screen).catch(error => {
          throw asLiveError(error, screen.sourcePath)
        })
      }),
  }
}
