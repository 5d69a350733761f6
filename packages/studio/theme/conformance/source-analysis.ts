/*
 * Finds style declarations in stylesheets and scripts and passes them to the appearance checks,
 * which add to the report they are given. Stylesheets are searched with a pattern, while scripts
 * are parsed into a syntax tree and walked. Tagged templates inside a script go through the
 * stylesheet search along with their start, so offsets always count from the beginning of the
 * file.
 */
import type { Expression, JsxAttribute, Node, PropertyAssignment } from 'typescript'
import { replaceComments } from '../../bundle/comments.ts'
import { sourceCompiler } from '../../bundle/source-compiler.ts'
import { checkDefinition, checkProperty, checkSvgPaint, type SourceReport } from './appearance.ts'

// Blank space before the name stays on its line: the next line starts a match of its own.
const DECLARATION = /(?:^|[;{])[ \t\f]*([\w-]+)\s*:\s*([^;{}]+)/gm

export function analyseStylesheet(source: SourceReport, css: string, start = 0) {
  // Comments are blanked character by character and keep their line breaks, so offsets in `plain`
  // are also valid in `css`.
  const plain = replaceComments(css, comment => comment.replace(/[^\n]/g, ' '))
  for (const declaration of plain.matchAll(DECLARATION)) {
    const [whole, name, value] = declaration as unknown as [string, string, string]
    // The value ends the match, so its start is the end less its length: in `color: red` that is
    // 10 - 3 = 7.
    const offset = start + declaration.index + whole.length - value.length
    checkDefinition(source, name, offset)
    checkProperty(source, name, value.trim(), offset)
  }
}

function literalText(node: Expression): string | undefined {
  const ts = sourceCompiler()
  // Normalizes the notation, so 0x4 is checked as "4".
  if (ts.isNumericLiteral(node)) return String(Number(node.text))
  return ts.isStringLiteralLike(node) ? node.text : undefined
}

export function analyseScript(source: SourceReport, file: string, code: string) {
  const ts = sourceCompiler()
  const kind = /x$/i.test(file) ? ts.ScriptKind.TSX : ts.ScriptKind.TS
  // The tree is built without parent links, which is why `getStart` is given the tree each time.
  const tree = ts.createSourceFile(file, code, ts.ScriptTarget.Latest, false, kind)

  // Variables, calls and other expressions have no literal text and are passed over, as are
  // computed names.
  function property({ name, initializer }: PropertyAssignment) {
    const value = literalText(initializer)
    if (value === undefined || !(ts.isIdentifier(name) || ts.isStringLiteral(name))) return
    checkDefinition(source, name.text, name.getStart(tree))
    checkProperty(source, name.text, value, initializer.getStart(tree))
  }

  function attribute({ name, initializer }: JsxAttribute) {
    if (!ts.isIdentifier(name) || !initializer || !ts.isStringLiteral(initializer)) return
    const attributeName = name.text.toLowerCase()
    if (attributeName === 'classname' || attributeName === 'class')
      source.knownUses += initializer.text
        .split(/\s+/)
        .filter(word => source.contract.classes.has(word)).length
    else if (attributeName === 'fill' || attributeName === 'stroke')
      checkSvgPaint(source, initializer.text, initializer.getStart(tree))
  }

  const visit = (node: Node): void => {
    if (ts.isPropertyAssignment(node)) property(node)
    else if (ts.isJsxAttribute(node)) attribute(node)
    else if (ts.isTaggedTemplateExpression(node)) {
      // Leaves out the two backticks. Substitutions stay in the slice as source text, which keeps
      // the offsets right.
      const start = node.template.getStart(tree) + 1
      analyseStylesheet(source, code.slice(start, node.template.end - 1), start)
    }
    // Goes on below nodes already handled, so nested style objects and templates are reached too.
    ts.forEachChild(node, visit)
  }
  visit(tree)
}
