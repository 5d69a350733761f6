import { expect, test } from 'vitest'
import type { MenuItem } from '../platform.ts'
import { menuCommands } from './menu-commands.ts'

const click = () => {}
const template: MenuItem[] = [
  {
    label: 'File',
    submenu: [
      { label: 'New Discussion', accelerator: 'CmdOrCtrl+Shift+N', click },
      { label: 'Settings…', accelerator: 'CmdOrCtrl+,', click },
      { separator: true },
      { role: 'quit' },
    ],
  },
  { role: 'editMenu' },
  { role: 'help', submenu: [{ role: 'about' }] },
]

test.each([
  [false, ['Ctrl+Shift+N', 'Ctrl+,', undefined, 'Ctrl+Q'], { 'ctrl+shift+n': 0, 'ctrl+,': 1, 'ctrl+q': 2 }],
  [true, ['⌘⇧N', '⌘,', undefined, '⌘Q'], { 'meta+shift+n': 0, 'meta+,': 1, 'meta+q': 2 }],
])('on macOS %s', (macOS, keys, accelerators) => {
  const { face, commands } = menuCommands(template, macOS)
  expect(face.menus.map(({ label }) => label)).toEqual(['File', 'Edit', 'Help'])
  expect(face.menus[0]?.items.map(item => ('keys' in item ? item.keys : undefined))).toEqual(keys)
  // The browser itself answers the editing keys.
  expect(face.accelerators).toEqual(accelerators)
  expect(commands[0]).toEqual({ kind: 'click', click })
  expect(commands[2]).toEqual({ kind: 'role', role: 'quit' })
})
