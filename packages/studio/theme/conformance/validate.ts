// With a theme, a screen takes its look from the theme. This reads the sources that went into one screen's bundle and
// names every place that doesn't.
import { lstatSync, readFileSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { sameIn, withoutEarlier } from '../../checks/without-earlier.ts'
import { pathInside } from '../../redaction/redact.ts'
import type { SourceReport } from './appearance.ts'
import type { TokenConformanceDiagnostic } from './diagnostic.ts'
import type { EarlierSources } from './earlier-sources.ts'
import { analyseScript, analyseStylesheet } from './source-analysis.ts'

export interface TokenContract {
  variables: readonly string[]
  classes: readonly string[]
  /** What these sources said already doesn't count; everything does without them. */
  earlier?: EarlierSources
}

/**
 * A file of exactly this size is still read.
 */
const LARGEST_SOURCE = 2 * 1024 * 1024
const LONGEST_SNIPPET = 300
const ANALYSED = new Set(['.css', '.js', '.jsx', '.ts', '.tsx'])
/**
 * Consulted only when a path doesn't exist: a missing file of these packages is skipped, where any
 * other would be refused.
 */
const HOST_MODULE = /^(?:react|react-dom|scheduler|lucide-react)\//

/**
 * A refused input becomes a finding of its own, whereas a skipped one leaves no trace.
 */
type Source = { kind: 'authored'; text: string } | { kind: 'skipped' } | { kind: 'refused'; message: string }
const SKIPPED: Source = { kind: 'skipped' }
const refused = (message: string): Source => ({ kind: 'refused', message })
const OUTSIDE = refused('Input path is outside the workspace.')

/**
 * Walks the path one segment at a time because examining just the full path would silently follow
 * a link in the middle, as in `linked/a.css`.
 */
function readSource(root: string, inputPath: string): Source {
  if (
    path.isAbsolute(inputPath) ||
    inputPath.split('/').includes('..') ||
    pathInside(root, inputPath) === null
  )
    return OUTSIDE
  let file = root
  let found = lstatSync(root)
  for (const segment of inputPath.split('/')) {
    file = path.join(file, segment)
    const entry = lstatSync(file, { throwIfNoEntry: false })
    if (!entry)
      return HOST_MODULE.test(inputPath) ? SKIPPED : refused('Input source is unavailable in the workspace.')
    if (entry.isSymbolicLink()) return refused('Input source contains a symlink.')
    found = entry
  }
  if (!found.isFile()) return OUTSIDE
  // Kind is checked before size, so a large image is skipped and not reported as too big.
  if (!ANALYSED.has(path.extname(inputPath).toLowerCase())) return SKIPPED
  if (found.size > LARGEST_SOURCE) return refused('Input source exceeds the 2 MiB validation limit.')
  return { kind: 'authored', text: readFileSync(file, 'utf8') }
}

/** Finds lines by halving: a large stylesheet may hold thousands of findings. */
function positionsIn(text: string) {
  const lineStarts = [0, ...[...text.matchAll(/\n/g)].map(newline => newline.index + 1)]
  return (offset: number) => {
    let line = 0
    for (let next = lineStarts.length; next - line > 1; ) {
      const middle = (line + next) >> 1
      if (lineStarts[middle]! <= offset) line = middle
      else next = middle
    }
    const start = lineStarts[line]!
    const snippet = text
      .slice(start, lineStarts[line + 1])
      .trim()
      .slice(0, LONGEST_SNIPPET)
    // The column counts from the start of the untrimmed line, so it can't be used as an index into
    // the snippet.
    return { line: line + 1, column: offset - start + 1, snippet }
  }
}

/**
 * A fixed locale keeps the order of findings the same on every machine.
 */
const collator = new Intl.Collator('en')
const inOrder = (a: TokenConformanceDiagnostic, b: TokenConformanceDiagnostic) =>
  collator.compare(a.file, b.file) ||
  a.line - b.line ||
  a.column - b.column ||
  collator.compare(a.rule, b.rule)

function withoutRepeats(diagnostics: TokenConformanceDiagnostic[]): TokenConformanceDiagnostic[] {
  const seen = new Set<string>()
  // The size is read before `add` runs, so it grows only for a finding not seen yet. Findings are
  // repeats only if all their fields agree, column included.
  return diagnostics.filter(diagnostic => seen.size < seen.add(JSON.stringify(diagnostic)).size)
}

function analysed(contract: SourceReport['contract'], file: string, text: string) {
  const report: SourceReport = { contract, knownUses: 0, findings: [] }
  if (/\.css$/i.test(file)) analyseStylesheet(report, text)
  else analyseScript(report, file, text)
  const positionOf = positionsIn(text)
  return {
    knownUses: report.knownUses,
    diagnostics: report.findings.map(({ rule, message, offset }) => ({
      file,
      ...positionOf(offset),
      rule,
      message,
    })),
  }
}

export function validateTokenConformance(input: {
  workspaceRoot: string
  inputPaths: readonly string[]
  contract: TokenContract
}): TokenConformanceDiagnostic[] {
  // Links on the way to the workspace are resolved here, so only those below its root lead to a
  // refusal.
  const root = realpathSync(input.workspaceRoot)
  const contract = {
    variables: new Set(input.contract.variables),
    classes: new Set(input.contract.classes),
  }
  const { earlier } = input.contract
  const diagnostics: TokenConformanceDiagnostic[] = []
  let knownUses = 0
  let firstAuthored: { file: string; text: string } | undefined

  // Sorting makes the choice of the first authored file independent of the order in which inputs
  // arrive.
  for (const file of [...new Set(input.inputPaths)].sort()) {
    const source = readSource(root, file)
    if (source.kind === 'refused')
      diagnostics.push({
        file,
        line: 1,
        column: 1,
        snippet: file,
        rule: 'token-free-graph',
        message: source.message,
      })
    if (source.kind !== 'authored') continue
    const { text } = source
    // Undefined for a new file and also when there are no earlier sources, so both cases are
    // judged in full.
    const before = earlier?.textOf(file)
    // A screen that was there before may go on without the theme.
    if (before === undefined) firstAuthored ??= { file, text }
    const found = analysed(contract, file, text)
    // Uses in unchanged files count as well: one known variable anywhere in the screen is enough.
    knownUses += found.knownUses
    // A changed file has its earlier text analysed too, and findings are matched by rule, message
    // and snippet, not by line, since an edit may shift lines. An unchanged file adds no findings.
    if (before === undefined) diagnostics.push(...found.diagnostics)
    else if (before !== text)
      diagnostics.push(
        ...withoutEarlier(
          found.diagnostics,
          analysed(contract, file, before).diagnostics,
          sameIn('rule', 'message', 'snippet'),
          sameIn('rule', 'message'),
        ),
      )
  }

  // Needs at least one new file, and the finding is placed at the start of the first one.
  if (firstAuthored && knownUses === 0)
    diagnostics.push({
      file: firstAuthored.file,
      ...positionsIn(firstAuthored.text)(0),
      rule: 'token-free-graph',
      message: 'Renderable source does not use any known variable or typography class.',
    })
  // Sorted at the end because the finding for the whole screen is added after those of the single
  // files.
  return withoutRepeats(diagnostics).sort(inOrder)
}
