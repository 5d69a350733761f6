import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { useInSight } from '../../components/in-sight.ts'
import { mediaSrc } from '../../lib/media-files.ts'

interface Props extends Omit<ComponentProps<'video'>, 'src' | 'controls'> {
  id: string
  /** Controls take far longer to build than the film's picture: one of many has them once it is pointed at. */
  controls?: 'always' | 'pointed-at' | 'never'
}

/**
 * One film of the library, which may hold thousands, while a page may only have so many players: a film has one while
 * it is in sight, and keeps it once it was played.
 */
export function FilmPlayer({ id, controls = 'never', ...more }: Props) {
  const video = useRef<HTMLVideoElement>(null)
  const isInSight = useInSight(video)
  const [wasPlayed, setWasPlayed] = useState(false)
  const [wasPointedAt, setWasPointedAt] = useState(false)
  const isLoaded = isInSight || wasPlayed
  useEffect(() => {
    // Without an address, this alone gives the player back.
    if (!isLoaded && video.current?.currentSrc) video.current.load()
  }, [isLoaded])
  const meet = () => setWasPointedAt(true)
  return (
    <video
      {...more}
      {...(controls === 'pointed-at' && { tabIndex: 0, onPointerEnter: meet, onFocus: meet })}
      ref={video}
      src={isLoaded ? mediaSrc(id) : undefined}
      controls={isLoaded && (controls === 'always' || wasPointedAt)}
      playsInline
      preload="metadata"
      onPlay={() => setWasPlayed(true)}
    />
  )
}
