// The company's memory: what agents and the founder write down and read again.
import type { LibraryDocument } from '@quorvane/api-server'
import { Plus } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { ListDetail } from '../../components/layout/ListDetail.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useWorkspace } from '../../lib/workspace.tsx'
import { OPERATING_SCOPE_LABELS } from '../decisions/embed.ts'
import styles from './Company.module.css'
import { LibraryPane } from './LibraryPane.tsx'
import { useCompanyLibrary } from './library.data.ts'
import { keepDraft, newDocumentId, useLibraryDrafts } from './library-drafts.ts'
import { OperatingView } from './OperatingView.tsx'
import { useOperatingDocuments } from './operating.data.ts'

const SECTIONS = [
  { id: 'now', label: 'Now' },
  { id: 'books', label: 'Books' },
  { id: 'working', label: 'Working documents' },
] as const

export function Company() {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { documents, ...state } = useCompanyLibrary()
  const { draftOf, fresh } = useLibraryDrafts(workspaceSlug)
  const [query, setQuery] = useSearchParams()
  const openId = query.get('document')
  const operating = useOperatingDocuments()
  const asked = query.get('operating')
  const guidance = openId
    ? undefined
    : (operating.documents.find(({ slug }) => slug === asked) ??
      (query.get('section') === 'operating' ? operating.documents[0] : undefined))

  const open = (id: string | null, kind: 'document' | 'operating' = 'document') =>
    setQuery(now => {
      for (const name of ['document', 'operating', 'section']) now.delete(name)
      if (id) now.set(kind, id)
      return now
    })

  function create(section: LibraryDocument['section']) {
    const id = newDocumentId()
    keepDraft(workspaceSlug, id, { title: '', content: '', section })
    open(id)
  }

  const list = (
    <div data-scrolls="" className={styles.list}>
      <PageTitle
        title="Library"
        right={
          <Button size="small" onClick={() => create('working')}>
            <Plus aria-hidden="true" />
            New document
          </Button>
        }
      />
      <ReadState
        {...state}
        empty={
          documents.length + fresh.length === 0 &&
          'What agents and you write down about the company will stand here.'
        }
      >
        {SECTIONS.map(section => {
          const own = documents.filter(document => document.section === section.id)
          const unsaved = fresh.filter(({ draft }) => draft.section === section.id)
          if (!own.length && !unsaved.length) return null
          return (
            <Section key={section.id} label={section.label}>
              <List label={section.label} follow={openId !== null}>
                {own.map(({ id, title, editable }) => (
                  <ListRow
                    key={id}
                    title={title}
                    current={id === openId}
                    onOpen={() => open(id)}
                    cells={[draftOf(id) ? <Chip tone="amb">Draft</Chip> : !editable && <Chip>Live</Chip>]}
                  />
                ))}
                {unsaved.map(({ id, draft }) => (
                  <ListRow
                    key={id}
                    title={draft.title || 'Untitled draft'}
                    current={id === openId}
                    onOpen={() => open(id)}
                    cells={[<Chip tone="amb">Draft</Chip>]}
                  />
                ))}
              </List>
            </Section>
          )
        })}
      </ReadState>
      <Section label="Operating documents">
        <ReadState {...operating} empty={false}>
          <List label="Operating documents" follow={guidance !== undefined}>
            {operating.documents.map(({ slug, title, scope, archived }) => (
              <ListRow
                key={slug}
                title={title}
                current={slug === guidance?.slug}
                onOpen={() => open(slug, 'operating')}
                cells={[
                  archived ? (
                    <Chip>Archived</Chip>
                  ) : (
                    scope !== 'baseline' && <Chip tone="amb">{OPERATING_SCOPE_LABELS.get(scope)}</Chip>
                  ),
                ]}
              />
            ))}
          </List>
        </ReadState>
      </Section>
    </div>
  )
  return (
    <ListDetail
      listLabel="Library"
      list={list}
      detail={
        guidance ? (
          <OperatingView key={`${workspaceSlug}:${guidance.slug}`} slug={guidance.slug} />
        ) : (
          openId && <LibraryPane key={`${workspaceSlug}:${openId}`} id={openId} onOpen={open} />
        )
      }
      nothing="Choose a document to read it."
      backLabel="Library"
      onClose={() => open(null)}
    />
  )
}
