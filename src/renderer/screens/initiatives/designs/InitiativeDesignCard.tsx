/*
 * Draws a design result as thumbnails with its count, size, color mode and approval. The screens
 * come from `useInitiativeDesignScreens`, and `DesignScreens` puts a notice in their place while
 * there are none. A name below a thumbnail opens the viewer at that screen, and the review button
 * opens it for the whole design. What is unfolded and which mode is shown belong to this card
 * alone.
 */
import type { InitiativeDesignScreen } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ExpandableImage } from '../../../components/ExpandableImage.tsx'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { counted } from '../../../lib/counted.ts'
import {
  type Approval,
  ApprovalFailure,
  ApproveDesign,
  DesignScreens,
  LeftInStudio,
} from './DesignScreens.tsx'
import { useInitiativeDesignScreens } from './designs.data.ts'
import styles from './designs.module.css'
import { type Mode, ScreenMode, screenSrc } from './ScreenMode.tsx'

/**
 * Counts the places, the tile for the rest included. Six screens fill them all; of seven, five are
 * shown and the tile says +2, so it never stands for a single screen.
 */
const PREVIEW_LIMIT = 6

interface InitiativeDesignCardProps extends Approval {
  job: InitiativeDesignJob
  /** Null shows the whole design. */
  onView(screenId: string | null): void
}

/** The screens of a design result, small, in the midst of the conversation that asked for them. */
export function InitiativeDesignCard({ job, onView, ...approval }: InitiativeDesignCardProps) {
  // The viewer reads the same job through the same hook, so pictures loaded here are in the query
  // cache when it opens.
  const read = useInitiativeDesignScreens(job.jobId)
  const [mode, setMode] = useState<Mode>('light')
  // Set by the tile and not taken back while the card is mounted.
  const [all, setAll] = useState(false)
  const { screens } = read
  const cut = !all && screens.length > PREVIEW_LIMIT
  const shown = cut ? screens.slice(0, PREVIEW_LIMIT - 1) : screens
  // Zero when nothing is cut, which also hides the tile.
  const more = screens.length - shown.length
  return (
    <div className={styles.card}>
      <DesignScreens read={read}>
        {/* biome-ignore lint/a11y/useSemanticElements: nothing is filled in here */}
        <div role="group" aria-label="Design screens" className={styles.thumbnails}>
          {shown.map(screen => (
            <div key={screen.id}>
              <ExpandableImage src={screenSrc(screen, mode)} alt={screen.name} />
              <button type="button" title={screen.name} onClick={() => onView(screen.id)}>
                {screen.name}
              </button>
            </div>
          ))}
          {more > 0 && (
            <button
              type="button"
              aria-label={`Show ${more} more screens`}
              className={styles.more}
              onClick={() => setAll(true)}
            >
              <b>+{more}</b>
              More screens
            </button>
          )}
        </div>
      </DesignScreens>
      <LeftInStudio job={job} {...approval} />
      <div className={styles.foot}>
        {screens.length > 0 && <span className={styles.count}>{countAndSize(screens)}</span>}
        <ScreenMode screens={screens} mode={mode} onChange={setMode} />
        {screens.length > 0 && !read.error && <Button onClick={() => onView(null)}>Review screens</Button>}
        <ApproveDesign {...approval} />
      </div>
      <ApprovalFailure {...approval} />
    </div>
  )
}

/**
 * Names the size only if all screens share it: two of 390×844 give “2 screens · 390×844”, and
 * another width leaves “2 screens”.
 */
function countAndSize(screens: InitiativeDesignScreen[]): string {
  // A screen that lacks a width or height counts as null, so one among sized screens makes two
  // entries and no size is named.
  const sizes = new Set(screens.map(({ width, height }) => (width && height ? `${width}×${height}` : null)))
  const [size] = sizes
  // If no screen has a size, the only entry is null. The filter drops it like the `false` of
  // differing sizes, and no separator is left over.
  return [counted(screens.length, 'screen'), sizes.size === 1 && size].filter(Boolean).join(' · ')
}
