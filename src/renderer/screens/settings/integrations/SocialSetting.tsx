import { isPublishable, socialPlatformName } from '@quorvane/operating-contracts'
import { Setting } from '../../../components/layout/SettingList.tsx'
import { useSocialAccounts } from '../../../data/social.data.ts'

/** Where the company's posts can go, when the tool server publishes them. */
export function SocialSetting() {
  const { state } = useSocialAccounts()
  if (!state?.connected) return null
  const named = state.accounts.map(
    account =>
      `${account.label} on ${socialPlatformName(account.platform)}${isPublishable(account) ? '' : ' (can’t publish now)'}`,
  )
  return <Setting label="Social accounts" note={named.join(', ') || 'None yet'} />
}
