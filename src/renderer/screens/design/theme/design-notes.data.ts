/*
 * Reads the design notes for the Theme drawer and settles them one by one. The promotions come
 * from the studio, and the working doc from the company's design document or, if there is none,
 * from the studio's.
 */
import type { Promotion, WorkingDoc } from '@shared/studio/theme.ts'
import { parseWorkingDoc } from '@shared/studio/working-doc.ts'
import { useQuery } from '@tanstack/react-query'
import { bridge } from '../studio/bridge.ts'
import { type CompanyDesign, useCompanyDesignDocument } from '../studio/company-design.ts'

interface DesignNotes {
  promotions: Promotion[]
  working: WorkingDoc
}

async function readNotes(workspaceSlug: string, company: CompanyDesign): Promise<DesignNotes> {
  const studio = bridge()
  // Asked side by side; if either fails, the whole query fails and neither is shown.
  const [promotions, design] = await Promise.all([studio.promotions(workspaceSlug), company.read()])
  const working = design ? parseWorkingDoc(design.markdown) : (await studio.designDoc(workspaceSlug)).parsed
  return { promotions, working }
}

/** Notes that wait for the founder's yes, and what the design document says already. */
export function useDesignNotes(workspaceSlug: string) {
  const company = useCompanyDesignDocument()
  const notes = useQuery({
    queryKey: ['studio', 'notes', workspaceSlug],
    queryFn: () => readNotes(workspaceSlug, company),
    networkMode: 'always',
    retry: false,
    staleTime: 0,
  })

  /** An accepted note is written into the company's design document first, then taken off the list. */
  async function resolve(note: Promotion, accept: boolean) {
    const saved = accept ? await company.acceptPromotion(note) : null
    // The second argument is true only for an accepted note that company.acceptPromotion gave
    // nothing for. A saved note and a dismissed one both pass false.
    const answer = await bridge().resolvePromotion(note.id, accept && !saved, workspaceSlug)
    if (!answer.ok)
      throw new Error(
        answer.error ||
          (saved ? 'Could not clear the saved design note.' : 'Could not update the design note.'),
      )
    // Reached only on success, since a refusal has thrown by then and is left to the caller's
    // catch.
    await notes.refetch()
  }
  // Until the first read ends data is undefined and spreads to nothing, so callers have to expect
  // promotions and working to be missing.
  return { ...notes.data, error: notes.error, resolve }
}
