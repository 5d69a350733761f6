import { type FormEvent, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '../components/Button.tsx'
import { TextField } from '../components/fields/TextField.tsx'
import { useNativeRuntimes } from '../data/runtimes.data.ts'
import { runtimeLine } from '../data/runtimes.model.ts'
import { rememberWebsite } from '../data/sources-draft.ts'
import { useWorkspaceActions } from '../data/workspaces.data.ts'
import { authClient } from '../lib/auth-client.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useScope } from '../lib/scope.ts'
import { useSignOut } from '../lib/sign-out.ts'
import { useWorkspaceSwitcher } from '../lib/workspace.tsx'
import styles from './GatePage.module.css'
import { Brand, GatePage } from './GatePage.tsx'
import { LogoChoice } from './LogoChoice.tsx'
import { useProposedCompany } from './proposed-company.ts'

/** Also where an account without any workspace lands. */
export function CreateWorkspace() {
  const { all, switchTo } = useWorkspaceSwitcher()
  const { create, creating } = useWorkspaceActions()
  const company = useProposedCompany()
  const account = authClient.useSession().data?.user
  const { data: runtimes, loading: probing, error: unreached } = useNativeRuntimes()
  const [logo, setLogo] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const navigate = useNavigate()
  const opened = useLocation()
  const isHere = useScope()
  const { signOut, leaving, failure } = useSignOut()

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (creating) return
    const name = company.name.trim()
    // What the website says is proposed; the founder creates it with the next press.
    if (!name) return void company.read()
    setError(null)
    const stillHere = isHere()
    try {
      const { id, slug } = await create(name, logo ?? company.logo)
      if (company.website && account) rememberWebsite(account.id, id, company.website)
      // With the first one this page ends by itself.
      if (all.length && !stillHere()) return
      switchTo(slug)
      navigate('/', { replace: true })
    } catch (cause) {
      setError(apiErrorMessage(cause))
    }
  }

  return (
    <GatePage>
      <Brand />
      <h1>New workspace</h1>
      <form className={styles.form} onSubmit={submit}>
        <p className={styles.text}>
          One workspace holds one company: its work, its documents and its agents.
        </p>
        {account && all.length === 0 && (
          <p className={styles.text}>
            <b>{account.email}</b> has none yet. If yours is missing, sign out and come back with the address
            that it belongs to.
          </p>
        )}
        <TextField
          label="Company name"
          scale="large"
          autoFocus
          value={company.name}
          error={error ?? failure}
          onChange={event => company.setName(event.target.value)}
        />
        <TextField
          label="Website · optional"
          scale="large"
          placeholder="example.com"
          hint="The name and the logo can come from there."
          value={company.typed}
          error={company.error}
          onChange={event => company.setWebsite(event.target.value)}
          onBlur={company.read}
        />
        <LogoChoice name={company.name} found={company.logo} chosen={logo} onChoose={setLogo} />
        <div className={styles.row}>
          <Button
            type="submit"
            variant="primary"
            size="large"
            disabled={!company.name.trim() && !company.website}
            busy={creating || (company.reading && !company.name.trim())}
            busyLabel={creating ? 'Creating…' : 'Reading…'}
          >
            Create workspace
          </Button>
          {all.length > 0 ? (
            <Button
              variant="quiet"
              size="large"
              onClick={() => (opened.key === 'default' ? navigate('/') : navigate(-1))}
            >
              Cancel
            </Button>
          ) : (
            <Button variant="quiet" size="large" onClick={signOut} busy={leaving}>
              Sign out
            </Button>
          )}
        </div>
        <p className={styles.note}>{runtimeLine(runtimes, probing, unreached)}</p>
      </form>
    </GatePage>
  )
}
