/*
 * Turns a script's source into the text that gets bundled. runnable chooses the steps by the kind
 * of file: loop guards for scripts, then stamps for component modules if wanted. Stamping parses
 * the code only to find positions and inserts text there, so everything else stays as written.
 */
import path from 'node:path'
import type { Node } from 'typescript'
import { escapeAttribute } from '../html/escape.ts'
import { guardLoops } from './loop-guard.ts'
import { isComponentModule, isScriptEntry } from './module-kinds.ts'
import { sourceCompiler } from './source-compiler.ts'

/** Tells the canvas which line of which file drew an element. */
export const SOURCE_STAMP_ATTRIBUTE = 'data-qv-src'

export function stampJsxSource(code: string, relativePath: string): string {
  const ts = sourceCompiler()
  const kind = /\.jsx$/i.test(relativePath) ? ts.ScriptKind.JSX : ts.ScriptKind.TSX
  const tree = ts.createSourceFile(relativePath, code, ts.ScriptTarget.Latest, false, kind)
  const file = escapeAttribute(relativePath)
  const stamps: { at: number; line: number }[] = []

  const visit = (node: Node): void => {
    if (ts.isJsxOpeningElement(node) || ts.isJsxSelfClosingElement(node)) {
      const tag = node.tagName
      // A capitalised tag is a component, which would receive the stamp as a prop.
      if (ts.isIdentifier(tag) && /^[a-z]/.test(tag.text)) {
        const { line } = tree.getLineAndCharacterOfPosition(node.getStart(tree))
        // The compiler counts lines from 0.
        stamps.push({ at: tag.end, line: line + 1 })
      }
    }
    ts.forEachChild(node, visit)
  }
  visit(tree)

  let stamped = ''
  let copied = 0
  // Positions refer to the unstamped code, so they have to rise for each piece to be copied
  // exactly once.
  for (const { at, line } of stamps.sort((a, b) => a.at - b.at)) {
    stamped += `${code.slice(copied, at)} ${SOURCE_STAMP_ATTRIBUTE}="${file}:${line}"`
    copied = at
  }
  return stamped + code.slice(copied)
}

/** A module as documents run it; only the live canvas wants to know what drew an element. */
export function runnable(workspaceRoot: string, file: string, source: string, stamp: boolean): string {
  if (!isScriptEntry(file)) return source
  // Stamps count lines in the guarded text, so they match the author's file only while guarding
  // adds no line breaks.
  const guarded = guardLoops(source, file)
  if (!stamp || !isComponentModule(file)) return guarded
  return stampJsxSource(guarded, path.relative(workspaceRoot, file).split(path.sep).join('/'))
}
