export type ThemeFileKind = 'css' | 'dtcg' | 'js'
export interface ThemeFile {
  /** Below the repository, with "/". */
  rel: string
  content: string
  kind: ThemeFileKind
}
