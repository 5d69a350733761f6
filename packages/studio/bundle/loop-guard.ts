/*
 * Puts a call to a global function at the start of loop bodies, so that the function can throw its
 * way out of a loop. guardPageLoops finds the inline scripts of a page and passes their code to
 * guardLoops, which parses it, notes insertions by position and splices them into the text,
 * leaving the rest as it was.
 */
import type { Node, Statement } from 'typescript'
import { scanTags } from '../html/tags.ts'
import { sourceCompiler } from './source-compiler.ts'

const HAS_LOOP = /\b(?:for|while)\s*\(|\bdo\b/
/**
 * The optional call does nothing where no such function is defined.
 */
const GUARD = 'globalThis.__quorvaneLoop?.();'

/** Lets the canvas end a loop that never would; line numbers stay. */
export function guardLoops(code: string, file: string): string {
  if (!HAS_LOOP.test(code)) return code
  const ts = sourceCompiler()
  const kind = /\.tsx?$/i.test(file)
    ? /x$/i.test(file)
      ? ts.ScriptKind.TSX
      : ts.ScriptKind.TS
    : ts.ScriptKind.JSX
  const tree = ts.createSourceFile(file, code, ts.ScriptTarget.Latest, false, kind)
  const insertions: { at: number; text: string }[] = []
  const guard = (body: Statement) => {
    // getStart skips comments and spaces before the body, so start + 1 lands right behind a
    // block's opening brace.
    const start = body.getStart(tree)
    // A lone statement gets braces of its own: while (a) a becomes while (a)
    // {globalThis.__quorvaneLoop?.();a}.
    if (ts.isBlock(body)) insertions.push({ at: start + 1, text: GUARD })
    else insertions.push({ at: start, text: `{${GUARD}` }, { at: body.end, text: '}' })
  }
  const visit = (node: Node): void => {
    if (
      ts.isForStatement(node) ||
      ts.isForOfStatement(node) ||
      ts.isWhileStatement(node) ||
      ts.isDoStatement(node)
    )
      guard(node.statement)
    ts.forEachChild(node, visit)
  }
  visit(tree)

  let guarded = ''
  let copied = 0
  // Sorting keeps the order of insertions at one place.
  for (const { at, text } of insertions.sort((a, b) => a.at - b.at)) {
    guarded += code.slice(copied, at) + text
    copied = at
  }
  return guarded + code.slice(copied)
}

/** The scripts that stand in a page itself. */
export function guardPageLoops(html: string): string {
  let guarded = ''
  let copied = 0
  for (const tag of scanTags(html)) {
    if (tag.kind !== 'start' || tag.name !== 'script' || tag.attribute('src') !== null) continue
    // A missing or empty type counts as JavaScript; templates and JSON data pass unchanged.
    if (!/^(?:|module|(?:text|application)\/javascript)$/i.test(tag.attribute('type') ?? '')) continue
    const end = html.lastIndexOf('</', tag.elementEnd)
    if (end < tag.end) continue
    guarded += html.slice(copied, tag.end) + guardLoops(html.slice(tag.end, end), 'page.js')
    copied = end
  }
  return guarded + html.slice(copied)
}
