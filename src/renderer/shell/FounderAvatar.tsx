import { authClient } from '../lib/auth-client.ts'
import styles from './TitleBar.module.css'

export function founderInitials(name: string | null | undefined, email: string): string {
  const [first, second] = (name ?? '').trim().split(/\s+/)
  const letters =
    first && second ? [...first][0]! + [...second][0]! : [...(first || email)].slice(0, 2).join('')
  return letters.toUpperCase()
}

export function FounderAvatar() {
  const user = authClient.useSession().data?.user
  if (!user) return null
  const title = user.name ? `${user.name} · ${user.email}` : user.email
  return (
    <span role="img" className={styles.avatar} title={title} aria-label={title}>
      {founderInitials(user.name, user.email)}
    </span>
  )
}
