import { queryOptions, skipToken, useQueries, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { ProjectView } from './project-view.ts'
import { bridge, safeMessage } from './studio/bridge.ts'
import { readAfterChange } from './studio/read-after-change.ts'

type Read = { document: string } | { failure: string }

/** A failure is an answer like any other: what is shown stays until the next one arrives. */
async function readDocument(projectId: string, key: string): Promise<Read> {
  try {
    return { document: await bridge().readPage(projectId, key) }
  } catch (error) {
    return { failure: safeMessage(error) }
  }
}

const documentOf = (projectId: string, key: string | null) =>
  queryOptions({
    queryKey: ['studio', 'document', projectId, key],
    queryFn: key === null ? skipToken : () => readDocument(projectId, key),
    networkMode: 'always',
    staleTime: 0,
    // A page that one comes back to stands at once while it is read again.
    gcTime: 2 * 60_000,
  })

export interface Documents {
  /** The whole page in one document: undefined while it is first read, null when there is none. */
  page: string | null | undefined
  /** By screen id; read where the page has no document of its own. */
  screens: Record<string, string>
  errors: Record<string, string>
  /** A script of this document never came to its end. The screens of a page are then shown each by itself. */
  onStuck(document: string): void
  /** Once more for a screen with an error: it may have been read or drawn in a bad moment. */
  drawAgain(screenId: string): Promise<void>
}

const STUCK = 'This screen never finished drawing, so it was stopped. Ask the designer to repair it.'

/** The documents of what is shown, read again whenever `revision` changes. */
export function useDocuments(projectId: string, view: ProjectView, revision: string): Documents {
  const page = useQuery(documentOf(projectId, view.kind === 'feature' ? view.documentKey : null)).data
  const [stuck, setStuck] = useState<ReadonlySet<string>>(() => new Set())
  const onStuck = useCallback((document: string) => setStuck(all => new Set(all).add(document)), [])
  const isStuck = page !== undefined && 'document' in page && stuck.has(page.document)
  const screens = screensToRead(view, isStuck || (page !== undefined && 'failure' in page))
  const read = useQueries({
    queries: screens.map(id => documentOf(projectId, id)),
    combine: answers =>
      sorted(
        screens,
        answers.map(({ data }) =>
          data && 'document' in data && stuck.has(data.document) ? { failure: STUCK } : data,
        ),
      ),
  })

  const client = useQueryClient()
  const drawAgain = useCallback(
    async (screenId: string) => {
      const { queryKey } = documentOf(projectId, screenId)
      // An artboard has no document of its own: its page is the one that hung.
      const read = client.getQueryData<Read>(queryKey) ?? page
      setStuck(
        all =>
          new Set([...all].filter(document => !read || !('document' in read) || document !== read.document)),
      )
      await client.refetchQueries({ queryKey })
    },
    [client, projectId, page],
  )
  const latest = useRef({ projectId, revision })
  useEffect(() => {
    const before = latest.current
    latest.current = { projectId, revision }
    if (before.projectId === projectId && before.revision !== revision)
      void readAfterChange(client, ['studio', 'document', projectId])
  }, [client, projectId, revision])

  return useMemo(() => {
    const whole = page && (!isStuck && 'document' in page ? page.document : null)
    return {
      page: whole,
      ...read,
      errors: isStuck ? { ...stuckArtboards(view), ...read.errors } : read.errors,
      onStuck,
      drawAgain,
    }
  }, [page, isStuck, read, view, onStuck, drawAgain])
}

/** These have no documents of their own, in which the one that hangs would show. */
const stuckArtboards = (view: ProjectView): Documents['errors'] =>
  Object.fromEntries(
    view.kind === 'feature' ? view.pages.flatMap(page => (page.artboard ? [[page.id, STUCK]] : [])) : [],
  )

function sorted(ids: string[], answers: (Read | undefined)[]): Pick<Documents, 'screens' | 'errors'> {
  const screens: Documents['screens'] = {}
  const errors: Documents['errors'] = {}
  ids.forEach((id, index) => {
    const answer = answers[index]
    if (!answer) return
    if ('document' in answer) screens[id] = answer.document
    else errors[id] = answer.failure
  })
  return { screens, errors }
}

function screensToRead(view: ProjectView, pageFailed: boolean): string[] {
  const pages = view.kind === 'page' ? [view.page] : pageFailed ? view.pages : []
  return pages.flatMap(page => (page && !page.artboard && !page.unwritten ? [page.id] : []))
}
