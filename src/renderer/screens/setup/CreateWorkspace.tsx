import { type FormEvent, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { ProductMark } from '../../components/ProductMark.tsx'
import { useWorkspaceActions } from '../../data/workspaces.data.ts'
import { apiErrorMessage } from '../../lib/errors.ts'
import { useSignOut } from '../../lib/sign-out.ts'
import { useWorkspaceSwitcher } from '../../lib/workspace.tsx'
import styles from './CreateWorkspace.module.css'

/** Also where an account without any workspace lands. */
export function CreateWorkspace() {
  const { all, switchTo } = useWorkspaceSwitcher()
  const { create, creating } = useWorkspaceActions()
  const [name, setName] = useState('')
  const [error, setError] = useState<string | null>(null)
  const navigate = useNavigate()
  const opened = useLocation()
  const { signOut, leaving, failure } = useSignOut()

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!name.trim() || creating) return
    setError(null)
    try {
      const { slug } = await create(name.trim(), null)
      switchTo(slug)
      navigate('/', { replace: true })
    } catch (cause) {
      setError(apiErrorMessage(cause))
    }
  }

  return (
    <main className={styles.page}>
      <form className={styles.form} onSubmit={submit}>
        <ProductMark size={32} />
        <h1>New workspace</h1>
        <p>One workspace holds one company: its work, its documents and its agents.</p>
        <TextField
          label="Company name"
          scale="large"
          autoFocus
          value={name}
          error={error ?? failure}
          onChange={event => setName(event.target.value)}
        />
        <div className={styles.buttons}>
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
    </main>
  )
}
