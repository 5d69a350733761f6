import { quietly } from '../../workspace/files/durable.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'
import { studioSettings } from './snapshot.ts'

/** Notes the page that the founder finds open when they come to the project. */
export function openNext({ studioStore }: StudioWorkspace, projectId: string, pageId: string): void {
  quietly(() => {
    const { activePages } = studioSettings(studioStore.readSettings({}))
    studioStore.patchSettings({ activePages: { ...activePages, [projectId]: pageId } })
  })
}
