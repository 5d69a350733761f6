// The founder's repositories on this machine, and what in them a theme is read from.

export interface ThemeSource {
  id: string
  kind: 'file' | 'directory'
  /** Below the codebase's folder, with "/". */
  relativePath: string
  addedAt: string
}

export interface CodebaseReference {
  id: string
  name: string
  path: string
  addedAt: string
  themeSources: ThemeSource[]
}

export interface CodebaseListing extends CodebaseReference {
  /** Its folder is there, and is itself no link. */
  exists: boolean
  themeSources: (ThemeSource & { available: boolean })[]
}
