import { chmodSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openDialog, saveDialog } from './file-dialogs.ts'

// The programs of other systems can't run here; their questions take the same road.
describe.skipIf(process.platform !== 'linux')('file dialogs', () => {
  let folder: string
  beforeEach(() => {
    folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-dialog-'))
    vi.stubEnv('PATH', folder)
  })
  afterEach(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true, force: true })
  })

  /** A program that notes its arguments, one a line, and answers. */
  function install(name: string, answer: string) {
    const file = path.join(folder, name)
    writeFileSync(file, `#!/bin/sh\nprintf '%s\\0' "$@" > "${folder}/asked"\n${answer}\n`)
    chmodSync(file, 0o755)
  }
  const asked = () => readFileSync(path.join(folder, 'asked'), 'utf8').split('\0').slice(0, -1)
  const png = { name: 'PNG image', extensions: ['png'] }

  test('a title or name is never read as a command', async () => {
    install('zenity', `echo ${folder}/board`)
    const title = 'Export "$(touch pwned)" `x`; rm'
    expect(await saveDialog({ title, defaultName: 'my board.png', filters: [png] })).toBe(
      `${folder}/board.png`,
    )
    expect(asked()).toEqual([
      '--file-selection',
      `--title=${title}`,
      '--save',
      '--confirm-overwrite',
      '--filename=my board.png',
      '--file-filter=PNG image | *.png',
    ])
  })

  test('an existing file is never replaced under a name that was not asked about', async () => {
    install('zenity', `echo ${folder}/board`)
    writeFileSync(`${folder}/board.png`, 'mine')
    expect(await saveDialog({ title: 'Export', defaultName: 'a', filters: [png] })).toBe(`${folder}/board`)
  })

  test('several folders, with the second program when the first is missing', async () => {
    install('kdialog', `printf '/a b\\n/c\\n'`)
    expect(await openDialog({ title: 'Add', kind: 'files', many: true })).toEqual(['/a b', '/c'])
    expect(asked()).toContain('--separate-output')
  })

  test('a picture is saved among the files of the founder, not in the folder of the application', async () => {
    install('zenity', 'pwd -P')
    expect(await saveDialog({ title: 'Export', defaultName: 'a.png', filters: [] })).toBe(
      realpathSync(os.homedir()),
    )
  })

  test('a dialog opens where it is told to', async () => {
    install('zenity', 'exit 1')
    await openDialog({ title: 'Add', kind: 'folders', startAt: '/my code' })
    expect(asked()).toContain('--filename=/my code/')
  })

  test.each([
    ['cancelled', 'exit 1', []],
    [
      'without a display',
      'echo "cannot open display: :0" >&2; exit 1',
      'There is no display to show the file dialog on.',
    ],
  ])('%s', async (_, answer, outcome) => {
    install('zenity', answer)
    const chosen = openDialog({ title: 'Import', kind: 'folders' })
    if (typeof outcome === 'string') await expect(chosen).rejects.toThrow(outcome)
    else expect(await chosen).toEqual(outcome)
  })

  test('a system without dialogs says what is missing', async () => {
    await expect(openDialog({ title: 'Import', kind: 'folders' })).rejects.toThrow(
      'Install zenity or kdialog to choose files.',
    )
  })
})
