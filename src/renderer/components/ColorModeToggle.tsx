import { Moon, Sun } from 'lucide-react'
import { Tabs } from './Tabs.tsx'

const MODES = [
  {
    value: 'light',
    label: (
      <>
        <Sun size={14} aria-hidden="true" />
        Light
      </>
    ),
  },
  {
    value: 'dark',
    label: (
      <>
        <Moon size={14} aria-hidden="true" />
        Dark
      </>
    ),
  },
] as const

/** In which mode a canvas or card is drawn; the application's own mode stays as it is. */
export const ColorModeToggle = ({
  mode,
  disabled,
  onChange,
}: {
  mode: 'light' | 'dark'
  disabled?: boolean
  onChange(mode: 'light' | 'dark'): void
}) => (
  <Tabs look="switch" label="Color mode" tabs={MODES} value={mode} onChange={onChange} disabled={disabled} />
)
