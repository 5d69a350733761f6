// The script bundler, loaded on first use.
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import type { Plugin, TransformOptions } from 'esbuild'

const application = createRequire(import.meta.url)
export const engine = (): typeof import('esbuild') => application('esbuild')

export const build: typeof import('esbuild').build = options => engine().build(options)
export const transformSync = (code: string, options?: TransformOptions) =>
  engine().transformSync(code, options)

/** Resolves and reads modules in this process, for a bundle of the application's own packages. */
export const hostModules = (): Plugin => ({
  name: 'quorvane-host-modules',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /.*/ }, ({ path: specifier, resolveDir }) => ({
      path: createRequire(path.join(resolveDir, 'index.js')).resolve(specifier),
    }))
    onLoad({ filter: /.*/ }, ({ path: file }) => ({
      contents: readFileSync(file),
      loader: 'js',
      resolveDir: path.dirname(file),
    }))
  },
})
