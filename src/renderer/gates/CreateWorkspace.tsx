import { type FormEvent, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '../components/Button.tsx'
import { TextField } from '../components/fields/TextField.tsx'
import { useWorkspaceActions } from '../data/workspaces.data.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useScope } from '../lib/scope.ts'
import { useSignOut } from '../lib/sign-out.ts'
import { useWorkspaceSwitcher } from '../lib/workspace.tsx'
import styles from './GatePage.module.css'
import { Brand, GatePage } from './GatePage.tsx'

/** Also where an account without any workspace lands. */
export function CreateWorkspace() {
  const { all, switchTo } = useWorkspaceSwitcher()
  const { create, creating } = useWorkspaceActions()
  const [name, setName] = useState('')
  const [error, setError] = useState<string | null>(null)
  const navigate = useNavigate()
  const opened = useLocation()
  const isHere = useScope()
  const { signOut, leaving, failure } = useSignOut()

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!name.trim() || creating) return
    setError(null)
    const stillHere = isHere()
    try {
      const { slug } = await create(name.trim(), null)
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
        <TextField
          label="Company name"
          scale="large"
          autoFocus
          value={name}
          error={error ?? failure}
          onChange={event => setName(event.target.value)}
        />
        <div className={styles.row}>
          <Button
            type="submit"
            variant="primary"
            size="large"
            disabled={!name.trim()}
            busy={creating}
            busyLabel="Creating…"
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
      </form>
    </GatePage>
  )
}
