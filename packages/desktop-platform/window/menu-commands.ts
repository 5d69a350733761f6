import type { MenuItem, MenuRole } from '../platform.ts'

export interface MenuEntry {
  id: number
  label: string
  /** The shortcut as the founder reads it. */
  keys?: string
}
export interface MenuFace {
  menus: { label: string; items: (MenuEntry | { separator: true })[] }[]
  /** Key presses, as "ctrl+shift+n", to commands. */
  accelerators: Record<string, number>
}

/** What an item does: the application's own function, or something that the window or the system does. */
export type Command = { kind: 'click'; click(): void } | { kind: 'role'; role: StandardCommand }

const EDITING = ['undo', 'redo', 'cut', 'copy', 'paste', 'selectAll'] as const
export type StandardCommand =
  Exclude<MenuRole, 'editMenu' | 'windowMenu' | 'help'> | (typeof EDITING)[number] | 'minimize'

const STANDARD: Record<StandardCommand, { label: string; accelerator?: string; byBrowser?: true }> = {
  about: { label: 'About' },
  services: { label: 'Services' },
  hide: { label: 'Hide', accelerator: 'Cmd+H', byBrowser: true },
  hideOthers: { label: 'Hide Others' },
  showAll: { label: 'Show All' },
  quit: { label: 'Quit', accelerator: 'CmdOrCtrl+Q' },
  close: { label: 'Close Window', accelerator: 'CmdOrCtrl+W', byBrowser: true },
  reload: { label: 'Reload', accelerator: 'CmdOrCtrl+R', byBrowser: true },
  forceReload: { label: 'Force Reload', accelerator: 'CmdOrCtrl+Shift+R', byBrowser: true },
  toggleDevTools: { label: 'Toggle Developer Tools', accelerator: 'CmdOrCtrl+Shift+I', byBrowser: true },
  resetZoom: { label: 'Actual Size', accelerator: 'CmdOrCtrl+0', byBrowser: true },
  zoomIn: { label: 'Zoom In', accelerator: 'CmdOrCtrl+Plus', byBrowser: true },
  zoomOut: { label: 'Zoom Out', accelerator: 'CmdOrCtrl+-', byBrowser: true },
  toggleFullScreen: { label: 'Toggle Full Screen', accelerator: 'F11', byBrowser: true },
  undo: { label: 'Undo', accelerator: 'CmdOrCtrl+Z', byBrowser: true },
  redo: { label: 'Redo', accelerator: 'CmdOrCtrl+Shift+Z', byBrowser: true },
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X', byBrowser: true },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C', byBrowser: true },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V', byBrowser: true },
  selectAll: { label: 'Select All', accelerator: 'CmdOrCtrl+A', byBrowser: true },
  minimize: { label: 'Minimize' },
}

const STANDARD_MENUS = {
  editMenu: { label: 'Edit', items: [...EDITING.slice(0, 2), null, ...EDITING.slice(2)] },
  windowMenu: { label: 'Window', items: ['minimize', 'close'] },
} satisfies Record<string, { label: string; items: (StandardCommand | null)[] }>

/** The menu as the window shows it, and what each of its numbers does. */
export function menuCommands(
  template: MenuItem[],
  macOS = process.platform === 'darwin',
): { face: MenuFace; commands: Command[] } {
  const commands: Command[] = []
  const face: MenuFace = { menus: [], accelerators: {} }

  const add = (label: string, command: Command, accelerator?: string, byBrowser?: boolean): MenuEntry => {
    const id = commands.push(command) - 1
    if (!accelerator) return { id, label }
    if (!byBrowser) face.accelerators[keyPress(accelerator, macOS)] ??= id
    return { id, label, keys: readable(accelerator, macOS) }
  }
  const standard = (role: StandardCommand, label?: string) => {
    const item = STANDARD[role]
    return add(label ?? item.label, { kind: 'role', role }, item.accelerator, item.byBrowser)
  }
  const entry = (item: MenuItem): MenuFace['menus'][number]['items'] => {
    if (item.separator) return [{ separator: true }]
    if (item.role && item.role in STANDARD) return [standard(item.role as StandardCommand, item.label)]
    const { click = () => {} } = item
    return [add(item.label ?? '', { kind: 'click', click }, item.accelerator)]
  }

  for (const menu of template) {
    if (menu.role === 'editMenu' || menu.role === 'windowMenu') {
      const { label, items } = STANDARD_MENUS[menu.role]
      face.menus.push({ label, items: items.map(role => (role ? standard(role) : { separator: true })) })
    } else {
      const label = menu.label ?? (menu.role === 'help' ? 'Help' : '')
      face.menus.push({ label, items: (menu.submenu ?? []).flatMap(entry) })
    }
  }
  return { face, commands }
}

const parts = (accelerator: string) => accelerator.split('+').filter(Boolean)

function keyPress(accelerator: string, macOS: boolean): string {
  const held = parts(accelerator).map(part => {
    if (part === 'CmdOrCtrl' || part === 'CommandOrControl') return macOS ? 'meta' : 'ctrl'
    if (part === 'Cmd' || part === 'Command') return 'meta'
    if (part === 'Control') return 'ctrl'
    return part === 'Plus' ? '+' : part.toLowerCase()
  })
  const order = ['ctrl', 'meta', 'alt', 'shift']
  const key = held.find(part => !order.includes(part)) ?? ''
  return [...order.filter(part => held.includes(part)), key].join('+')
}

function readable(accelerator: string, macOS: boolean): string {
  const symbols: Record<string, string> = macOS
    ? { CmdOrCtrl: '⌘', Cmd: '⌘', Shift: '⇧', Alt: '⌥', Ctrl: '⌃', Plus: '+' }
    : { CmdOrCtrl: 'Ctrl', Plus: '+' }
  return parts(accelerator)
    .map(part => symbols[part] ?? part)
    .join(macOS ? '' : '+')
}
