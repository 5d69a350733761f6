import type { MediaRecord } from '@quorvane/api-server'
import {
  type MediaGenerationRequest,
  REFERENCE_IMAGES,
  REFERENCE_TYPES,
  referenceLimits,
  tooManyReferences,
} from '@quorvane/operating-contracts'
import { TRPCClientError } from '@trpc/client'
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { IconButton } from '../../components/Button.tsx'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Section } from '../../components/Section.tsx'
import { FileButton } from '../../conversation/attachments/FileButton.tsx'
import { referenceImage, referenceVideo } from '../../data/creative.model.ts'
import { counted } from '../../lib/counted.ts'
import { mediaSrc } from '../../lib/media-files.ts'
import { VideoPlayer } from '../video/embed.ts'
import styles from './generation.module.css'
import { type GenerationRequestState, referenceError } from './use-generation-request.ts'

/** The mode follows what is chosen. */
export function withReferences(
  { mode }: MediaGenerationRequest,
  images: string[],
  videos: string[],
): Partial<MediaGenerationRequest> {
  const some = images.length + videos.length > 0
  return {
    referenceMediaIds: images,
    referenceVideoMediaIds: videos.length ? videos : undefined,
    mode: mode === 'image-to-video' && !videos.length ? mode : some ? 'reference-to-video' : 'text-to-video',
  }
}

/** The images and videos that the prompt names as @Image1 and @Video1. */
export function References({ form, assets }: { form: GenerationRequestState; assets: MediaRecord[] }) {
  const { request, change, busy, uploading, upload, setError } = form
  const [added, setAdded] = useState<MediaRecord[]>([])
  const open = useRef(true)
  useEffect(() => {
    open.current = true
    return () => {
      open.current = false
    }
  }, [])
  const known = [...assets.filter(({ id }) => !added.some(one => one.id === id)), ...added]
  const images = request.referenceMediaIds
  const videos = request.referenceVideoMediaIds ?? []
  const most = referenceLimits(request)
  const isStart = request.mode === 'image-to-video'
  const tooMany = isStart ? 'Choose one starting image.' : tooManyReferences(request)
  const choose = (nextImages: string[], nextVideos: string[]) =>
    change(withReferences(request, nextImages, nextVideos))
  const drop = (id: string) =>
    choose(
      images.filter(one => one !== id),
      videos.filter(one => one !== id),
    )

  async function receive(files: File[]) {
    if (!files.length || busy) return
    const isFilm = ({ type }: File) => type.startsWith('video/')
    const films = files.filter(isFilm).length
    if (images.length + files.length - films > most.images || videos.length + films > most.videos)
      return setError(tooMany)
    setError(null)
    try {
      const ids = await upload(files)
      if (!open.current) return
      const createdAt = new Date().toISOString()
      const made = files.map(({ name, type }, index) => ({
        id: ids[index]!,
        title: name,
        description: null,
        mimeType: type,
        createdAt,
      }))
      setAdded(now => [...now, ...made])
      const idsOf = (video: boolean) => ids.filter((_, index) => isFilm(files[index]!) === video)
      choose([...images, ...idsOf(false)], [...videos, ...idsOf(true)])
    } catch (cause) {
      if (open.current)
        setError(
          cause instanceof TRPCClientError
            ? referenceError(
                cause,
                'The references could not be uploaded. Check the file limits and retry. Uploaded files remain in Assets.',
              )
            : (cause as Error).message,
        )
    }
  }

  const candidates = known.filter(asset => referenceImage(asset) || (!isStart && referenceVideo(asset)))
  const clips =
    request.model === 'seedance-2.5'
      ? '1.8–30.2 seconds per clip and 30.2 seconds combined'
      : '2–15 seconds combined'
  return (
    <Section
      label={isStart ? 'Starting image' : 'References'}
      right={
        <FileButton
          label="Upload reference material"
          tooltip="Add files to the library and use them here"
          accept={(isStart ? REFERENCE_IMAGES : REFERENCE_TYPES).join(',')}
          single={isStart}
          disabled={busy}
          onFiles={files => void receive(files)}
        >
          {uploading ? 'Uploading…' : isStart ? 'Add image' : 'Add images or videos'}
        </FileButton>
      }
    >
      <p className={styles.quiet}>
        {isStart
          ? 'This image sets the opening frame.'
          : 'Use images for appearance and style, or videos for movement and pacing. Mention @Image1 or @Video1 in your prompt to explain how to use each reference.'}
      </p>
      {images.length + videos.length > 0 && (
        <ul className={styles.references}>
          {[...images, ...videos].map((id, index) => {
            const isImage = index < images.length
            const token = isImage ? `@Image${index + 1}` : `@Video${index - images.length + 1}`
            const title = known.find(asset => asset.id === id)?.title
            return (
              <li key={id}>
                {isImage ? (
                  <ExpandableImage src={mediaSrc(id)} alt={title ?? token} loading="lazy" />
                ) : (
                  <VideoPlayer src={mediaSrc(id)} />
                )}
                <span>
                  <b>{token}</b>
                  <IconButton label={`Remove ${token}`} disabled={busy} onClick={() => drop(id)}>
                    <X aria-hidden="true" />
                  </IconButton>
                </span>
                {title ?? <LoadingIndicator compact label="Loading reference…" />}
              </li>
            )
          })}
        </ul>
      )}
      {candidates.length > 0 && (
        <details className={styles.more}>
          <summary>Choose from Assets</summary>
          <div className={styles.candidates}>
            {candidates.map(asset => {
              const isFilm = referenceVideo(asset)
              const chosen = images.includes(asset.id) || videos.includes(asset.id)
              const isFull = isFilm ? videos.length >= most.videos : images.length >= most.images
              return (
                <CheckField
                  key={asset.id}
                  label={`${isFilm ? 'Video' : 'Image'} · ${asset.title}`}
                  checked={chosen}
                  disabled={busy || (!chosen && isFull)}
                  onChange={picked => {
                    if (!picked) drop(asset.id)
                    else if (isFilm) choose(images, [...videos, asset.id])
                    else choose([...images, asset.id], videos)
                  }}
                />
              )
            })}
          </div>
        </details>
      )}
      <details className={styles.more}>
        <summary>Supported files</summary>
        <p>
          JPG, PNG, WebP: up to {counted(most.images, 'image')}, 8 MB each and 36 MB combined.
          {!isStart &&
            ` MP4, MOV: up to ${most.videos} videos, ${clips}, under 50 MB combined. Video reference duration is included in the cost estimate.`}
        </p>
      </details>
    </Section>
  )
}
