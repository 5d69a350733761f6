// What a theme file imports from beside it. Packages and pictures are nobody's theme.
import { posix } from 'node:path'
import type ts from 'typescript'
import { sourceCompiler } from '../bundle/source-compiler.ts'
import type { ThemeFile } from './theme-file.ts'

export const IMPORT_EXTENSIONS = ['.ts', '.tsx', '.js', '.jsx', '.css', '.scss', '.json']

export function relativeSpecifiers({ rel, content, kind }: ThemeFile): string[] {
  if (kind === 'dtcg') return []
  const all = kind === 'css' ? cssSpecifiers(content) : scriptSpecifiers(content, rel)
  return all.filter(specifier => {
    const extension = posix.extname(specifier).toLowerCase()
    return specifier.startsWith('.') && (extension === '' || IMPORT_EXTENSIONS.includes(extension))
  })
}

const IMPORT = /@import\s+(?:url\(\s*(?:"([^"]*)"|'([^']*)'|([^)"'\s]+))\s*\)|"([^"]*)"|'([^']*)')/gi

export const cssSpecifiers = (text: string): string[] =>
  [...withoutCssComments(text).matchAll(IMPORT)].map(
    match => match.slice(1).find(part => part !== undefined)!,
  )

// A quoted text, an address, or a comment: whichever begins first hides what looks like the others inside it.
const OPAQUE =
  /"(?:\\[\s\S]|[^"\\])*(?:"|$)|'(?:\\[\s\S]|[^'\\])*(?:'|$)|(?<![\w-])url\([^)]*(?:\)|$)|\/\*[\s\S]*?(?:\*\/|$)|\/\/[^\r\n]*/gi

/** Comments become blanks, so that everything else keeps its place. */
export const withoutCssComments = (text: string): string =>
  text.replace(OPAQUE, part => (part.startsWith('/') ? part.replace(/[^\r\n]/g, ' ') : part))

const SCRIPT_KINDS: Record<string, 'TS' | 'TSX' | 'JSX'> = { '.ts': 'TS', '.tsx': 'TSX', '.jsx': 'JSX' }

export function scriptSpecifiers(text: string, fileName: string): string[] {
  const ts = sourceCompiler()
  const kind = ts.ScriptKind[SCRIPT_KINDS[posix.extname(fileName).toLowerCase()] ?? 'JS']
  const found: string[] = []
  const take = (node: ts.Node | undefined) => {
    if (node && ts.isStringLiteral(node)) found.push(node.text)
  }
  const waiting: ts.Node[] = [ts.createSourceFile(fileName, text, ts.ScriptTarget.Latest, false, kind)]
  // Not by recursion: a generated file may nest deeper than the stack.
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) take(node.moduleSpecifier)
    else if (
      ts.isCallExpression(node) &&
      ts.isIdentifier(node.expression) &&
      node.expression.text === 'require' &&
      node.arguments.length === 1
    )
      take(node.arguments[0])
    const children: ts.Node[] = []
    ts.forEachChild(node, child => void children.push(child))
    waiting.push(...children.reverse())
  }
  return found
}
