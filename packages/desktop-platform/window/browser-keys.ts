// Shortcuts of a browser that would open its own pages in an application's window.

const ofCommand = ['t', 'shift+t', 'o', 's', 'd', 'y', 'shift+j', 'shift+b', 'shift+backspace'].map(
  key => `meta+${key}`,
)
const ofControl = ['t', 'shift+t', 'o', 's', 'd', 'h', 'j', 'u', 'shift+o', 'shift+b', 'shift+delete'].map(
  key => `ctrl+${key}`,
)

/** On macOS Control belongs to whoever writes, and Command with H or M to the system. */
export const browserKeys = (platform = process.platform) => [
  'f1',
  ...(platform === 'darwin' ? ofCommand : ofControl),
]

export const DEVELOPER_KEYS = ['f12', 'ctrl+shift+i', 'ctrl+shift+j', 'ctrl+shift+c', 'ctrl+shift+r']
