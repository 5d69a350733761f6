// Where the setup of this workspace stands, and how to go on with it.
import { Navigate } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { RunPrompts } from '../../conversation/prompts/RunPrompts.tsx'
import { useCompanyDocument } from '../../data/company-docs.data.ts'
import { useDecisionQueue } from '../../data/decisions.data.ts'
import type { MissionDetail } from '../../data/initiative-room.model.ts'
import { useMission } from '../../data/initiatives.data.ts'
import { useWorkspaceSetup } from '../../data/workspace-setup.data.ts'
import { useLeadOnFromGone } from '../../lib/scope.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { WorkspaceSetupPanel } from '../initiatives/embed.ts'
import { LibraryPane } from '../library/embed.ts'
import { ByHand } from './ByHand.tsx'
import { useFinishSetup } from './finish-setup.ts'
import { useCorrection, useOwnWords } from './own-words.ts'
import { StandardAgents } from './StandardAgents.tsx'
import styles from './setup.module.css'

export const WorkspaceSetup = () => (
  <div className={styles.own}>
    <Setup />
  </div>
)

function Setup() {
  const workspace = useWorkspace()
  const setup = useWorkspaceSetup()
  const talk = useMission(setup.data?.intakeId)
  const error = setup.error ?? talk.error
  if (error) return <Failed error={error} retry={() => Promise.all([setup.retry(), talk.retry()])} />
  if (!workspace || setup.loading || talk.loading)
    return <LoadingIndicator label="Loading workspace setup…" />

  const { mission } = talk
  const name = workspace.workspaceName
  if (workspace.setupComplete)
    return (
      <div className={styles.page}>
        <PageTitle title={`${name} is set up`} />
        <Section label="What comes next">
          <p>Every agent now knows the company. Say what should happen, and follow it to the end.</p>
          <div className={styles.action}>
            <LinkButton variant="primary" to="/initiatives/new">
              Start an initiative
            </LinkButton>
          </div>
        </Section>
        <Knowledge />
        {mission && <SetupWork talk={mission} />}
        <StandardAgents />
        <Section label="The setup conversation">
          <div className={styles.action}>
            {mission ? (
              <LinkButton to={`/initiatives/${mission.id}`}>Open the conversation</LinkButton>
            ) : (
              <LinkButton to="/connect">Let an agent get to know the company</LinkButton>
            )}
          </div>
        </Section>
      </div>
    )
  if (!mission || mission.closed) return <Navigate to="/connect" replace />
  return (
    <div className={styles.page}>
      <PageTitle title={`Set up ${name}`} />
      <Section label="The conversation">
        <p>{stateOf(mission)}</p>
        <RunPrompts prompts={mission.pendingPrompts} />
        <BuildPrompts />
        <div className={styles.action}>
          <LinkButton variant="primary" to={`/initiatives/${mission.id}`}>
            Continue the conversation
          </LinkButton>
        </div>
      </Section>
      <Knowledge unfinished />
      <SetupWork talk={mission} />
      <StandardAgents />
    </div>
  )
}

function stateOf({ pendingPrompts, runStatus, latestFailure }: MissionDetail): string {
  if (pendingPrompts.length > 0) return 'The agent has a question for you.'
  if (runStatus === 'Running' || runStatus === 'Queued') return 'The agent is getting to know the company.'
  if (latestFailure) return `The agent stopped: ${latestFailure.message}`
  return 'The agent has answered and waits for you.'
}

/** Builds of this setup ask here as well: Decisions opens only after it. */
const BuildPrompts = () =>
  useDecisionQueue().prompts.map(
    prompt =>
      prompt.build && (
        <div key={prompt.id}>
          <p>{prompt.build.title}</p>
          <RunPrompts prompts={[prompt]} />
        </div>
      ),
  )

/** What every agent is told of the company; as soon as there is something, the founder may be content with it. */
function Knowledge({ unfinished = false }: { unfinished?: boolean }) {
  const { document, loading, error, retry } = useCompanyDocument()
  const hasOwnWords = useOwnWords().value !== null
  if (error) return <Failed error={error} retry={retry} />
  if (loading) return null
  return (
    <>
      {document && (
        <Section label="What agents know">
          {unfinished ? (
            <Review id={document.id} />
          ) : (
            <>
              <p>You can change it in the Library at any time.</p>
              <div className={styles.action}>
                <LinkButton to={`/artifacts/${encodeURIComponent(document.id)}`}>Company document</LinkButton>
              </div>
            </>
          )}
        </Section>
      )}
      {(document ? hasOwnWords : unfinished) && <ByHand documentId={document?.id} />}
    </>
  )
}

/** What is still open in a field is saved first: agents work by what is on record. */
function Review({ id }: { id: string }) {
  const correction = useCorrection(id)
  const { finish, finishing, error } = useFinishSetup()
  const leadOn = useLeadOnFromGone()
  async function end() {
    const goOn = leadOn()
    if (!(await correction.saveAll())) return
    if (await finish()) goOn('/initiatives/new')
  }
  return (
    <>
      <p>The agent wrote down what it learned. Correct what is wrong; once it is right you can go on.</p>
      <div className={styles.document}>
        <LibraryPane id={id} />
      </div>
      <div className={styles.action}>
        <Button busy={finishing || correction.saving} busyLabel="Saving…" onClick={end}>
          Finish setup
        </Button>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </>
  )
}

/** Builds that would connect what the company has of its own. */
const SetupWork = ({ talk: { id, setupWork, closed } }: { talk: MissionDetail }) =>
  setupWork > 0 && (
    <Section label="Builds for this setup">
      <WorkspaceSetupPanel conversationId={id} setupWork={setupWork} closed={closed} />
    </Section>
  )
