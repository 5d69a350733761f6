/*
 * Lays out the library as sections of rows: Now, operating documents, Books and Working documents.
 * Saved documents and new drafts are brought into one shape, `Entry`, and drawn by the same
 * `rows`, whichever section they belong to. It keeps no state: what is current comes in from
 * outside, and each press goes out through `onOpen` or `onCreate`.
 */
import type { LibraryDocument, LibrarySection } from '@quorvane/api-server'
import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton, LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Empty, ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import type { Draft } from '../../data/drafts/draft.ts'
import type { Edits } from '../../data/drafts/record-editor.ts'
import type { useOperatingDocuments } from '../../data/operating-documents.data.ts'
import { OPERATING_SCOPE_LABELS } from '../decisions/embed.ts'
import styles from './Company.module.css'
import type { useCompanyLibrary } from './library.data.ts'
import { isNew, type LibraryText } from './library-drafts.ts'

interface Props {
  library: ReturnType<typeof useCompanyLibrary>
  operating: ReturnType<typeof useOperatingDocuments>
  /**
   * By document id. A new document has its entry here too, under its draft id.
   */
  drafts: ReadonlyMap<string, Draft<Edits<LibraryText>>>
  /** The document that stands beside the list, by its id or slug. */
  current: string | undefined
  /**
   * Handed to each list as `follow`. `Company` sets it only if the address leads to something, not
   * for the first book shown by default.
   */
  follows: boolean
  /**
   * With the kind `operating` the id is a slug; without a kind it is the id of a library document
   * or draft.
   */
  onOpen(id: string, kind?: 'document' | 'operating'): void
  onCreate(section: LibrarySection): void
}

/**
 * A row before it is drawn, the same for a saved document, a new draft and an operating document,
 * whose `id` is its slug.
 */
interface Entry {
  id: string
  title: string
  mark: ReactNode
}

/** What is so now, how agents are to work, and all that the company wrote down. */
export function LibraryList({ library, operating, drafts, current, follows, onOpen, onCreate }: Props) {
  // All but the documents goes on to `ReadState` in each section that `section` draws.
  const { documents, ...state } = library
  // Saved documents first, then drafts of new ones. A draft of a saved document is left out here,
  // since that document already has its row and `entryOf` marks it; otherwise it would stand
  // twice. A draft without a value is skipped, and one without a title is called “Untitled draft”.
  const entriesOf = (section: LibrarySection): Entry[] => [
    ...documents.filter(document => document.section === section).map(document => entryOf(document, drafts)),
    ...[...drafts].flatMap(([id, { value }]) =>
      isNew(id) && value?.edits.section === section
        ? { id, title: value.edits.title || 'Untitled draft', mark: <Chip tone="amb">Draft</Chip> }
        : [],
    ),
  ]
  // The kind is passed back with each press, so that a slug isn't opened as a document id.
  const rows = (label: string, entries: Entry[], kind?: 'operating') => (
    <List label={label} follow={follows}>
      {entries.map(({ id, title, mark }) => (
        <ListRow
          key={id}
          title={title}
          current={id === current}
          onOpen={() => onOpen(id, kind)}
          actions={mark}
        />
      ))}
    </List>
  )
  // A section in which documents can be begun, by the plus button or, while it is empty, by the
  // button in its middle as well.
  const section = (name: LibrarySection, label: string) => {
    // Drafts count too: one unsaved document is enough to make the heading a button and to take
    // the empty state away.
    const entries = entriesOf(name)
    // `entries[0]` is there whenever it is read, because `Heading` becomes a button only with a
    // count above 0.
    return (
      <Section
        label={<Heading label={label} count={entries.length} onPress={() => onOpen(entries[0]!.id)} />}
        right={
          <IconButton label={`New document in ${label}`} onClick={() => onCreate(name)}>
            <Plus size={14} aria-hidden="true" />
          </IconButton>
        }
      >
        <ReadState
          {...state}
          empty={
            entries.length === 0 && (
              <Empty
                action={
                  <Button size="small" onClick={() => onCreate(name)}>
                    New document
                  </Button>
                }
              >
                No {label.toLowerCase()} yet
              </Empty>
            )
          }
        >
          {rows(label, entries)}
        </ReadState>
      </Section>
    )
  }

  // Now appears only when it holds something, and unlike Books it offers no way to begin a
  // document.
  const live = entriesOf('now')
  return (
    <div data-scrolls="" className={styles.list}>
      <div>
        <PageTitle
          title="Library"
          right={
            <LinkButton size="small" to="/setup">
              Setup
            </LinkButton>
          }
        />
        <p className={styles.about}>Shared knowledge and agent guidance</p>
      </div>
      {live.length > 0 && (
        <Section label={<Heading label="Now" count={live.length} onPress={() => onOpen(live[0]!.id)} />}>
          {rows('Now', live)}
        </Section>
      )}
      <Section
        label={
          <Heading
            label="Operating documents"
            count={operating.documents.length}
            onPress={() => onOpen(operating.documents[0]!.slug, 'operating')}
          />
        }
      >
        <ReadState {...operating} empty={operating.documents.length === 0 && 'No operating documents yet'}>
          {rows(
            'Operating documents',
            operating.documents.map(({ slug, title, scope, archived }) => ({
              id: slug,
              title,
              mark: archived ? (
                <Chip>Archived</Chip>
              ) : (
                scope !== 'baseline' && <Chip>{OPERATING_SCOPE_LABELS.get(scope)}</Chip>
              ),
            })),
            'operating',
          )}
        </ReadState>
      </Section>
      {section('books', 'Books')}
      {section('working', 'Working documents')}
    </div>
  )
}

/**
 * The mark tells one thing at a time.
 */
function entryOf({ id, title, editable }: LibraryDocument, drafts: Props['drafts']): Entry {
  // A draft comes before Live: a document with unsaved text shows Draft whether or not it is
  // editable. An editable one without a draft gets `false`, which React draws as nothing.
  return { id, title, mark: drafts.has(id) ? <Chip tone="amb">Draft</Chip> : !editable && <Chip>Live</Chip> }
}

/** Leads to the first of its documents. */
const Heading = ({ label, count, onPress }: { label: string; count: number; onPress(): void }) =>
  count > 0 ? (
    <button type="button" className={styles.heading} onClick={onPress}>
      {label} <span className={styles.count}>{count}</span>
    </button>
  ) : (
    label
  )
