import { BRIDGE, type DesktopBridge } from '@shared/bridge.ts'
import { isRecord } from '@shared/studio/record.ts'
import { plainSystemFailure } from '@shared/studio/system-failure.ts'
import { desktopBridge } from '../../../lib/desktop.ts'
import { apiErrorMessage, ipcErrorMessage } from '../../../lib/errors.ts'

export type StudioBridge = DesktopBridge['studio']

/** Asked for where it is used, so that an older desktop build still opens the studio. */
const OPTIONAL = ['exportArtboard', 'screensOffTheme', 'versions', 'conversationImage', 'projects']
export const REQUIRED_STUDIO_METHODS = Object.keys(BRIDGE.studio).filter(name => !OPTIONAL.includes(name))

const checked = new WeakSet<object>()

export function requireStudioBridge(value: unknown): StudioBridge {
  if (value === undefined || value === null)
    throw new Error(
      'Studio preload bridge is unavailable. Restart Quorvane after rebuilding the desktop preload.',
    )
  if (typeof value === 'object' && checked.has(value)) return value as StudioBridge
  if (!isRecord(value) || REQUIRED_STUDIO_METHODS.some(name => typeof value[name] !== 'function'))
    throw new Error('Studio preload bridge is outdated. Restart Quorvane to load the current bridge.')
  checked.add(value)
  return value as unknown as StudioBridge
}

/** The only way from the window to the studio. */
export const bridge = () => requireStudioBridge(desktopBridge()?.studio)

/** The sentence that the studio's screens show for any failure. */
export const safeMessage = (error: unknown) =>
  plainSystemFailure(
    ipcErrorMessage(error instanceof Error ? apiErrorMessage(error) : error, 'Something went wrong.'),
  )
