/*
 * Fills every `unset` of the template with a sample value and computes the revision from that
 * finished stylesheet, so the returned css and metadata belong together.
 */
import type { ThemeFontFace } from '../font-face.ts'
import type { ThemeMetadata } from '../metadata.ts'
import { themeRevision } from '../revision.ts'
import { THEME_TEMPLATE_CSS } from '../template.ts'

/**
 * The first matching pattern wins, so narrow ones stand before broad ones: `--palette-neutral-850`
 * gets '#222222', not '#8a8a8a'. A name without a match, such as `--space-4`, gets '8px'.
 */
const VALUES: [RegExp, string][] = [
  [/--palette-neutral-0/, '#ffffff'],
  [/--palette-neutral-[789]/, '#222222'],
  [/--palette-neutral/, '#8a8a8a'],
  [/--palette|-soft/, '#3355cc'],
  [/--font-family-mono/, 'ui-monospace, monospace'],
  [/--font-family/, 'Inter, sans-serif'],
  [/--font-weight/, '500'],
  [/--font-leading/, '1.4'],
  [/--duration/, '120ms'],
  [/--shadow/, 'none'],
  [/--font-tracking|letter-spacing/, '0'],
]

/** A complete, canonical theme. */
export function exampleTheme(fontFaces: ThemeFontFace[] = [], accent = '#3355cc') {
  const css = THEME_TEMPLATE_CSS.replace(/^( {2}(\S+): )unset;$/gm, (_, start: string, name: string) =>
    name === '--palette-accent-600'
      ? `${start}${accent};`
      : `${start}${VALUES.find(([pattern]) => pattern.test(name))?.[1] ?? '8px'};`,
  )
  const metadata: ThemeMetadata = {
    schemaVersion: 1,
    revision: themeRevision(css, fontFaces),
    updatedAt: '2026-12-01T10:00:00.000Z',
    source: { kind: 'manual' },
    fontFaces,
  }
  return { css, metadata }
}
