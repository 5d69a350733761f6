import type { InitiativeDesignScreen } from '@quorvane/api-server'
import { ColorModeToggle } from '../../../components/ColorModeToggle.tsx'

export type Mode = 'light' | 'dark'

/** The light picture stands in where there is no dark one. */
export const screenSrc = ({ image, imageDark }: InitiativeDesignScreen, mode: Mode) =>
  `data:image/webp;base64,${(mode === 'dark' && imageDark) || image}`

/** Only where it changes anything. */
export const ScreenMode = ({
  screens,
  mode,
  onChange,
}: {
  screens: InitiativeDesignScreen[]
  mode: Mode
  onChange(mode: Mode): void
}) => screens.some(screen => screen.imageDark) && <ColorModeToggle mode={mode} onChange={onChange} />
