import { Link } from 'react-router'
import { useArrowGroup } from '../../components/arrow-group.ts'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useMediaLibrary } from '../../data/social.data.ts'
import { ADDED_TYPES, AddFiles, AssetThumb } from '../creative/embed.ts'
import styles from './composer.module.css'
import type { PostDraft } from './post-draft.ts'

const kindOf = (mimeType: string) => (mimeType.startsWith('video/') ? 'video' : 'image')

interface PostMediaProps {
  media: PostDraft['media']
  /** Of what the post holds by then: files arrive while the founder goes on. */
  onChange(change: (media: PostDraft['media']) => PostDraft['media']): void
  onAdding(adding: boolean): void
}

/** The images and videos of the workspace; those of the post carry their place in it. */
export function PostMedia({ media, onChange, onAdding }: PostMediaProps) {
  const { assets, loading, error, retry } = useMediaLibrary()
  const tiles = useArrowGroup<HTMLDivElement>('both')
  const offered = assets.filter(({ mimeType }) => ADDED_TYPES.includes(mimeType))
  return (
    <Section
      label="Media"
      right={
        <>
          <Link to="/assets" className={styles.link}>
            Assets
          </Link>
          <AddFiles
            tooltip="Add files to the workspace and to this post"
            onAdded={({ id, mimeType }) => onChange(now => [...now, { mediaId: id, kind: kindOf(mimeType) }])}
            onAdding={onAdding}
          />
        </>
      }
    >
      {loading && <LoadingIndicator compact label="Loading media…" />}
      {error && <Failed error={error} retry={retry} />}
      {offered.length > 0 ? (
        <div className={styles.tiles} {...tiles}>
          {offered.map(({ id, title, mimeType }) => {
            const place = media.findIndex(({ mediaId }) => mediaId === id)
            return (
              <button
                key={id}
                type="button"
                data-stop=""
                aria-label={title}
                aria-pressed={place >= 0}
                title={title}
                onClick={() =>
                  onChange(now =>
                    now.some(({ mediaId }) => mediaId === id)
                      ? now.filter(({ mediaId }) => mediaId !== id)
                      : [...now, { mediaId: id, kind: kindOf(mimeType) }],
                  )
                }
              >
                <AssetThumb asset={{ id, mimeType }} />
                {place >= 0 && <b aria-hidden="true">{place + 1}</b>}
              </button>
            )
          })}
        </div>
      ) : (
        !loading && !error && <p className={styles.quiet}>No images or videos yet.</p>
      )}
    </Section>
  )
}
