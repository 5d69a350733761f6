import { useState } from 'react'
import styles from './glyphs.module.css'

/** A workspace's picture, or its initial while there is none that loads. */
export function WorkspaceLogo({ name, src, size }: { name: string; src: string | null; size: number }) {
  const [failed, setFailed] = useState<string | null>(null)
  const square = { width: size, height: size, borderRadius: Math.round(size * 0.27) }
  if (src && src !== failed)
    return (
      <img
        src={src}
        alt=""
        draggable={false}
        className={styles.logo}
        style={square}
        onError={() => setFailed(src)}
      />
    )
  return (
    <span aria-hidden="true" className={styles.initial} style={{ ...square, fontSize: Math.round(size / 2) }}>
      {[...name.trim()][0]?.toUpperCase()}
    </span>
  )
}
