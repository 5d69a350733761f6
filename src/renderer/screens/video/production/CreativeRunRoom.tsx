import type { CreativeRun } from '@quorvane/api-server'
import { money } from '@quorvane/operating-contracts'
import { Download, Pause, Play } from 'lucide-react'
import { useState } from 'react'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Room } from '../../../components/layout/Room.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { useNewsPlace } from '../../../components/news-place.ts'
import { PageTitle } from '../../../components/PageTitle.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { useCreativePolicy } from '../../../data/creative.data.ts'
import {
  type CreativeRunActions,
  useCreativeRun,
  useCreativeRunActions,
} from '../../../data/creative-runs.data.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { mediaSrc } from '../../../lib/media-files.ts'
import { downloadVideoFile } from '../../../lib/save-file.ts'
import { MaybeMade } from '../../creative/embed.ts'
import { FilmPosts } from '../../growth/embed.ts'
import { loadVideoMedia } from '../export/media-files.ts'
import { CandidateReview } from './CandidateReview.tsx'
import { OWNER_REVIEW, ownerReviewOf } from './owner-review.ts'
import { PaidRequests } from './PaidRequests.tsx'
import styles from './production.module.css'
import { RunAllowance } from './RunAllowance.tsx'
import { RunWords } from './RunWords.tsx'

type State = CreativeRun['state']
const WORKING: State[] = ['planning', 'generating', 'rendering', 'reviewing']
const RESUMABLE: State[] = ['paused', 'needs_attention', 'planning', 'reviewing']
const LINES: Partial<Record<State, string>> = {
  paused: 'Production is paused.',
  awaiting_approval: 'A generation request is waiting for approval.',
  generating: 'Generation is in progress.',
  rendering: 'The final cut is rendering.',
  ready: 'The final cut is ready.',
}

/** One production: where it stands, what it cost, and what needs the founder. */
export function CreativeRunRoom({ runId }: { runId: string }) {
  const { run, loading, error, retry } = useCreativeRun(runId)
  if (loading) return <LoadingIndicator label="Loading creative run…" />
  if (!run)
    return (
      <div className={styles.missing}>
        <PageTitle title="Creative run" />
        <Failed error={error ?? 'This creative run is unavailable in this workspace.'} retry={retry} />
        <LinkButton to="/video">Back to Video</LinkButton>
      </div>
    )
  return <OpenRun run={run} />
}

function OpenRun({ run }: { run: CreativeRun }) {
  const { policy, error: policyError, retry } = useCreativePolicy()
  const actions = useCreativeRunActions()
  const { id, revision, state, brief } = run
  const cut = run.renders.find(render => render.id === run.selectedRenderId && render.status === 'ready')
  return (
    <Room
      streamLabel="Production"
      bar={
        <TopBar
          back={{ to: '/video', label: 'Video' }}
          title={brief.title || 'Creative run'}
          right={
            <>
              {RESUMABLE.includes(state) && (
                <Button disabled={actions.busy} onClick={() => actions.resume(id, revision).catch(() => {})}>
                  <Play aria-hidden="true" /> Resume production
                </Button>
              )}
              {WORKING.includes(state) && (
                <Button disabled={actions.busy} onClick={() => actions.stop(id, revision).catch(() => {})}>
                  <Pause aria-hidden="true" /> Pause run
                </Button>
              )}
              {state === 'ready' && cut?.mediaId && (
                <LinkButton variant="primary" to={`/growth/posts/new?runId=${encodeURIComponent(id)}`}>
                  Post this cut
                </LinkButton>
              )}
            </>
          }
        />
      }
    >
      <div className={styles.run}>
        <Status run={run} cutId={cut?.mediaId ?? null} hasCut={Boolean(cut)} actions={actions} />
        {run.lastError && <Failed error={run.lastError} />}
        {policyError && <Failed error="Creative approval settings are unavailable." retry={retry} />}
        {run.unconfirmed.map(({ executionId, title, error }) => (
          <MaybeMade key={executionId} executionId={executionId}>
            <b>{title}</b>
            <p>{error ?? 'fal has not confirmed this video. Look into your fal request history.'}</p>
          </MaybeMade>
        ))}
        <PaidRequests run={run} policy={policy} actions={actions} />
        <RunAllowance key={policy?.revision} run={run} policy={policy} actions={actions} />
        <CandidateReview run={run} policyMode={policy?.mode ?? 'per_generation'} actions={actions} />
      </div>
    </Room>
  )
}

function Status(props: {
  run: CreativeRun
  hasCut: boolean
  cutId: string | null
  actions: CreativeRunActions
}) {
  const { run, hasCut, cutId, actions } = props
  const { brief, costs } = run
  const words = run.nextAction ?? LINES[run.state] ?? 'Review the saved work and choose the next step.'
  const [downloading, setDownloading] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  async function download() {
    if (!cutId) return
    setDownloading(true)
    setFailure(null)
    try {
      downloadVideoFile(await loadVideoMedia(cutId), `${brief.title || 'Quorvane video'}.mp4`)
    } catch (cause) {
      setFailure(failureMessage(cause, 'Download failed. Retry the saved cut.'))
    } finally {
      setDownloading(false)
    }
  }
  return (
    <section aria-label="Production status" className={styles.status}>
      {cutId ? (
        // biome-ignore lint/a11y/useMediaCaption: its captions are in the picture
        <video src={mediaSrc(cutId)} controls playsInline preload="metadata" aria-label="Saved final cut" />
      ) : (
        <p className={styles.noCut}>No final cut yet.</p>
      )}
      <div ref={useNewsPlace()}>
        <h2>{hasCut ? 'Saved final cut' : 'Production status'}</h2>
        <p>
          <RunWords state={run.state}>
            {run.state === 'needs_attention' && ownerReviewOf(run) ? (
              // It stands below all candidates.
              <button
                type="button"
                className={styles.toReview}
                onClick={() => document.getElementById(OWNER_REVIEW)?.scrollIntoView({ block: 'center' })}
              >
                {words}
              </button>
            ) : (
              words
            )}
          </RunWords>
        </p>
        <FilmPosts mediaId={cutId ?? undefined} />
        {/* Once the work goes on, what it waited for is past. */}
        {run.lastReply && !WORKING.includes(run.state) && <MarkdownLite md={run.lastReply} />}
        <p className={styles.quiet}>
          For {brief.audience}. {brief.message}
        </p>
        <Facts>
          <Fact label="Committed estimate">{money(costs.accountedCents, 'USD')}</Fact>
          <Fact label="Reserved, including uncertain work">{money(costs.reservedCents, 'USD')}</Fact>
          <Fact label="Provider usage reported">
            {costs.actualCents === null ? 'Not fully reported' : money(costs.actualCents, 'USD')}
          </Fact>
        </Facts>
        {cutId && (
          <Button busy={downloading} busyLabel="Downloading…" onClick={() => void download()}>
            <Download aria-hidden="true" /> Download saved MP4
          </Button>
        )}
        {(actions.error ?? failure) && (
          <p role="alert" className={styles.error}>
            {actions.error ?? failure}
          </p>
        )}
      </div>
    </section>
  )
}
