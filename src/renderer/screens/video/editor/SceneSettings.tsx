import type { VideoScene } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { isDoubleClick } from '../../../lib/double-click.ts'
import styles from './editor.module.css'
import { NumberField, VolumeField } from './NumberField.tsx'
import type { Storyboard } from './use-storyboard.ts'

/** The words, trims and sound of one scene. */
export function SceneSettings({ storyboard, scene }: { storyboard: Storyboard; scene: VideoScene }) {
  const { changeScene } = storyboard
  return (
    <>
      <TextField
        label="Scene name"
        maxLength={160}
        value={scene.title}
        onChange={event => changeScene({ title: event.target.value })}
      />
      <TextArea
        label="Visual direction"
        maxLength={10_000}
        placeholder="What happens in this scene? Describe the action, camera, style, and sound."
        value={scene.prompt}
        onChange={event => changeScene({ prompt: event.target.value })}
      />
      <TextArea
        label="Caption"
        maxLength={300}
        placeholder="Optional text shown throughout this scene"
        value={scene.caption}
        onChange={event => changeScene({ caption: event.target.value })}
      />
      <div className={styles.pair}>
        <NumberField
          label="Generate seconds"
          min={4}
          max={30}
          step={1}
          value={scene.durationSeconds}
          onChange={seconds => changeScene({ durationSeconds: seconds ?? 0 })}
        />
        <VolumeField
          label="Clip audio (%)"
          value={scene.volume}
          onChange={volume => changeScene({ volume })}
        />
      </div>
      <div className={styles.pair}>
        <NumberField
          label="Trim start (s)"
          max={300}
          step={0.1}
          value={scene.trimStartSeconds}
          onChange={seconds => changeScene({ trimStartSeconds: seconds ?? 0 })}
        />
        <NumberField
          label="Trim end (s)"
          min={0.1}
          max={300}
          step={0.1}
          placeholder="End of clip"
          value={scene.trimEndSeconds}
          onChange={trimEndSeconds => changeScene({ trimEndSeconds })}
        />
      </div>
      <div className={styles.buttons}>
        <Button size="small" onClick={storyboard.duplicate}>
          Duplicate scene
        </Button>
        <Button
          size="small"
          variant="quiet"
          className={styles.remove}
          onClick={press => !isDoubleClick(press) && storyboard.remove()}
        >
          Remove scene
        </Button>
      </div>
    </>
  )
}
