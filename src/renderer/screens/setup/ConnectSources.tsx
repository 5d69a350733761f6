// Before the first talk with an agent: what it may read of the company. Whoever has no agent tool sets up by hand.
import { X } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { FolderPathDialog } from '../../components/FolderPathDialog.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Section } from '../../components/Section.tsx'
import { useNativeRuntimes } from '../../data/runtimes.data.ts'
import { isOffline } from '../../data/runtimes.model.ts'
import { useSourcesDraft } from '../../data/sources-draft.ts'
import { pickWorkingDirectory } from '../../data/working-directory.ts'
import { useWorkspaceSettings } from '../../data/workspace-settings.data.ts'
import { useWorkspaceActions } from '../../data/workspaces.data.ts'
import { companyBridge } from '../../lib/desktop.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useLeadOnFromGone } from '../../lib/scope.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { Integrations } from '../settings/integrations/embed.ts'
import { AgentTool } from './AgentTool.tsx'
import { ByHand } from './ByHand.tsx'
import styles from './setup.module.css'

export function ConnectSources() {
  const workspace = useWorkspace()
  const runtimes = useNativeRuntimes()
  if (runtimes.loading) return <LoadingIndicator label="Checking native runtimes…" />
  // What is known of a company already isn't asked for again.
  const unfinished = !workspace?.setupComplete
  const ready = Boolean(runtimes.data?.default) && !isOffline(runtimes.data)
  return (
    <div className={styles.page}>
      <PageTitle
        title={`Set up ${workspace?.workspaceName ?? 'this workspace'}`}
        sub={unfinished && 'What you say here is what every agent starts from.'}
      />
      {ready && <Connect runtimes={runtimes} />}
      {ready && <CompanyData />}
      {/* In one place for both: whoever writes there goes on writing when the device answers. */}
      {unfinished && <ByHand alone={!ready} />}
      {!ready && (
        <Section label={`${unfinished ? 'Or let' : 'Let'} an agent get to know the company`}>
          <AgentTool runtimes={runtimes} />
        </Section>
      )}
    </div>
  )
}

function Connect({ runtimes }: { runtimes: ReturnType<typeof useNativeRuntimes> }) {
  const workspace = useWorkspace()
  const leadOn = useLeadOnFromGone()
  const { startSetup, startingSetup } = useWorkspaceActions()
  const sources = useSourcesDraft()
  const { website = '' } = sources.value ?? {}
  const folders = useFolders(sources)
  const [error, setError] = useState<string | null>(null)

  async function start(event: FormEvent) {
    event.preventDefault()
    if (!workspace || startingSetup) return
    setError(null)
    const goOn = leadOn()
    const sent = sources.capture()
    try {
      const connected = { ...(website.trim() && { website }), workingDirectories: folders.chosen }
      const intake = await startSetup(workspace.workspaceSlug, connected)
      sent.clearIfUnchanged()
      goOn(`/initiatives/${intake}`)
    } catch (cause) {
      setError(failureMessage(cause, 'Setup could not start. Try again.'))
    }
  }

  return (
    <Section label="Let an agent get to know the company">
      <form className={styles.form} onSubmit={start}>
        <p>
          It reads what you name here, asks a few questions and writes down what every later agent should
          know. You can leave at any time and come back.
        </p>
        <TextField
          label="Website · optional"
          placeholder="example.com"
          value={website}
          onChange={event => sources.write({ ...sources.value, website: event.target.value })}
        />
        <Folders {...folders} />
        <div className={styles.action}>
          <Button type="submit" variant="primary" busy={startingSetup} busyLabel="Starting…">
            Start intake
          </Button>
          <AgentTool runtimes={runtimes} />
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

/** Numbers and customers' words that are in other systems; Settings can't be reached before the setup is finished. */
const CompanyData = () => (
  <Section label="Data it may read · optional">
    <Integrations route="/connect" only={['company-mcp', 'gmail', 'posthog']} />
  </Section>
)

/** The workspace's folders, and those that the founder adds here. */
function useFolders(sources: ReturnType<typeof useSourcesDraft>) {
  const known = useWorkspaceSettings().data?.workingDirectories
  const [error, setError] = useState<string | null>(null)
  const chosen = sources.value?.folders ?? known ?? []
  const choose = (folders: string[]) => sources.write({ ...sources.value, folders })
  const add = (folder: string) => choose([...new Set([...chosen, folder])])
  return {
    chosen,
    error,
    add,
    async browse() {
      setError(null)
      try {
        const folder = await pickWorkingDirectory()
        if (folder) add(folder)
      } catch (cause) {
        setError(failureMessage(cause, 'Could not choose a folder.'))
      }
    },
    remove: (folder: string) => choose(chosen.filter(one => one !== folder)),
  }
}

function Folders({ chosen, error, add, browse, remove }: ReturnType<typeof useFolders>) {
  const [isTyping, setTyping] = useState(false)
  return (
    <SettingList>
      <Setting
        label="Folders · optional"
        note="Code, documents or notes. Agents on this device work there."
        failure={error}
      >
        <Button onClick={companyBridge() ? browse : () => setTyping(true)}>Add a folder…</Button>
      </Setting>
      {chosen.map(folder => (
        <Setting key={folder} label={folder}>
          <IconButton label={`Leave out ${folder}`} onClick={() => remove(folder)}>
            <X size={14} aria-hidden="true" />
          </IconButton>
        </Setting>
      ))}
      {isTyping && <FolderPathDialog onChosen={add} onClose={() => setTyping(false)} />}
    </SettingList>
  )
}
