// Imported pages find the component runtime as globals, as they did where they come from.
import { build, hostModules } from '../bundle/bundler.ts'
import { insertAt, scanTags } from '../html/tags.ts'

export const SHIM_FILE = '_imported/react-shim.js'
const JSX_RUNTIME_MARKER = '<!-- TESSALOOM_JSX_RUNTIME -->'
const BLOCK = `${JSX_RUNTIME_MARKER}\n<script src="${SHIM_FILE}" data-quorvane-imported-react></script>`

const GLOBALS = `import * as React from 'react'
import * as ReactDOM from 'react-dom'
import * as client from 'react-dom/client'
Object.assign(window, { React: { ...React }, ReactDOM: { ...ReactDOM, ...client } })
`

let shim: Promise<string> | undefined

/** Built once; every import of this process gets the same outcome. */
export function reactGlobalShim(): Promise<string> {
  shim ??= build({
    stdin: { contents: GLOBALS, resolveDir: import.meta.dirname },
    bundle: true,
    write: false,
    format: 'iife',
    platform: 'browser',
    minify: true,
    define: { 'process.env.NODE_ENV': '"production"' },
    logLevel: 'silent',
    plugins: [hostModules()],
  }).then(({ outputFiles }) => outputFiles![0]!.text)
  return shim
}

/** Before every script of the page that may use the runtime. */
export function installReactShim(html: string): string {
  if (html.includes(JSX_RUNTIME_MARKER)) return html
  const starts = [...scanTags(html)].filter(tag => tag.kind === 'start')
  const first = (name: string) => starts.find(tag => tag.name === name)
  const head = first('head')
  if (head) return insertAt(html, head.end, `\n${BLOCK}`)
  const script = first('script')
  if (script) return insertAt(html, script.start, `${BLOCK}\n`)
  const body = first('body')
  return body ? insertAt(html, body.end, `\n${BLOCK}`) : `${BLOCK}\n${html}`
}
