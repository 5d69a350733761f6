// From an empty workspace to one that agents know: by a talk with an agent, or in the founder's own words.
import { type FormEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Section } from '../../components/Section.tsx'
import { useNativeRuntimes } from '../../data/runtimes.data.ts'
import { runtimeLine } from '../../data/runtimes.model.ts'
import { useWorkspaceSetup } from '../../data/workspace-setup.data.ts'
import { useWorkspaceActions } from '../../data/workspaces.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { type CompanyWords, profileOf, QUESTIONS } from './company-words.ts'
import styles from './WorkspaceSetup.module.css'

export const WorkspaceSetup = () => (
  <div className={styles.page}>
    <PageTitle title="Set up this workspace" />
    <Talk />
    <ByHand />
  </div>
)

/** Can be left at any time: the conversation stays, and goes on from here. */
function Talk() {
  const workspace = useWorkspace()
  const navigate = useNavigate()
  const runtimes = useNativeRuntimes()
  const setup = useWorkspaceSetup()
  const { startSetup, startingSetup } = useWorkspaceActions()
  const [error, setError] = useState<string | null>(null)
  const isReady = Boolean(runtimes.data?.default) && runtimes.data?.availability !== 'offline'

  async function start() {
    if (!workspace) return
    setError(null)
    try {
      navigate(`/initiatives/${await startSetup(workspace.workspaceSlug)}`)
    } catch (cause) {
      setError(failureMessage(cause, 'Setup could not start. Try again.'))
    }
  }

  return (
    <Section label="Talk it through">
      <p>
        An agent reads your website and folders, asks what it can’t find, and writes down what every later
        agent should know. It takes a few minutes, and you can leave and come back.
      </p>
      <div className={styles.action}>
        <Button
          variant="primary"
          disabled={!isReady}
          busy={startingSetup}
          busyLabel="Starting…"
          onClick={start}
        >
          {setup.data ? 'Continue the conversation' : 'Start the conversation'}
        </Button>
        <span>{runtimeLine(runtimes.data, runtimes.loading, runtimes.error)}</span>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </Section>
  )
}

function ByHand() {
  const workspace = useWorkspace()
  const navigate = useNavigate()
  const { finishSetup, finishingSetup } = useWorkspaceActions()
  const [words, setWords] = useState<CompanyWords>({})
  const [error, setError] = useState<string | null>(null)

  async function finish(event: FormEvent) {
    event.preventDefault()
    if (!workspace || finishingSetup) return
    setError(null)
    try {
      await finishSetup(workspace.workspaceSlug, profileOf(words))
      navigate('/initiatives/new')
    } catch (cause) {
      setError(failureMessage(cause, 'Setup could not be saved. Try again.'))
    }
  }

  return (
    <Section label="Or say it in your own words">
      <form className={styles.form} onSubmit={finish}>
        {QUESTIONS.map(({ id, label, ...question }) => (
          <TextArea
            key={id}
            label={label}
            hint={'hint' in question ? question.hint : undefined}
            value={words[id] ?? ''}
            onChange={event => setWords({ ...words, [id]: event.target.value })}
          />
        ))}
        <div className={styles.action}>
          <Button type="submit" disabled={!words.offer?.trim()} busy={finishingSetup} busyLabel="Saving…">
            Finish setup
          </Button>
          <span>You can change all of this later in the Library.</span>
        </div>
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
      </form>
    </Section>
  )
}
