// The company's memory: what agents and the founder write down and read again.
import type { LibrarySection } from '@quorvane/api-server'
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { ListDetail } from '../../components/layout/ListDetail.tsx'
import { useOwnDrafts } from '../../data/drafts/own-drafts.ts'
import { useOperatingDocuments } from '../../data/operating-documents.data.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { LibraryList } from './LibraryList.tsx'
import { LibraryPane } from './LibraryPane.tsx'
import { useCompanyLibrary } from './library.data.ts'
import { emptyDraft, isNew, libraryDrafts, savedAs, useNewDocument } from './library-drafts.ts'
import { OperatingView } from './OperatingView.tsx'

/**
 * The address decides what is open: `document` names a library document or a draft, `operating`
 * the slug of an operating document, and `section=operating` the first of those. If none of them
 * leads anywhere, the first book stands in the detail without being named in the address.
 */
export function Company() {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const library = useCompanyLibrary()
  const operating = useOperatingDocuments()
  const drafts = useOwnDrafts(libraryDrafts)
  const createDocument = useNewDocument()
  const [query, setQuery] = useSearchParams()
  /** What was done, for the document that is open since. */
  const [notice, setNotice] = useState<{ id: string; words: string } | null>(null)
  // The draft that `create` opened last, whose title field takes the focus. `choose` clears it, so
  // coming back to a draft from the list doesn't.
  const [begun, setBegun] = useState<string | null>(null)

  const address = query.get('document')
  // A draft's address leads to the document it was saved as, once `savedAs` knows it.
  const asked = savedAs.get(address ?? '') ?? address
  // A draft must be among the drafts at once; any other id is believed while the library loads, so
  // that a direct link isn't dropped too early.
  const isHere = (id: string) =>
    isNew(id) ? drafts.has(id) : library.loading || library.documents.some(document => document.id === id)
  // After a switch of workspace the address still names a document of the other one.
  const openId = asked && isHere(asked) ? asked : null
  // An open document comes before guidance, even if the address names both.
  const guidance = openId
    ? undefined
    : (operating.documents.find(({ slug }) => slug === query.get('operating')) ??
      (query.get('section') === 'operating' ? operating.documents[0] : undefined))
  const firstBook = library.documents.find(({ section }) => section === 'books') ?? library.documents[0]

  // Removes all three names before setting one, so two targets never stand in the address
  // together. With null nothing is named, and the list leads back to the default.
  const open = (id: string | null, kind: 'document' | 'operating' = 'document') => {
    setNotice(null)
    setQuery(now => {
      for (const name of ['document', 'operating', 'section']) now.delete(name)
      if (id) now.set(kind, id)
      return now
    })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each document that got its own address
  useEffect(() => {
    // Replaces the entry in the history, so that going back doesn't lead to the draft's old
    // address.
    if (asked && asked !== address) setQuery({ document: asked }, { replace: true })
  }, [asked, address])

  function create(section: LibrarySection) {
    // A new document is made only if `emptyDraft` finds none to take up again.
    const id = emptyDraft(drafts, section) ?? createDocument(section)
    setBegun(id)
    open(id)
  }
  // What is on screen from the library, including the first book shown by default; null beside
  // guidance, which is no library document.
  const shownId = guidance ? null : (openId ?? firstBook?.id)
  const choose = (id: string, kind?: 'operating') => {
    setBegun(null)
    open(id, kind)
    // Has to follow `open`, which clears the notice. It is tied to the document gone to, and
    // pressing the one already shown leaves nothing behind, so it says nothing.
    if (shownId && shownId !== id && drafts.has(shownId)) setNotice({ id, words: 'Unsaved draft kept' })
  }

  const pane = (id: string) => (
    <LibraryPane
      key={`${workspaceSlug}:${id}`}
      id={id}
      notice={notice?.id === id ? notice.words : null}
      isBegun={begun === id}
      onSaved={savedAs => setNotice({ id: savedAs, words: 'Saved' })}
      onDiscard={section => open(library.documents.find(one => one.section === section)?.id ?? null)}
    />
  )
  return (
    <ListDetail
      listLabel="Library"
      list={
        <LibraryList
          library={library}
          operating={operating}
          drafts={drafts}
          current={guidance?.slug ?? shownId ?? undefined}
          follows={Boolean(guidance ?? openId)}
          onOpen={choose}
          onCreate={create}
        />
      }
      detail={
        guidance ? (
          <OperatingView key={`${workspaceSlug}:${guidance.slug}`} slug={guidance.slug} />
        ) : (
          openId && pane(openId)
        )
      }
      nothing={firstBook ? pane(firstBook.id) : 'Choose a document to read it.'}
      backLabel="Library"
      onClose={() => open(null)}
    />
  )
}
