// The one place where an agent writes a workspace's theme. Every run works in a folder of its own and ends in the one
// pending proposal, which the founder applies or not.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { CodebaseReference } from '@shared/codebases.ts'
import type { ThemeCodebase, ThemeProposalSummary } from '@shared/studio/theme.ts'
import { codebaseRootAvailability, themeSourceAvailable } from '../codebases/availability.ts'
import { redactDiagnosticText } from '../redaction/redact.ts'
import type { ThemeAuthority } from '../theme/authority.ts'
import type { ThemeFontFace } from '../theme/font-face.ts'
import type { ThemeMetadata, ThemeProvenanceFile } from '../theme/metadata.ts'
import { placeholderNames, themeChanges } from '../theme/questions.ts'
import { themeRevision } from '../theme/revision.ts'
import { validateTheme } from '../theme/stylesheet.ts'
import { THEME_TEMPLATE_CSS } from '../theme/template.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { containedPath } from '../workspace/store/contained-path.ts'
import { type FontResolution, isSameFace, resolveFontAssets } from './font-assets.ts'
import {
  changePrompt,
  describePrompt,
  repairPrompt,
  SOURCES,
  sourcesPrompt,
  THEME_FILE,
  THEME_GUIDANCE,
} from './prompts.ts'
import { fontDeclarations, unsourcedNames } from './run-files.ts'
import { scanThemeSources } from './scan-theme-sources.ts'
import type { ThemeAuthor } from './theme-author.ts'

const MAX_INSTRUCTION = 4000

export interface SourceFile {
  rel: string
  content: string
}

/** The styles of a project's own design, from which a workspace's theme can be read. */
export interface ImportedTheme {
  setId: string
  setName: string
  files: SourceFile[]
  /** Where the font files that they name lie. */
  fontsRoot?: string
}

/** Theme runs of one workspace: one at a time, each ending in the one pending proposal. */
export interface ThemeExtraction {
  listReferences(): ThemeCodebase[]
  extract(codebaseId: string): Promise<ThemeProposalSummary>
  extractFromImportedDesign(imported: ImportedTheme): Promise<ThemeProposalSummary>
  change(instruction: string): Promise<ThemeProposalSummary>
  /** Ends the run that is under way, if there is one; its call then fails. */
  stop(): void
}

interface RunRequest {
  prompt: string
  files: readonly SourceFile[]
  /** None leaves the theme's fonts as they are. */
  fonts(folder: string): FontResolution | null
  source(fontFiles: readonly ThemeProvenanceFile[]): ThemeMetadata['source']
  redact?(warning: string): string
}

