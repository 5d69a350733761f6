import type { SocialPost } from '@quorvane/api-server'
import { type PostSettings, socialPlatformName } from '@quorvane/operating-contracts'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import { mediaSrc } from '../../lib/media-files.ts'
import { FilmPosts } from './FilmPosts.tsx'
import { postWhen } from './growth.model.ts'
import styles from './post.module.css'

export interface PostView extends Pick<SocialPost, 'reason' | 'intent'> {
  destinations: readonly { accountId: string; label: string }[]
}

const settingsLine = (settings: PostSettings) =>
  Object.entries(settings)
    .map(([key, value]) => `${key}: ${value}`)
    .join(' · ')

/** Exactly what approving a post covers. */
export function PostContent({
  reason,
  intent,
  destinations,
  waitsAs,
  withTime = true,
}: PostView & { waitsAs?: string | undefined; withTime?: boolean }) {
  const labelOf = (id: string) => destinations.find(({ accountId }) => accountId === id)?.label ?? id
  return (
    <div className={styles.content}>
      {reason && <p className={styles.quiet}>{reason}</p>}
      {waitsAs && (
        <FilmPosts
          mediaId={intent.media[0]?.mediaId}
          accountIds={intent.destinations.map(({ accountId }) => accountId)}
          besides={waitsAs}
        />
      )}
      {intent.media.length > 0 && (
        <div className={styles.media}>
          {intent.media.map(({ mediaId, kind }) =>
            kind === 'video' ? (
              // biome-ignore lint/a11y/useMediaCaption: it plays as the network gets it
              <video key={mediaId} src={mediaSrc(mediaId)} controls preload="metadata" />
            ) : (
              <ExpandableImage key={mediaId} src={mediaSrc(mediaId)} alt="" />
            ),
          )}
        </div>
      )}
      {intent.destinations.map(({ accountId, platform, caption, settings }) => (
        <section key={accountId} className={styles.destination}>
          <b>
            {socialPlatformName(platform)} · <SeenText prose text={labelOf(accountId)} />
          </b>
          <p>
            <SeenText prose text={caption || 'No caption'} />
          </p>
          {Object.keys(settings).length > 0 && (
            <code>
              <SeenText prose text={settingsLine(settings)} />
            </code>
          )}
        </section>
      ))}
      {withTime && <p className={styles.quiet}>{postWhen({ intent })}</p>}
    </div>
  )
}
