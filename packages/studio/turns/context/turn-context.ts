// Everything that stands for a whole turn: what the author may rely on, and the theme its screens are shown in.
import { writeFileSync } from 'node:fs'
import type { GenerationRequest } from '@shared/studio/generation.ts'
import { importedDesignBrief } from '../../design-import/brief.ts'
import { prepareInitiativeContext } from '../../reference-context/prepare-initiative-context.ts'
import { readNativeSourceContext } from '../../reference-context/source-context.ts'
import { withCurrentTheme } from '../../reference-context/theme-copy.ts'
import { themeColors } from '../../theme/questions.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import { standingDesignMarkdown } from '../notes/design-notes.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'
import type { CheckedRequest, TurnRequest } from '../turn/turn-request.ts'
import { type OpenDesign, openAcceptedDesign } from './accepted-design.ts'
import { compileDesignContext, persistDesignContext } from './design-context.ts'
import { compileProductStylesContext, compileTokenContext, tokenContext } from './token-text.ts'

export interface TurnContext {
  /** The standing design text. */
  markdown: string
  tokens: string
  /** What an imported project's own pages ask of new ones. */
  importedBrief: string | undefined
  theme: ThemeRuntime | null
  /** Before the turn; whoever compiles this closes it. */
  accepted: OpenDesign | undefined
  /** Of the workspace's theme at this time; none where a product keeps its own styles. */
  themeRevision: string | null
  receiptJson: string
}

const LONGEST_DESIGN = 300_000
const LONGEST_COMPANY = 600_000

export async function compileTurnContext(
  workspace: StudioWorkspace,
  themeFor: (projectId: string) => ThemeRuntime | null,
  set: WorkspaceSet,
  request: TurnRequest,
  { instruction, modelId }: Pick<CheckedRequest, 'instruction' | 'modelId'>,
): Promise<TurnContext> {
  const { themeAuthority, workspaceStore: store } = workspace
  const workspaceRoot = store.workspacePath(set.id)
  const active = themeAuthority.active()
  const references =
    request.initiativeContext === undefined
      ? readNativeSourceContext(store, set.id)
      : await prepareInitiativeContext({
          store,
          projectId: set.id,
          packet: request.initiativeContext,
          activeTheme: active,
          prompt: instruction,
          modelId,
          execute: workspace.host.execute,
          ...(request.visualReferences && { visualReferences: request.visualReferences }),
        })
  const source = references && withCurrentTheme(store, set.id, references, active)
  // A design against frozen references keeps the looks of those.
  const runtime = source ? null : themeFor(set.id)
  const accepted = openAcceptedDesign(store, set)
  const theme = runtime && { ...runtime, ...(accepted && { earlier: accepted }) }
  const revision = active?.metadata.revision ?? null
  const tokens = source
    ? tokenContext(source.tokens, revision)
    : set.origin === 'code'
      ? compileProductStylesContext()
      : compileTokenContext(active, theme)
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
    [
      ...company,
      ...((source?.references ?? importedBrief) ? [source?.references ?? importedBrief] : []),
    ].join('\n\n') || standingDesignMarkdown(workspace)
  const compiled = compileDesignContext({
    setId: set.id,
    standingDesignMarkdown: markdown,
    tokenContext: tokens,
  })
  if (importedBrief) writeFileSync(store.workspacePath(set.id, 'DESIGN.md'), markdown)
  persistDesignContext(store, compiled)
  return {
    markdown,
    // The pages of an import are their own authority.
    tokens: importedBrief && !source ? '' : compiled.tokenPacket,
    importedBrief,
    theme,
    accepted,
    themeRevision: set.origin === 'code' ? null : revision,
    receiptJson: JSON.stringify(compiled.receipt),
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
