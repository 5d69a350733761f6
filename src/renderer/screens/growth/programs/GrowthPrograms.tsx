import type { ContentFormat, ContentProgram } from '@quorvane/api-server'
import { heldTopic } from '@quorvane/operating-contracts'
import { type ComponentProps, useState } from 'react'
import { LinkButton } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { List } from '../../../components/list/List.tsx'
import { ListRow } from '../../../components/list/ListRow.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { useContentPrograms } from '../../../data/programs.data.ts'
import { FormatEditor } from './FormatEditor.tsx'
import { ProgramEditor } from './ProgramEditor.tsx'
import { ProgramState } from './ProgramState.tsx'
import { useProgramEditor } from './program-form.ts'
import styles from './programs.module.css'

/** Series of videos that produce themselves, and what new ones are made from. */
export function GrowthPrograms() {
  const { formats, programs, loading, error, retry } = useContentPrograms()
  return (
    <section aria-label="Content programs" className={styles.programs}>
      <header className={styles.head}>
        <div>
          <h2>Content programs</h2>
          <p>Turn a useful video format into a reviewed, repeatable series.</p>
        </div>
        <LinkButton to="/video" variant="quiet">
          Video studio
        </LinkButton>
        <LinkButton to="/automations/new?template=post-program">New post program</LinkButton>
      </header>
      {loading && <LoadingIndicator label="Loading content programs…" />}
      {error && <Failed error={error} retry={retry} />}
      {programs.length > 0 && (
        <List label="Programs" lines="two">
          {programs.map(program => (
            <Row key={program.id} {...program} />
          ))}
        </List>
      )}
      {!loading && !error && !programs.length && <Empty>No content programs yet.</Empty>}
      <div className={styles.forms}>
        <FormatEditor />
        {formats.some(({ document }) => !document.archived) && <NewProgram formats={formats} />}
      </div>
    </section>
  )
}

function Row({ id, runtimeTopicCursor, document }: ContentProgram) {
  const { title, topics, formatIds, destinations, state } = document
  const counts = `${topics.length} topics · ${formatIds.length} formats · ${destinations.length} destinations`
  const held = heldTopic(topics, runtimeTopicCursor)
  return (
    <ListRow
      to={`/growth/programs/${id}`}
      title={title}
      detail={held ? `${counts} · Held topic: ${held}` : counts}
      cells={[<ProgramState key="state" state={state} />]}
      quiet={state === 'ended'}
    />
  )
}

/** Saved, it stands in the list, and the form is empty again: another press can't make it twice. */
function NewProgram({ formats }: { formats: ContentFormat[] }) {
  const [madeId, setMadeId] = useState<string | null>(null)
  return <EmptyProgram key={madeId} formats={formats} isNew={madeId ? 'next' : true} onSaved={setMadeId} />
}

const EmptyProgram = (props: Omit<ComponentProps<typeof ProgramEditor>, 'editor'>) => (
  <ProgramEditor {...props} editor={useProgramEditor(null, props.formats)} />
)
