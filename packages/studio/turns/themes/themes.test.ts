import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ThemeRunEvent } from '@shared/studio/generation.ts'
import { expect, test } from 'vitest'
import type { ImportedTheme } from '../../theme-reading/theme-extraction.ts'
import { openStudio, themeProposal } from '../testing/studio.ts'
import { createThemeOperations } from './theme-operations.ts'

const imported = (setId: string): ImportedTheme => ({ setId, setName: setId, files: [] })

function openThemes() {
  const opened = openStudio()
  const events: ThemeRunEvent[] = []
  const themes = createThemeOperations(opened.workspace, opened.extraction)
  return { ...opened, themes, events, tell: (event: ThemeRunEvent) => void events.push(event) }
}

test('a read that comes while another theme run works waits for its turn', async () => {
  const { themes, runs, events, tell, workspace } = openThemes()
  const change = themes.changeTheme('Warmer')
  themes.readImportedTheme(imported('set-a'), tell)
  themes.readImportedTheme(imported('set-b'), tell)
  expect(themes.tokens().run).toEqual({ running: true, error: null })
  expect(runs.map(run => run.asked)).toEqual(['Warmer'])
  runs[0]!.fail(new Error('No.'))
  await expect(change).rejects.toThrow('No.')
  await expect.poll(() => runs).toHaveLength(2)
  runs[1]!.end(themeProposal('a'))
  await expect.poll(() => runs).toHaveLength(3)
  // The first theme of a workspace is its theme at once; the next is offered.
  expect(workspace.themeAuthority.active()).not.toBeNull()
  const next = { ...themeProposal('b', '#aa3322'), baseRevision: themes.tokens().revision }
  runs[2]!.end(next)
  await expect.poll(() => events).toHaveLength(2)
  expect(events[0]).toEqual({ type: 'theme-run', workspaceSlug: 'acme' })
  expect(themes.tokens()).toMatchObject({ run: { running: false, error: null }, proposal: { id: 'b' } })
  expect(themes.isRunning()).toBe(false)
})

test('a failed read says why, and can be tried again until one succeeds', async () => {
  const { themes, runs, events, tell } = openThemes()
  expect(() => themes.rereadImportedTheme(tell)).toThrow('There is no imported theme to read again')
  themes.readImportedTheme(imported('set-a'), tell)
  expect(() => themes.rereadImportedTheme(tell)).toThrow('A theme run is already in progress')
  await expect.poll(() => runs).toHaveLength(1)
  runs[0]!.fail(new Error('Nothing in /home/ada/export'))
  await expect.poll(() => events).toHaveLength(1)
  expect(themes.tokens().run).toEqual({ running: false, error: 'Nothing in <host-path>' })
  expect(themes.rereadImportedTheme(tell).run).toEqual({ running: true, error: null })
  await expect.poll(() => runs[1]?.asked).toEqual(imported('set-a'))
  runs[1]!.end(themeProposal('a'))
  await expect.poll(() => events).toHaveLength(2)
  expect(() => themes.rereadImportedTheme(tell)).toThrow('There is no imported theme to read again')
})

test('the end of the application ends the theme run and those that wait', async () => {
  const { themes, runs, tell } = openThemes()
  themes.readImportedTheme(imported('set-a'), tell)
  themes.readImportedTheme(imported('set-b'), tell)
  await expect.poll(() => runs).toHaveLength(1)
  await themes.stop()
  expect(runs).toHaveLength(1)
  expect(themes.isRunning()).toBe(false)
  expect(themes.tokens().run).toEqual({ running: false, error: 'The theme read was stopped.' })
})

test('a theme that cannot be read is told, and the studio opens all the same', async () => {
  const { studio, workspace } = openStudio()
  workspace.themeAuthority.stageProposal(themeProposal('a'))
  studio.applyProposed('a')
  const file = join(workspace.studioStore.rootPath(), 'theme.json')
  writeFileSync(file, readFileSync(file, 'utf8').replace('"schemaVersion": 1', '"schemaVersion": 9'))
  const { theme } = await studio.snapshot()
  const run = { running: false, error: 'The workspace theme could not be read' }
  expect(theme).toMatchObject({ revision: null, run })
})
