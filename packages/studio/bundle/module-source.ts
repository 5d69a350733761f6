// Screens arrive as modules, as plain components without an export, and as scripts for a page that had the
// component runtime as globals. All of them have to build as one module.
import { isHtmlEntry } from './module-kinds.ts'

const MOUNTS_ITSELF = /\b(?:createRoot|ReactDOM\.createRoot|ReactDOM\.render)\s*\(/
const DEFAULT_EXPORT = /\bexport\s+default\b|\bexport\s*\{[^{}]*\bas\s+default\b|\bmodule\.exports\b/
const DECLARES_APP = /(?:^|[;\n\r])[ \t]*(?:const|let|var|function|class)\s+App\b/
const USES_REACT = /\bReact\.|=\s*React\b/

/** Whether the source has the name from an import or a declaration of its own, beyond its types. */
const binds = (source: string, name: string) =>
  new RegExp(
    String.raw`\bimport\s+(?:[\w$]+\s*,\s*)?(?:\*\s*as\s+)?${name}\b|(?<!\bdeclare\s+)\b(?:const|let|var|class|function)\s+${name}\b`,
  ).test(source)

/** A source that mounts its own root has no component to render. */
export const isSelfMounted = (source: string) => MOUNTS_ITSELF.test(source)

export function prepareModuleSource(sourcePath: string, source: string): string {
  if (isHtmlEntry(sourcePath)) return source
  let prepared = source
  if (!isSelfMounted(source) && !DEFAULT_EXPORT.test(source) && DECLARES_APP.test(source))
    prepared += '\nexport default App;\n'
  // On the first line, so that findings keep the line numbers of the author's file.
  if (USES_REACT.test(source) && !binds(source, 'React')) prepared = `import React from 'react'; ${prepared}`
  if (needsReactDomClientGlobal(source))
    prepared = `import * as ReactDOM from 'react-dom/client'; ${prepared}`
  return prepared
}

const needsReactDomClientGlobal = (source: string) =>
  /\bReactDOM\.createRoot\s*\(/.test(source) && !binds(source, 'ReactDOM')
