// What TOKENS.md tells the author about colours, type and measures. It is read before any screen is written, so each
// variant says plainly which names exist.
import type { ActiveTheme } from '../../theme/metadata.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import { sha256 } from '../../workspace/files/hashed.ts'

export interface TokenContext {
  markdown: string
  /** Of the theme that it speaks of, if any. */
  revision: string | null
  hash: string
  bytes: number
}

export const tokenContext = (markdown: string, revision: string | null = null): TokenContext => ({
  markdown,
  revision,
  hash: sha256(markdown),
  bytes: Buffer.byteLength(markdown),
})

const HOST_NAMES = '`--color-*`, `--space-*` and `.text-*`'

const paragraphs = (...texts: string[]) => `${texts.join('\n\n')}\n`

const NO_THEME_TOKENS = paragraphs(
  '# No theme yet',
  "This workspace has no theme. Its look comes from the product's own code, a Claude Design export or the founder's description, and none of these has been read yet.",
  `Define the colours, type sizes, spacing and radii that the screens use as custom properties in the workspace's own stylesheet: one shared file that every screen imports. Keep them the same across all screens. Nothing defines the host names ${HOST_NAMES}, so don't use them.`,
)

const PRODUCT_STYLES_TOKENS = paragraphs(
  "# The product's own styles",
  `This project recreates the product as its code renders it. Copy the product's own values from its code into the project's own stylesheet, one shared file that every screen imports. The workspace theme does not apply here. Don't use the host names ${HOST_NAMES} unless the project defines them itself.`,
)

const collator = new Intl.Collator('en')
const listOf = (names: readonly string[]) =>
  [...new Set(names)]
    .sort(collator.compare)
    .map(name => `- \`${name}\``)
    .join('\n')

const themeTokens = ({ metadata }: ActiveTheme, theme: ThemeRuntime): string =>
  paragraphs(
    '# Quorvane token authority',
    `Revision: \`${theme.revision}\`\nProvenance: \`${metadata.source.kind}\``,
    'This is the authoritative visual contract for every renderable source file. Read `.quorvane/context/TOKENS.md` before you edit one.',
    "The workspace's `DESIGN.md` may define local composition. It may not redefine these tokens.",
    '## Allowed custom properties',
    listOf(theme.variables),
    '## Allowed typography classes',
    listOf(theme.classes.map(name => `.${name}`)),
    '## Usage',
    'Use the semantic roles, the scales and the typography classes instead of literal colours, sizes and spacing: a new literal colour isn’t saved unless it replaces a literal one, not even at the founder’s wish, and a theme’s colours can be changed but none added.',
    '```css\n.primary-action {\n  color: var(--color-accent);\n  padding: var(--space-4);\n}\n```',
    '```tsx\n<p className="text-body">Copy</p>\n```',
  )

export function compileTokenContext(active: ActiveTheme | null, theme: ThemeRuntime | null): TokenContext {
  if (!active && !theme) return tokenContext(NO_THEME_TOKENS)
  if (!active || active.metadata.revision !== theme?.revision)
    throw new Error('Token context received mixed theme revisions')
  return tokenContext(themeTokens(active, theme), theme.revision)
}

/** For a project that recreates a product from its code. */
export const compileProductStylesContext = (): TokenContext => tokenContext(PRODUCT_STYLES_TOKENS)
