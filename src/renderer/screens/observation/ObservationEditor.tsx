import type { ObservationConfig } from '@quorvane/api-server'
import { cronOfChecks } from '@quorvane/operating-contracts'
import { useRef, useState } from 'react'
import { Link, useParams, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor, Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { Section } from '../../components/Section.tsx'
import { useAccountTimezone } from '../../data/account.data.ts'
import { compared } from '../../data/drafts/compared.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import { useObservation, useObservations } from '../../data/observations.data.ts'
import { useEverydayAgent } from '../../data/runtimes.data.ts'
import { useLeadOn } from '../../lib/scope.ts'
import styles from './editor/editor.module.css'
import { MeasureEditor } from './editor/MeasureEditor.tsx'
import { QuestionFields, ScheduleSide } from './editor/ObservationForm.tsx'
import { configOf, documentOf, joined, type ObservationDocument } from './editor/observation-document.ts'
import { inZone, measureAfter, missing, newConfig, withVersions } from './editor/observation-draft.ts'

const drafts = recordDrafts<ObservationDocument>('qv:observation')

export function ObservationEditor() {
  const { id } = useParams()
  const [query] = useSearchParams()
  const { data, loading, error, retry, workspaceSlug } = useObservation(id)
  const { timezone } = useAccountTimezone()
  const back = id
    ? { to: `/observe/${id}`, label: 'Back to observation' }
    : { to: '/observe', label: 'Back to Observe' }
  const title = id ? 'Edit observation' : 'New observation'
  const ended = data?.config.observation.status === 'ended'
  if (id && (!data || ended))
    return (
      <Room bar={<TopBar back={back} title={title} />}>
        {loading ? (
          <LoadingIndicator label="Loading observation…" />
        ) : (
          <>
            {ended ? (
              <p>This observation has ended.</p>
            ) : (
              <Failed error={error ?? 'Observation not found.'} />
            )}
            <Link to={ended ? back.to : '/observe'} className={styles.link}>
              {ended ? 'Back to observation' : 'Back to Observe'}
            </Link>
          </>
        )}
      </Room>
    )
  return (
    <OpenEditor
      key={`${workspaceSlug} ${id}`}
      id={id}
      title={title}
      back={back}
      saved={data?.config}
      retry={retry}
      draftId={id ?? `new ${query}`}
      start={() => newConfig(query.get('missionId'), query.get('metricId'))}
      timezone={id ? null : timezone}
    />
  )
}

interface OpenProps {
  id: string | undefined
  title: string
  back: { to: string; label: string }
  saved: ObservationConfig | undefined
  retry(): void
  draftId: string
  start(): ObservationConfig
  /** Of the account, for a new observation. */
  timezone: string | null
}

function OpenEditor({ id, title, back, saved, retry, draftId, start, timezone }: OpenProps) {
  const { data: list, error, save } = useObservations()
  const [first] = useState(() => documentOf(start()))
  const agent = useEverydayAgent()
  const editor = useRecordEditor<ObservationDocument, { id: string; document: ObservationDocument }>({
    drafts,
    draftId,
    record: id && saved ? { id, document: documentOf(saved) } : null,
    start: { ...first, ...agent },
    fallback: 'The observation could not be saved.',
    carry: joined,
    async save(document, requestId) {
      const { revision } = document
      const named = id ? { id, expectedRevision: revision } : { requestId }
      const answer = await save({ ...named, config: configOf(document) })
      return { id: answer.id, document: { ...document, revision: revision + 1 } }
    },
  })
  const { newer, saving, error: failure } = editor
  const form = useRef<HTMLFormElement>(null)
  const leadOn = useLeadOn()
  const config = withVersions(inZone(configOf(editor.document), timezone), list?.metricCatalog)
  const { observation } = config
  const { measures, status, missionId } = observation
  const lacks = missing(config)
  const isBlank = !config.name.trim() || !config.guidance.trim()
  const signals = list?.initiatives.find(one => one.id === missionId)?.signals ?? []

  const setDraft = (next: ObservationConfig) => editor.change(documentOf(next))

  async function saveAs(status: typeof observation.status) {
    const goOn = leadOn()
    const { revision: _, ...whole } = documentOf({
      ...config,
      cronExpression: cronOfChecks(observation.checkTime),
      observation: { ...observation, status },
    })
    const answer = await editor.save(whole)
    if (answer) goOn(`/observe/${answer.id}`)
    // Perhaps a newer one is there.
    else retry()
  }
  const setMeasures = (next: typeof measures) =>
    setDraft({ ...config, observation: { ...observation, measures: next } })

  return (
    <form
      ref={form}
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        void saveAs(id ? status : 'planned')
      }}
    >
      <Editor
        bar={
          <TopBar
            back={back}
            title={title}
            right={
              <>
                <LinkButton variant="quiet" to={id ? `/observe/${id}` : '/observe'} onClick={editor.discard}>
                  Cancel
                </LinkButton>
                <Button type="submit" disabled={isBlank || newer !== null} busy={saving} busyLabel="Saving…">
                  {id ? 'Save changes' : 'Save as planned'}
                </Button>
                {status === 'planned' && (
                  <Button
                    variant="primary"
                    data-tooltip={lacks.join(' ') || undefined}
                    disabled={saving || newer !== null || isBlank || lacks.length > 0}
                    onClick={() => form.current!.reportValidity() && saveAs('active')}
                  >
                    Start observing
                  </Button>
                )}
              </>
            }
          />
        }
        notices={
          newer ? (
            <RevisionConflict
              {...compared(newer)}
              busy={saving}
              onKeepMine={editor.keepMine}
              onTakeTheirs={editor.takeLatest}
            >
              This observation changed while you were editing. Your draft is still here.
            </RevisionConflict>
          ) : (
            (failure ?? error) && <Failed error={(failure ?? error)!} />
          )
        }
        side={<ScheduleSide config={config} list={list} onChange={setDraft} />}
      >
        <QuestionFields config={config} list={list} onChange={setDraft} />
        <Section
          label="Measures"
          name="Observation measures"
          right={
            <Button
              size="small"
              addsFields
              onClick={() => setMeasures([...measures, measureAfter(measures)])}
            >
              Add measure
            </Button>
          }
        >
          <div className={styles.measures}>
            {measures.map((measure, index) => (
              <MeasureEditor
                key={measure.id}
                measure={measure}
                index={index}
                catalog={list?.metricCatalog ?? []}
                signals={signals}
                cadence={observation.cadence}
                onChange={next => setMeasures(measures.map(one => (one.id === next.id ? next : one)))}
              />
            ))}
          </div>
        </Section>
        {lacks.length > 0 && (
          <div className={styles.lacks}>
            <h3>Before you start</h3>
            <ul>
              {lacks.map(item => (
                <li key={item}>{item}</li>
              ))}
            </ul>
          </div>
        )}
        <p className={styles.dim}>Edits apply to future checks.</p>
      </Editor>
    </form>
  )
}
