import type { ContentProgram } from '@quorvane/api-server'
import { useParams } from 'react-router'
import { LinkButton } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { List } from '../../../components/list/List.tsx'
import { ListRow } from '../../../components/list/ListRow.tsx'
import { PageTitle } from '../../../components/PageTitle.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { useCreativeRuns } from '../../../data/creative-runs.data.ts'
import { useContentProgram, useContentPrograms } from '../../../data/programs.data.ts'
import { displayCase } from '../../../lib/display-case.ts'
import { ProgramEditor } from './ProgramEditor.tsx'
import { ProgramLearning } from './ProgramLearning.tsx'
import { ProgramResults } from './ProgramResults.tsx'
import { ProgramSchedule, scheduleMended } from './ProgramSchedule.tsx'
import { useProgramEditor } from './program-form.ts'
import styles from './programs.module.css'

/** One series: when it produces what, what came of it, and what to try next. */
export function ProgramRoom() {
  const { programId = '' } = useParams()
  const { program, loading, error, retry } = useContentProgram(programId)
  return (
    <div className={styles.room}>
      {program ? (
        <Program key={program.id} program={program} />
      ) : (
        <>
          <PageTitle title="Content program" right={<ToGrowth />} />
          {loading ? (
            <LoadingIndicator label="Loading content program…" />
          ) : (
            <Failed error={error ?? 'Program unavailable.'} retry={retry} />
          )}
        </>
      )}
    </div>
  )
}

const ToGrowth = () => <LinkButton to="/growth">Growth</LinkButton>

function Program({ program }: { program: ContentProgram }) {
  const { id, versionId, document } = program
  const { formats } = useContentPrograms()
  const editor = useProgramEditor(program, formats)
  return (
    <>
      <PageTitle title={document.title} right={<ToGrowth />} />
      <div className={styles.columns}>
        <div>
          <ProgramSchedule program={program} editor={editor} />
          <Agenda programId={id} />
        </div>
        <div>
          <Section label="What this program tests">
            <p>{document.measurementQuestion}</p>
            <p className={styles.quiet}>Audience: {document.audience}</p>
          </Section>
          {(document.state === 'draft' || document.state === 'paused') && (
            <ProgramEditor formats={formats} editor={editor} onSaved={scheduleMended} />
          )}
        </div>
      </div>
      <ProgramResults programId={id} />
      <ProgramLearning key={versionId} program={program} />
    </>
  )
}

function Agenda({ programId }: { programId: string }) {
  const { runs, loading, error, retry } = useCreativeRuns()
  const own = runs.filter(run => run.programId === programId)
  return (
    <Section label="Production agenda" name="Program runs">
      {own.length > 0 ? (
        <List label="Program runs">
          {own.map(({ id, title, state }) => (
            <ListRow
              key={id}
              to={`/video/runs/${id}`}
              title={title}
              cells={[displayCase(state.toUpperCase())]}
            />
          ))}
        </List>
      ) : loading ? (
        <LoadingIndicator compact label="Loading runs…" />
      ) : error ? (
        <Failed error={error} retry={retry} />
      ) : (
        <Empty>No runs yet.</Empty>
      )}
    </Section>
  )
}
