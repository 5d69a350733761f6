import path from 'node:path'
import { watch } from 'chokidar'

const QUIET_MS = 150

/** Hidden files are the host's; nothing in installed packages is design source. */
const isSource = (file: string) =>
  !file.split('/').some(name => name.startsWith('.') || name === 'node_modules')

/** Tells which files of a working tree changed once it has been quiet for a moment. */
export function watchWorkspace(
  root: string,
  onChange: (paths: string[]) => void,
  { debounceMs = QUIET_MS } = {},
): { ready: Promise<void>; close(): Promise<void> } {
  const changed = new Set<string>()
  let quiet: NodeJS.Timeout | undefined
  const relative = (file: string) => path.relative(root, file).split(path.sep).join('/')

  function report() {
    const paths = [...changed].sort()
    changed.clear()
    onChange(paths)
  }

  // From the project's own folder above: Windows moves none while a folder below it is watched, and a project is deleted
  // by a move.
  const watcher = watch(path.dirname(root), {
    ignoreInitial: true,
    ignored: file => relative(file) !== '..' && !isSource(relative(file)),
  })
  watcher.on('all', (event, file) => {
    if (event === 'addDir' || event === 'unlinkDir') return
    changed.add(relative(file))
    clearTimeout(quiet)
    quiet = setTimeout(report, debounceMs)
  })
  // What can't be watched is read again when the turn ends.
  watcher.on('error', () => {})

  return {
    ready: new Promise(done => watcher.once('ready', done)),
    close() {
      clearTimeout(quiet)
      return watcher.close()
    },
  }
}
