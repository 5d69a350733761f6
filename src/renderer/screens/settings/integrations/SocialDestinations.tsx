import {
  isPublishable,
  SOCIAL_PLATFORM_NAMES,
  type SocialAccount,
  type SocialPlatform,
  socialPlatformName,
} from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { Switch } from '../../../components/Switch.tsx'
import { useSocialAccountActions, useSocialAccounts, useSocialProfiles } from '../../../data/social.data.ts'
import { useOnReturn } from '../../../lib/on-return.ts'
import styles from './integrations.module.css'

const PLATFORMS = Object.keys(SOCIAL_PLATFORM_NAMES) as SocialPlatform[]

/** The network accounts of the company: signed in to at the service's own pages, chosen here. */
export function SocialDestinations({ connectionId }: { connectionId: string }) {
  const { state } = useSocialAccounts()
  const { profiles, error: unread } = useSocialProfiles(connectionId)
  const { busy, error, save, setProfile, refreshAccounts, connect } = useSocialAccountActions(connectionId)
  const [signIn, setSignIn] = useState<{ platform: SocialPlatform; url: string; before: number } | null>(null)
  const [replacing, setReplacing] = useState(false)

  useOnReturn(signIn !== null, refreshAccounts)

  if (!state?.connected) return null
  const { accounts, selectedIds, profileId, revision } = state

  async function begin(platform: SocialPlatform) {
    setReplacing(false)
    const url = await connect(platform)
    if (!url) return
    setSignIn({ platform, url, before: accounts.length })
    window.open(url, '_blank', 'noopener')
  }
  function choose(id: string, isChosen: boolean) {
    const others = selectedIds.filter(one => one !== id)
    save(revision!, isChosen ? [...others, id] : others)
  }
  const hasTikTok = accounts.some(({ platform }) => platform === 'tiktok')
  return (
    <>
      {(profiles.length > 1 || !profileId) && (
        <SelectField
          label="Zernio profile"
          hint="Its accounts are this company’s."
          value={profileId ?? ''}
          options={profiles.map(({ id, name }) => ({ value: id, label: name }))}
          disabled={busy}
          onChange={setProfile}
        />
      )}
      {(error ?? unread) && <Failed error={(error ?? unread)!} />}
      {profileId && (
        <Section
          label="Publish to"
          right={
            <Button size="small" busy={busy} onClick={() => refreshAccounts()}>
              Look again
            </Button>
          }
        >
          {accounts.length > 0 ? (
            <SettingList>
              {accounts.map(account => (
                <Setting
                  key={account.id}
                  label={`${account.label} · ${socialPlatformName(account.platform)}`}
                  note={standing(account, selectedIds.includes(account.id))}
                >
                  {account.status === 'active' ? (
                    !isPublishable(account) && <Chip tone="amb">Can’t publish</Chip>
                  ) : (
                    <Button
                      size="small"
                      disabled={busy}
                      onClick={() => void begin(account.platform as SocialPlatform)}
                    >
                      Reconnect
                    </Button>
                  )}
                  <Switch
                    ariaLabel={`Publish to ${account.label}`}
                    checked={selectedIds.includes(account.id)}
                    disabled={busy}
                    onChange={next => choose(account.id, next)}
                  />
                </Setting>
              ))}
            </SettingList>
          ) : (
            <p className={styles.quiet}>No account yet. Sign in to your first network below.</p>
          )}
        </Section>
      )}
      {profileId && (
        <Section label="Add an account">
          <div className={styles.networks}>
            {PLATFORMS.map(platform => (
              <Button
                key={platform}
                size="small"
                disabled={busy}
                onClick={() =>
                  platform === 'tiktok' && hasTikTok ? setReplacing(true) : void begin(platform)
                }
              >
                {socialPlatformName(platform)}
              </Button>
            ))}
          </div>
          {signIn?.before === accounts.length && (
            <Notice
              actions={
                <a href={signIn.url} target="_blank" rel="noopener noreferrer" className={styles.link}>
                  Open the page
                </a>
              }
            >
              Sign in to {socialPlatformName(signIn.platform)} in your browser. Your accounts are read again
              when you come back here.
            </Notice>
          )}
        </Section>
      )}
      {replacing && (
        <ConfirmDialog
          title="Sign in to TikTok again?"
          description="Zernio keeps one TikTok account for a company. Signing in with another one deletes what it recorded of the former one."
          confirmLabel="Sign in"
          onConfirm={() => void begin('tiktok')}
          onClose={() => setReplacing(false)}
        />
      )}
    </>
  )
}

/** What a network won't do with this account, before anybody writes for it. */
function standing({ status, platform, privacyLevels }: SocialAccount, isChosen: boolean): string | undefined {
  if (status !== 'active') return 'The network signed it out, so nothing can be published there.'
  if (!isChosen) return 'Switched off. What is scheduled there already still goes out: cancel it in Growth.'
  if (platform === 'tiktok' && privacyLevels.length === 1) return 'Publishes videos for everyone only.'
  return undefined
}
