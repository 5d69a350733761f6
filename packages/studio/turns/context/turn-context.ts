// Everything that stands for a whole turn: what the author may rely on, and the theme its screens are shown in.
import { writeFileSync } from 'node:fs'
import type { GenerationRequest } from '@shared/studio/generation.ts'
import { importedDesignBrief } from '../../design-import/brief.ts'
import { themeColors } from '../../theme/questions.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import { standingDesignMarkdown } from '../notes/design-notes.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'
import { designContextReceipt, type TokenContext } from './design-context.ts'
import { NO_THEME_TOKENS, PRODUCT_STYLES_TOKENS, themeTokens } from './token-text.ts'

export interface TurnContext {
  /** The standing design text. */
  markdown: string
  tokens: string
  /** What an imported project's own pages ask of new ones. */
  importedBrief: string | undefined
  theme: ThemeRuntime | null
  receiptJson: string
}

const LONGEST_DESIGN = 300_000
const LONGEST_COMPANY = 600_000

export function compileTurnContext(
  workspace: StudioWorkspace,
  workspaceTheme: () => ThemeRuntime | null,
  set: WorkspaceSet,
  request: GenerationRequest,
): TurnContext {
  const { themeAuthority, workspaceStore: store } = workspace
  const workspaceRoot = store.workspacePath(set.id)
  const active = themeAuthority.active()
  const theme = set.origin === 'code' ? null : workspaceTheme()
  const tokens: TokenContext =
    set.origin === 'code'
      ? { markdown: PRODUCT_STYLES_TOKENS, revision: null }
      : active && theme
        ? { markdown: themeTokens(active, theme), revision: theme.revision }
        : { markdown: NO_THEME_TOKENS, revision: null }
  const importedBrief =
    set.origin === 'import'
      ? importedDesignBrief({
          workspaceRoot,
          setName: set.name,
          ...(active && { colors: themeColors(active.css) }),
        })
      : undefined
  const company = companyMarkdown(workspace.workspaceSlug, request)
  const markdown =
    [...company, ...(importedBrief ? [importedBrief] : [])].join('\n\n') || standingDesignMarkdown(workspace)
  const receipt = designContextReceipt(set.id, markdown, tokens)
  if (importedBrief) writeFileSync(store.workspacePath(set.id, 'DESIGN.md'), markdown)
  store.writeContextReceipt(set.id, receipt)
  return {
    markdown,
    // The pages of an import are their own authority.
    tokens: importedBrief ? '' : tokens.markdown,
    importedBrief,
    theme,
    receiptJson: JSON.stringify(receipt),
  }
}

/** The window sends these documents of the API server along; one of another workspace is never mixed in. */
function companyMarkdown(
  workspaceSlug: string,
  { companyContext, companyDesignContext: design }: GenerationRequest,
): string[] {
  if (
    design &&
    (design.workspaceSlug !== workspaceSlug ||
      design.markdown.length > LONGEST_DESIGN ||
      !design.documentId ||
      !design.revision)
  )
    throw new Error('The Company design document does not match this workspace.')
  if (
    companyContext &&
    (companyContext.workspaceSlug !== workspaceSlug || companyContext.markdown.length > LONGEST_COMPANY)
  )
    throw new Error('The company context does not match this workspace.')
  return [companyContext?.markdown, design?.markdown].flatMap(text => text || [])
}
