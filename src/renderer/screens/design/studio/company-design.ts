// The company's standing design guidance: a library document that founders also edit by hand.
import type { LibraryDocumentWithContent, StudioCompanyContext } from '@quorvane/api-server'
import type { CompanyDesignContext } from '@shared/studio/generation.ts'
import type { Promotion } from '@shared/studio/theme.ts'
import { appendWorkingEntry } from '@shared/studio/working-doc.ts'
import { useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useTRPC, useTRPCClient } from '../../../lib/api.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

/**
 * An HTML comment doesn't show in rendered markdown, yet acceptPromotion can find it by plain text
 * search. The id ties it to one note. Changing the wording here would make markers already saved
 * in documents unrecognisable, and accepting those notes again would write them twice.
 */
export const promotionMarker = (id: string) => `<!-- quorvane-promotion:${id} -->`

interface Dependencies {
  workspaceSlug: string
  studioContext(): Promise<StudioCompanyContext>
  get(id: string): Promise<LibraryDocumentWithContent>
  save(input: {
    id: string
    expectedRevision: string
    title: string
    content: string
    section: 'working'
  }): Promise<LibraryDocumentWithContent>
}

const SECTIONS = { like: 'likes', dislike: 'dislikes', graveyard: 'graveyard' } as const

/**
 * Works on one workspace through the three calls it is given, and holds no document of its own:
 * each operation asks again, so edits made by hand in between are seen.
 */
export function createCompanyDesignOperations({ workspaceSlug, studioContext, get, save }: Dependencies) {
  const read = async () => (await studioContext()).design
  const recordOf = ({ id, revision, content }: LibraryDocumentWithContent): CompanyDesignContext => ({
    workspaceSlug,
    documentId: id,
    revision,
    markdown: content,
  })
  return {
    read,
    readContext: async () => (await studioContext()).context,
    /** Writes the note once, however often it is accepted; null when there is no document to write it in. */
    async acceptPromotion(note: Promotion): Promise<CompanyDesignContext | null> {
      if (note.workspaceSlug !== workspaceSlug)
        throw new Error(
          'This design note belongs to a different workspace. Reload the notes before accepting it.',
        )
      // This answer only supplies the document's id. Content, revision and title come from the get
      // that follows, so the marker check, the new text and expectedRevision all rest on the same
      // reading of the document.
      const design = await read()
      if (!design) return null
      const document = await get(design.documentId)
      const marker = promotionMarker(note.id)
      // A note already written ends here without a save, and the caller gets the document as it
      // stands. The marker is the only record of acceptance, so a founder who deletes it by hand
      // lets the note be added again.
      if (document.content.includes(marker)) return recordOf(document)
      const text = appendWorkingEntry(document.content, SECTIONS[note.kind], note.text, note.why)
      const { id, revision: expectedRevision, title } = document
      // The marker goes at the very end of the document, not beside its entry. Trimming first
      // keeps one blank line before it: text ending in "calm\n\n\n" becomes "calm", a blank line,
      // the marker and a newline.
      const content = `${text.trimEnd()}\n\n${marker}\n`
      return recordOf(await save({ id, expectedRevision, title, content, section: 'working' }))
    },
  }
}

/**
 * Used while no workspace is active. Accepting a note then gives null, the same answer as for a
 * workspace without a design document, so callers handle both alike.
 */
const NOTHING = {
  read: async () => null,
  readContext: async () => null,
  acceptPromotion: async () => null,
}

export type CompanyDesign = ReturnType<typeof createCompanyDesignOperations>

export function useCompanyDesignDocument(): CompanyDesign {
  const trpc = useTRPC()
  const client = useTRPCClient()
  const queries = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  return useMemo(() => {
    if (!workspaceSlug) return NOTHING
    return createCompanyDesignOperations({
      workspaceSlug,
      studioContext: () =>
        queries.fetchQuery(
          trpc.getStudioCompanyContext.queryOptions(
            { workspaceSlug },
            {
              // Refused at once without a connection: a turn must not wait for one, locked.
              networkMode: 'always',
              staleTime: 0,
            },
          ),
        ),
      get: id => client.getCompanyLibraryDocument.query({ workspaceSlug, id }),
      async save(input) {
        const saved = await client.saveCompanyLibraryDocument.mutate({ workspaceSlug, ...input })
        // Waits for the refreshes, so that screens in view have been read again when the save
        // resolves. With allSettled, a refresh that fails can't make a finished save look like a
        // failed one.
        await Promise.allSettled([
          queries.invalidateQueries(trpc.listCompanyLibrary.queryFilter({ workspaceSlug })),
          queries.invalidateQueries(trpc.getStudioCompanyContext.queryFilter({ workspaceSlug })),
          queries.invalidateQueries(
            trpc.getCompanyLibraryDocument.queryFilter({ workspaceSlug, id: saved.id }),
          ),
        ])
        return saved
      },
    })
  }, [trpc, client, queries, workspaceSlug])
}
