import { Moon, Sun } from 'lucide-react'
import styles from './glyphs.module.css'

const MODES = [
  { mode: 'light', label: 'Light', Icon: Sun },
  { mode: 'dark', label: 'Dark', Icon: Moon },
] as const

/** In which mode a canvas or card is drawn; the application's own mode stays as it is. */
export function ColorModeToggle({
  mode,
  disabled = false,
  onChange,
}: {
  mode: 'light' | 'dark'
  disabled?: boolean
  onChange(mode: 'light' | 'dark'): void
}) {
  return (
    <fieldset aria-label="Color mode" className={styles.modes} disabled={disabled}>
      {MODES.map(({ mode: each, label, Icon }) => (
        <button key={each} type="button" aria-pressed={mode === each} onClick={() => onChange(each)}>
          <Icon size={14} aria-hidden="true" />
          {label}
        </button>
      ))}
    </fieldset>
  )
}
