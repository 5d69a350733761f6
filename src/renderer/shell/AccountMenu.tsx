import { Button } from '../components/Button.tsx'
import { PopoverPanel } from '../components/PopoverPanel.tsx'
import { authClient } from '../lib/auth-client.ts'
import { useSignOut } from '../lib/sign-out.ts'
import styles from './TitleBar.module.css'

export function founderInitials(name: string | null | undefined, email: string): string {
  const [first, second] = (name ?? '').trim().split(/\s+/)
  const letters =
    first && second ? [...first][0]! + [...second][0]! : [...(first || email)].slice(0, 2).join('')
  return letters.toUpperCase()
}

/** Who is signed in, and the way out from wherever the founder stands, a locked workspace included. */
export function AccountMenu() {
  const user = authClient.useSession().data?.user
  const { signOut, leaving, failure } = useSignOut()
  if (!user) return null
  const title = user.name ? `${user.name} · ${user.email}` : user.email
  return (
    <PopoverPanel
      label="Account"
      className={styles.account}
      trigger={
        <button
          type="button"
          className={styles.avatar}
          title={title}
          aria-label={title}
          // A picture of the name, no words of its own.
          data-initials={founderInitials(user.name, user.email)}
        />
      }
    >
      <div>
        {user.name && <b>{user.name}</b>}
        <p>{user.email}</p>
      </div>
      {failure && <p role="alert">{failure}</p>}
      <Button onClick={signOut} busy={leaving}>
        Sign out
      </Button>
    </PopoverPanel>
  )
}
