export const IMPORTED_JS_DIR = '_imported/js'

/** The scripts that the pages of one import share. */
export interface ScriptStore {
  /** Working-tree path to script text. */
  files: Map<string, string>
  /** The export's path of a compiled script to its working-tree path. */
  byRef: Map<string, string>
  /** Reserves the preferred path, or the next free one like it. */
  claim(preferred: string): string
}

export function createScriptStore(): ScriptStore {
  const files = new Map<string, string>()
  return {
    files,
    byRef: new Map(),
    claim(preferred) {
      let path = preferred
      for (let n = 2; files.has(path); n++) path = preferred.replace(/\.js$/, `-${n}.js`)
      files.set(path, '')
      return path
    },
  }
}
