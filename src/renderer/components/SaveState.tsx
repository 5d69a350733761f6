import { Check } from 'lucide-react'
import { LoadingIndicator } from './LoadingIndicator.tsx'
import styles from './states.module.css'

export type Saving = 'saved' | 'unsaved' | 'saving' | 'failed'

const WORDS: Record<Saving, string> = {
  saved: 'Saved',
  unsaved: 'Not saved yet',
  saving: 'Saving…',
  failed: 'Not saved',
}

/** Whether what stands in an editor is safe. Beside the save button, or alone where changes save themselves. */
export function SaveState({ state, words }: { state: Saving; words?: Partial<Record<Saving, string>> }) {
  return (
    <span role="status" className={styles.save} data-state={state}>
      {state === 'saved' && <Check size={13} aria-hidden="true" />}
      {state === 'saving' && <LoadingIndicator compact label="" />}
      {words?.[state] ?? WORDS[state]}
    </span>
  )
}
