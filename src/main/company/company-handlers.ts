// What the settings do with a workspace's codebases. The window names them by id alone: a path enters only through
// a dialog that the main process shows.
import { type CodebaseStore, codebaseRootAvailability, themeSourceAvailable } from '@quorvane/studio'
import type { CodebaseListing, CodebaseReference, ThemeSource } from '@shared/codebases.ts'

export interface CompanyDialogs {
  chooseCodebases(): Promise<string[]>
  chooseThemeFiles(codebase: CodebaseReference): Promise<string[]>
  chooseThemeDirectories(codebase: CodebaseReference): Promise<string[]>
}

const listed = (reference: CodebaseReference): CodebaseListing => ({
  ...reference,
  exists: codebaseRootAvailability(reference.path).available,
  themeSources: reference.themeSources.map(source => ({
    ...source,
    available: themeSourceAvailable(reference, source),
  })),
})

export function createCompanyHandlers({ store, ...dialogs }: CompanyDialogs & { store: CodebaseStore }) {
  function requireCodebase(id: string): CodebaseReference {
    const reference = store.byId(id)
    if (!reference) throw new Error('Unknown codebase reference')
    return reference
  }

  async function addThemeSources(
    id: string,
    kind: ThemeSource['kind'],
    choose: (codebase: CodebaseReference) => Promise<string[]>,
  ): Promise<CodebaseListing | null> {
    const paths = await choose(requireCodebase(id))
    return paths.length ? listed(store.addThemeSources(id, kind, paths)) : null
  }

  return {
    codebases: (): CodebaseListing[] => store.list().map(listed),
    async addCodebase(): Promise<{ ok: boolean; refs: CodebaseListing[] }> {
      const refs = (await dialogs.chooseCodebases()).map(folder => listed(store.add(folder)))
      return { ok: refs.length > 0, refs }
    },
    addThemeFiles: (id: string) => addThemeSources(id, 'file', dialogs.chooseThemeFiles),
    addThemeDirectories: (id: string) => addThemeSources(id, 'directory', dialogs.chooseThemeDirectories),
    removeThemeSource(id: string, sourceId: string): CodebaseListing {
      if (!requireCodebase(id).themeSources.some(source => source.id === sourceId))
        throw new Error('Unknown theme source reference')
      return listed(store.removeThemeSource(id, sourceId))
    },
    removeCodebase(id: string): true {
      requireCodebase(id)
      store.remove(id)
      return true
    },
  }
}
