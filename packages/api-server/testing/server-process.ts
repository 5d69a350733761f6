// The real server in a process of its own, which a test may kill.
import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
// @ts-expect-error: the build scripts are plain JavaScript.
import { API_SERVER, bundleForNode } from '../../../scripts/bundle.mjs'

/** Built once for a test file, under a name of its own. */
export async function serverProgram(name: string) {
  const bundle = join(import.meta.dirname, '../../../.cache', name)
  await bundleForNode({ entries: API_SERVER, outdir: bundle })
  return async (folder: string, port = 0): Promise<{ address: string; process: ChildProcess }> => {
    const child = spawn(process.execPath, [join(bundle, 'server.js')], {
      env: { ...process.env, QUORVANE_DATA: folder, QUORVANE_PORT: String(port), QUORVANE_RENDERER: '/none' },
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    for await (const output of child.stdout) {
      const address = /ready at (\S+)/.exec(String(output))?.[1]
      if (address) return { address, process: child }
    }
    throw new Error('The server ended before it was ready.')
  }
}
