import { MOST_SCENES } from '@quorvane/operating-contracts'
import { ArrowLeft, ArrowRight, Plus } from 'lucide-react'
import { useArrowGroup } from '../../../components/arrow-group.ts'
import { Button, IconButton } from '../../../components/Button.tsx'
import { Section } from '../../../components/Section.tsx'
import { Still } from '../player/Still.tsx'
import styles from './StoryboardList.module.css'
import type { Storyboard } from './use-storyboard.ts'

/** The scenes in their order. */
export function StoryboardList(props: {
  storyboard: Storyboard
  disabled: boolean
  /** Another scene is to be worked on. */
  onChosen(): void
}) {
  const { storyboard, disabled, onChosen } = props
  const { document, scene: open, choose, add, move } = storyboard
  const { scenes } = document
  const group = useArrowGroup<HTMLOListElement>('both')
  const place = scenes.findIndex(scene => scene.id === open?.id)
  return (
    <Section
      label="Storyboard"
      right={<span className={styles.count}>{`${scenes.length}/${MOST_SCENES}`}</span>}
    >
      <ol className={styles.scenes} {...group}>
        {scenes.map((scene, index) => (
          <li key={scene.id}>
            <button
              type="button"
              data-stop=""
              tabIndex={-1}
              aria-pressed={scene.id === open?.id}
              disabled={disabled}
              className={styles.scene}
              onClick={() => {
                choose(scene.id)
                onChosen()
              }}
            >
              <span className={styles.still}>
                {scene.selectedMediaId && (
                  <Still mediaId={scene.selectedMediaId} at={scene.trimStartSeconds} />
                )}
                <span className={styles.number}>{String(index + 1).padStart(2, '0')}</span>
              </span>
              <span className={styles.title}>{scene.title || `Scene ${index + 1}`}</span>
              <span className={styles.take}>{scene.selectedMediaId ? 'Take selected' : 'No take yet'}</span>
            </button>
          </li>
        ))}
      </ol>
      <div className={styles.buttons}>
        <Button
          size="small"
          disabled={disabled || scenes.length >= MOST_SCENES}
          onClick={() => {
            add()
            onChosen()
          }}
        >
          <Plus aria-hidden="true" /> Add scene
        </Button>
        {open && (
          <>
            <IconButton
              label="Move scene earlier"
              disabled={disabled || place === 0}
              onClick={() => move(-1)}
            >
              <ArrowLeft aria-hidden="true" />
            </IconButton>
            <IconButton
              label="Move scene later"
              disabled={disabled || place === scenes.length - 1}
              onClick={() => move(1)}
            >
              <ArrowRight aria-hidden="true" />
            </IconButton>
          </>
        )}
      </div>
    </Section>
  )
}
