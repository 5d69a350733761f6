import path from 'node:path'
import type { Dialogs } from '@quorvane/desktop-platform'
import { z } from 'zod'
import type { DesktopGate } from '../security/gate.ts'
import { requireWorkspaceSlug } from '../storage/workspace-slug.ts'
import type { GetCodebaseStore } from './codebase-storage.ts'
import { type CompanyDialogs, createCompanyHandlers } from './company-handlers.ts'

const companyDialogs = (dialogs: Dialogs, chooseFolders: Dialogs['open']): CompanyDialogs => ({
  chooseCodebases: () => chooseFolders({ title: 'Add codebase references', kind: 'folders', many: true }),
  chooseThemeFiles: codebase =>
    dialogs.open({ title: 'Add theme source files', kind: 'files', many: true, startAt: codebase.path }),
  chooseThemeDirectories: codebase =>
    dialogs.open({
      title: 'Add theme source directories',
      kind: 'folders',
      many: true,
      startAt: codebase.path,
    }),
})

function requireReferenceId(value: unknown): string {
  if (typeof value === 'string' && value && value.length <= 200) return value
  throw new Error('Invalid codebase or theme source reference')
}

export function registerCompanyIpc(
  gate: DesktopGate,
  dialogs: Dialogs,
  getCodebaseStore: GetCodebaseStore,
  refusalOf: (folder: string) => Promise<string | null>,
): void {
  /** Agents read what is chosen here. */
  async function chooseFolders(question: Parameters<Dialogs['open']>[0]) {
    const folders = await dialogs.open(question)
    for (const folder of folders) {
      const refusal = await refusalOf(folder)
      if (refusal) throw new Error(refusal)
    }
    return folders
  }
  const chooseIn = companyDialogs(dialogs, chooseFolders)
  const company = (slug: string) =>
    createCompanyHandlers({ store: getCodebaseStore(requireWorkspaceSlug(slug)), ...chooseIn })
  // Read here, so that a refusal says which of the arguments was wrong.
  const given = z.custom<string>()
  const handle = gate.handleDesktopIpc

  handle('company:chooseWorkingDirectory', [], async () => {
    const [folder] = await chooseFolders({ title: 'Choose working folder', kind: 'folders' })
    return folder ? path.resolve(folder) : null
  })
  handle('company:codebases', [given], slug => company(slug).codebases())
  handle('company:addCodebase', [given], slug => company(slug).addCodebase())
  handle('company:addThemeFiles', [given, given], (slug, id) =>
    company(slug).addThemeFiles(requireReferenceId(id)),
  )
  handle('company:addThemeDirectories', [given, given], (slug, id) =>
    company(slug).addThemeDirectories(requireReferenceId(id)),
  )
  handle('company:removeThemeSource', [given, given, given], (slug, id, sourceId) =>
    company(slug).removeThemeSource(requireReferenceId(id), requireReferenceId(sourceId)),
  )
  handle('company:removeCodebase', [given, given], (slug, id) =>
    company(slug).removeCodebase(requireReferenceId(id)),
  )
}
