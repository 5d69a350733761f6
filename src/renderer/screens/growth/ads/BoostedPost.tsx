/*
 * Shows the text of the post named in the address, and the account chosen in the composer's form.
 * It reads both on each render, so another account brings its own caption.
 */
import { socialPlatformName } from '@quorvane/operating-contracts'
import { useSearchParams } from 'react-router'
import { Section } from '../../../components/Section.tsx'
import { useSocialPost } from '../../../data/social.data.ts'
import type { AdComposerState } from './ad-composer.ts'
import styles from './ads.module.css'

/** What is promoted, and on which account. */
export function BoostedPost({ accounts, form }: AdComposerState) {
  const [parameters] = useSearchParams()
  const { post, error } = useSocialPost(parameters.get('post') ?? '')
  const account = accounts.find(({ id }) => id === form.accountId)
  // A caption written for this account wins over the post's general text. Only a missing caption
  // falls back; an empty one is shown as it is.
  const there = post?.intent.destinations.find(({ accountId }) => accountId === form.accountId)
  return (
    <Section label="Post">
      {error && <p className={styles.critical}>{error}</p>}
      <p className={styles.post}>{there?.caption ?? post?.intent.text}</p>
      {account && (
        <p className={styles.heading}>
          {account.label} · {socialPlatformName(account.platform)}
        </p>
      )}
    </Section>
  )
}
