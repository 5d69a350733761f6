// The workspace's codebases. The registry is not built yet: choosing a folder works, everything else refuses,
// a workspace of another account first.
import type { Dialogs } from '@quorvane/desktop-platform'
import { z } from 'zod'
import type { DesktopGate } from './security/gate.ts'
import type { DesktopStorageScope } from './storage/storage-scope.ts'

const NOT_BUILT = 'Codebases are not part of this version of Quorvane yet.'

export function registerCompanyIpc(gate: DesktopGate, dialogs: Dialogs, scope: DesktopStorageScope) {
  const text = z.string()
  const refuse = (workspaceSlug: string): never => {
    scope.workspaceRoot(workspaceSlug)
    throw new Error(NOT_BUILT)
  }

  gate.handleDesktopIpc('company:chooseWorkingDirectory', [], async () => {
    const [folder] = await dialogs.open({ title: 'Choose a working folder', kind: 'folders' })
    return folder ?? null
  })
  gate.handleDesktopIpc('company:codebases', [text], refuse)
  gate.handleDesktopIpc('company:addCodebase', [text], refuse)
  gate.handleDesktopIpc('company:addThemeFiles', [text, text], refuse)
  gate.handleDesktopIpc('company:addThemeDirectories', [text, text], refuse)
  gate.handleDesktopIpc('company:removeThemeSource', [text, text, text], refuse)
  gate.handleDesktopIpc('company:removeCodebase', [text, text], refuse)
}
