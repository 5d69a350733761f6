/*
 * Asks for permission to pay for ads from a social account, on a page that opens in the browser.
 * Once connect gives an address, the button turns into a link to it, and the caller's onReturn is
 * handed to useOnReturn.
 */
import { type SocialPlatform, socialPlatformName } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { useSocialAccountActions } from '../../../data/social.data.ts'
import { useOnReturn } from '../../../lib/on-return.ts'

interface AllowAdsProps {
  accountId: string
  platform: string
  connectionId: string
  onReturn(): void
}

/** An account that may post may not pay for ads yet: its network asks the founder once more. */
export function AllowAds({ accountId, platform, connectionId, onReturn }: AllowAdsProps) {
  const { busy, error, connect } = useSocialAccountActions(connectionId)
  const [url, setUrl] = useState<string | null>(null)
  // Switched on only after an address has arrived; before that there is nothing to return from.
  useOnReturn(url !== null, onReturn)
  async function allow() {
    const page = await connect(platform as SocialPlatform, accountId)
    setUrl(page)
    // Browsers may block a window opened after an await, and with noopener the call returns null
    // either way. The link stays as the sure way in.
    if (page) window.open(page, '_blank', 'noopener')
  }
  return (
    <>
      <Notice
        actions={
          url ? (
            <a href={url} target="_blank" rel="noopener noreferrer">
              Open the page
            </a>
          ) : (
            <Button size="small" busy={busy} onClick={() => void allow()}>
              Allow ads
            </Button>
          )
        }
      >
        No ad account pays for this one yet. {socialPlatformName(platform)} asks you in your browser.
      </Notice>
      {error && <Failed error={error} />}
    </>
  )
}