export function createThemeExtractionService(input: {
  codebases(): { list(): CodebaseReference[]; byId(id: string): CodebaseReference | undefined }
  authority: ThemeAuthority
  author: ThemeAuthor
  scratchRoot: string
  now(): string
  randomId(): string
}): ThemeExtraction {
  const { authority, author } = input
  let running: AbortController | null = null

  async function run(request: RunRequest): Promise<ThemeProposalSummary> {
    if (running) throw new Error('A theme run is already in progress')
    const abort = new AbortController()
    running = abort
    let folder: string | undefined
    try {
      mkdirSync(input.scratchRoot, { recursive: true })
      folder = mkdtempSync(join(input.scratchRoot, 'run-'))
      return await write(folder, request, abort.signal)
    } finally {
      running = null
      if (folder) rmSync(folder, { recursive: true, force: true })
    }
  }

  async function write(folder: string, request: RunRequest, signal: AbortSignal) {
    const active = authority.active()
    const base = active?.css ?? THEME_TEMPLATE_CSS
    const stylesheet = join(folder, THEME_FILE)
    writeFileSync(stylesheet, base)
    for (const { rel, content } of request.files) {
      const file = containedPath(join(folder, SOURCES), rel.split('/'))
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, content)
    }

    const ask = (prompt: string) => author({ root: folder, prompt, guidance: THEME_GUIDANCE, signal })
    let said = await ask(request.prompt)
    let problems = themeProblems(readFileSync(stylesheet, 'utf8'))
    if (problems.length) {
      said = await ask(repairPrompt(problems))
      problems = themeProblems(readFileSync(stylesheet, 'utf8'))
    }
    if (problems.length)
      throw new Error(['The theme run did not produce a valid theme:', ...problems].join('\n'))

    const css = readFileSync(stylesheet, 'utf8')
    const fonts = request.fonts(folder)
    const baseFonts: readonly ThemeFontFace[] = active?.metadata.fontFaces ?? []
    const fontFaces = [...(fonts?.fontFaces ?? baseFonts)]
    const changes = themeChanges(base, css)
    if (!changes.length && areSameFonts(fontFaces, baseFonts))
      throw new Error(['The theme run changed nothing', said].filter(Boolean).join('\n'))
    return authority.stageProposal({
      id: input.randomId(),
      css,
      baseRevision: active?.metadata.revision ?? null,
      metadata: {
        schemaVersion: 1,
        revision: themeRevision(css, fontFaces),
        updatedAt: input.now(),
        source: request.source(fonts?.files ?? []),
        fontFaces,
      },
      changes,
      unsourced: unsourcedNames(folder),
      warnings: (fonts?.warnings ?? []).map(warning => request.redact?.(warning) ?? warning),
      fontAssets: fonts?.assets ?? [],
    })
  }

  return {
    listReferences: () =>
      input
        .codebases()
        .list()
        .map(reference => ({
          id: reference.id,
          name: reference.name,
          available: codebaseRootAvailability(reference.path).available,
          themeSources: reference.themeSources.map(source => ({
            id: source.id,
            kind: source.kind,
            relativePath: source.relativePath,
            available: themeSourceAvailable(reference, source),
          })),
        })),

    async extract(codebaseId) {
      const reference = input.codebases().byId(codebaseId)
      if (!reference) throw new Error('Unknown codebase reference')
      const root = codebaseRootAvailability(reference.path)
      if (!root.available)
        throw new Error(
          root.reason === 'symlink'
            ? 'A codebase reference cannot be a symlink'
            : 'The codebase reference is unavailable',
        )
      const repositoryRoot = root.canonicalPath
      const files = scanThemeSources({ repositoryRoot, selections: reference.themeSources })
      return run({
        prompt: sourcesPrompt(true),
        files,
        fonts: folder => fontsOf(folder, repositoryRoot),
        source: fontFiles => ({
          kind: 'codebase',
          codebaseId: reference.id,
          codebaseName: reference.name,
          files: uniqueFiles([...files.map(provenance), ...fontFiles]),
        }),
        redact: warning => redactDiagnosticText(warning, { workspaceRoot: repositoryRoot }),
      })
    },

    async extractFromImportedDesign({ setId, setName, files, fontsRoot }) {
      if (!files.length) throw new Error('The imported design has no styles to read')
      return run({
        prompt: sourcesPrompt(fontsRoot !== undefined),
        files,
        fonts: folder => (fontsRoot === undefined ? null : fontsOf(folder, fontsRoot)),
        source: () => ({ kind: 'imported-design', setId, setName, files: files.map(provenance) }),
      })
    },

    async change(instruction) {
      const text = instruction.trim()
      if (!text) throw new Error('Say what to change in the theme')
      if (text.length > MAX_INSTRUCTION) throw new Error('The theme change is too long')
      return run({
        prompt: authority.active() ? changePrompt(text) : describePrompt(text),
        files: [],
        fonts: () => null,
        source: () => ({ kind: 'manual' }),
      })
    },

    stop: () => running?.abort(new Error('The theme run was stopped.')),
  }
}

/** A missing value is named only in a stylesheet that can be read at all. */
function themeProblems(css: string): string[] {
  const problems = validateTheme(css)
  return problems.length ? problems : placeholderNames(css).map(name => `${name} has no value`)
}

function fontsOf(folder: string, repositoryRoot: string): FontResolution | null {
  const declarations = fontDeclarations(folder)
  return declarations && resolveFontAssets({ repositoryRoot, declarations })
}

const areSameFonts = (one: readonly ThemeFontFace[], other: readonly ThemeFontFace[]) =>
  one.length === other.length && one.every((face, index) => isSameFace(face, other[index]!))

function provenance({ rel, content }: SourceFile): ThemeProvenanceFile {
  const bytes = Buffer.from(content)
  return { path: rel, sha256: sha256(bytes), bytes: bytes.length }
}

const uniqueFiles = (files: readonly ThemeProvenanceFile[]): ThemeProvenanceFile[] =>
  [...new Map(files.map(file => [file.path, file])).values()].sort((a, b) => a.path.localeCompare(b.path))
