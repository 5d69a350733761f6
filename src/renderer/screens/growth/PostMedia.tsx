import { useState } from 'react'
import { Link } from 'react-router'
import { useArrowGroup } from '../../components/arrow-group.ts'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { FileButton } from '../../conversation/attachments/FileButton.tsx'
import { useScreenshotUpload } from '../../conversation/attachments/upload.ts'
import { useMediaLibrary } from '../../data/social.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { AssetThumb } from '../creative/embed.ts'
import styles from './composer.module.css'
import type { PostDraft } from './post-draft.ts'

/** What the networks take. */
const TYPES = [
  'image/jpeg',
  'image/png',
  'image/webp',
  'image/gif',
  'video/mp4',
  'video/quicktime',
  'video/webm',
]
const kindOf = (mimeType: string) => (mimeType.startsWith('video/') ? 'video' : 'image')

interface PostMediaProps {
  media: PostDraft['media']
  /** Of what the post holds by then: files arrive while the founder goes on. */
  onChange(change: (media: PostDraft['media']) => PostDraft['media']): void
}

/** The images and videos of the workspace; those of the post carry their place in it. */
export function PostMedia({ media, onChange }: PostMediaProps) {
  const { assets, loading, error, retry } = useMediaLibrary()
  const tiles = useArrowGroup<HTMLDivElement>('both')
  const upload = useScreenshotUpload()
  const isHere = useScope()
  const [uploading, setUploading] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  async function add(files: File[]) {
    const stillHere = isHere()
    setUploading(true)
    setFailure(null)
    try {
      for (const file of files) {
        const [mediaId] = await upload([file])
        if (mediaId && stillHere()) onChange(media => [...media, { mediaId, kind: kindOf(file.type) }])
      }
    } catch (cause) {
      setFailure(failureMessage(cause, 'The file could not be added.'))
    } finally {
      setUploading(false)
      retry()
    }
  }

  const offered = assets.filter(({ mimeType }) => TYPES.includes(mimeType))
  return (
    <Section
      label="Media"
      right={
        <>
          <Link to="/assets" className={styles.link}>
            Assets
          </Link>
          <FileButton
            label="Add images or a video"
            tooltip="Add files to the workspace and to this post"
            accept={TYPES.join(',')}
            disabled={uploading}
            onFiles={files => void add(files)}
          >
            + Add files
          </FileButton>
        </>
      }
    >
      {(loading || uploading) && (
        <LoadingIndicator compact label={uploading ? 'Adding…' : 'Loading media…'} />
      )}
      {error && <Failed error={error} retry={retry} />}
      {failure && <Failed error={failure} />}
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
