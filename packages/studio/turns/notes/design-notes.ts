import type { Done } from '@shared/studio/generation.ts'
import type { Promotion, WorkingDoc } from '@shared/studio/theme.ts'
import { appendWorkingEntry, parseWorkingDoc } from '@shared/studio/working-doc.ts'
import { z } from 'zod'
import type { StudioWorkspace } from '../studio-workspace.ts'

const NEUTRAL_DESIGN_DOC = '# Design\n\nNo standing design doc yet for this workspace.\n'

/** Notes of a time before workspaces had names. Only theirs are still accepted into the studio's own document. */
const LEGACY = 'legacy'

const promotion = z.looseObject({
  id: z.string(),
  kind: z.enum(['like', 'dislike', 'graveyard']),
  text: z.string(),
  why: z.string(),
  workspaceSlug: z.string().regex(/\S/).default(LEGACY),
})
const SECTIONS = { like: 'likes', dislike: 'dislikes', graveyard: 'graveyard' } as const

export const standingDesignMarkdown = ({ studioStore }: Pick<StudioWorkspace, 'studioStore'>): string =>
  studioStore.readDesignDocMd() ?? NEUTRAL_DESIGN_DOC

export function createDesignNotes(workspace: StudioWorkspace) {
  const { studioStore, workspaceSlug } = workspace

  function candidates(): Promotion[] {
    const stored = studioStore.readPromotions([])
    return Array.isArray(stored) ? stored.flatMap(item => promotion.safeParse(item).data ?? []) : []
  }
  const isOwn = (candidate: Promotion) => candidate.workspaceSlug === workspaceSlug

  return {
    designDoc(): { markdown: string; parsed: WorkingDoc } {
      const markdown = standingDesignMarkdown(workspace)
      return { markdown, parsed: parseWorkingDoc(markdown) }
    },

    promotions: (): Promotion[] => candidates().filter(isOwn),

    resolvePromotion(id: string, accept: boolean): Done {
      const all = candidates()
      const chosen = all.find(candidate => candidate.id === id && isOwn(candidate))
      if (!chosen) return { ok: false, error: 'Candidate not found.' }
      if (accept) {
        if (workspaceSlug !== LEGACY)
          return {
            ok: false,
            error: 'Save this promotion through the workspace Company Design document.',
          }
        const { kind, text, why } = chosen
        const markdown = standingDesignMarkdown(workspace)
        studioStore.writeDesignDocMd(appendWorkingEntry(markdown, SECTIONS[kind], text, why))
      }
      studioStore.writePromotions(all.filter(candidate => candidate !== chosen))
      return { ok: true }
    },
  }
}
