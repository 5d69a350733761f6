import type { PostIssue } from '@quorvane/api-server'
import type { SocialAccount } from '@quorvane/operating-contracts'
import { postLimit, socialPlatformName } from '@quorvane/operating-contracts'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Switch } from '../../components/Switch.tsx'
import { displayCase } from '../../lib/display-case.ts'
import styles from './composer.module.css'
import { type PostDraft, withAccount } from './post-draft.ts'

const SWITCHES: Record<string, [setting: string, label: string][]> = {
  instagram: [
    ['shareToFeed', 'Share to feed'],
    ['isAiGenerated', 'AI-generated'],
  ],
  tiktok: [
    ['allowComment', 'Allow comments'],
    ['allowDuet', 'Allow duets'],
    ['allowStitch', 'Allow stitches'],
    ['isAiGenerated', 'AI-generated'],
    ['contentPreviewConfirmed', 'Preview confirmed'],
    ['expressConsentGiven', 'Consent to post'],
  ],
}

interface PostAccountsProps {
  accounts: SocialAccount[]
  draft: PostDraft
  /** What the server found wrong with the last proposal. */
  refused: PostIssue[]
  onChange(part: Partial<PostDraft>): void
}

/** Where a post goes, and what is said differently there. */
export const PostAccounts = ({ accounts, draft, refused, onChange }: PostAccountsProps) => (
  <Section label="Accounts">
    <ul className={styles.accounts}>
      {accounts.map(account => {
        const { id, label, platform } = account
        const own = draft.destinations[id]
        return (
          <li key={id}>
            <div className={styles.setting}>
              <span>
                {label} · {socialPlatformName(platform)}
                {postLimit(account) && <small>{postLimit(account)}</small>}
              </span>
              <Switch
                ariaLabel={`Post to ${label}`}
                checked={own !== undefined}
                onChange={next => onChange(withAccount(draft, account, next))}
              />
            </div>
            {refused.map(
              ({ accountId, message }) => accountId === id && <Failed key={message} error={message} />,
            )}
            {own && (
              <OwnWords
                account={account}
                own={own}
                text={draft.text}
                onChange={next => onChange({ destinations: { ...draft.destinations, [id]: next } })}
              />
            )}
          </li>
        )
      })}
    </ul>
  </Section>
)
type Own = PostDraft['destinations'][string]

function OwnWords({
  account: { label, platform, privacyLevels },
  own,
  text,
  onChange,
}: {
  account: SocialAccount
  own: Own
  text: string
  onChange(own: Own): void
}) {
  const set = (setting: string, value: string | boolean) =>
    onChange({ ...own, settings: { ...own.settings, [setting]: value } })
  return (
    <div className={styles.own}>
      <TextArea
        label={`Caption for ${label}`}
        rows={2}
        placeholder={text}
        value={own.caption ?? ''}
        onChange={({ target }) => onChange({ ...own, caption: target.value || null })}
      />
      {platform === 'tiktok' && (
        <SelectField
          label="TikTok privacy"
          value={String(own.settings.privacyLevel ?? '')}
          options={privacyLevels.map(value => ({ value, label: displayCase(value.replaceAll('_', ' ')) }))}
          onChange={value => set('privacyLevel', value)}
        />
      )}
      {(SWITCHES[platform] ?? []).map(([setting, name]) => (
        <div key={setting} className={styles.setting}>
          {name}
          <Switch
            ariaLabel={`${name} for ${label}`}
            checked={own.settings[setting] === true}
            onChange={next => set(setting, next)}
          />
        </div>
      ))}
    </div>
  )
}
