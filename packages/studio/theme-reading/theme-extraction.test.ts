import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createThemeAuthority } from '../theme/authority.ts'
import { StudioStore } from '../theme/studio-store.ts'
import { exampleTheme } from '../theme/testing/example-theme.ts'
import type { ThemeTask } from './theme-author.ts'
import { createThemeExtractionService } from './theme-extraction.ts'

let folder: string
let asked: string[]
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvane-extraction-'))
  mkdirSync(join(folder, 'shop/fonts'), { recursive: true })
  writeFileSync(join(folder, 'shop/theme.css'), ':root{--brand:#36c}')
  writeFileSync(join(folder, 'shop/fonts/Brand.woff2'), 'brand')
  asked = []
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

/** What an author leaves in its folder: file name to content, one record a turn. */
type Turn = Record<string, string> | ((task: ThemeTask) => Promise<string> | string)

function service(...turns: Turn[]) {
  const authority = createThemeAuthority({
    store: new StudioStore(join(folder, 'studio')),
    now: () => '2026-12-25T00:00:00.000Z',
    randomId: () => 'p',
    relyOnStoredTheme: () => false,
  })
  const shop = {
    id: 'cb-1',
    name: 'Shop',
    path: join(folder, 'shop'),
    addedAt: '',
    themeSources: [{ id: 't', kind: 'file' as const, relativePath: 'theme.css', addedAt: '' }],
  }
  const themes = createThemeExtractionService({
    codebases: () => ({ list: () => [shop], byId: id => (id === shop.id ? shop : undefined) }),
    authority,
    async author(task) {
      asked.push(task.prompt)
      const turn = turns.shift()
      if (typeof turn === 'function') return turn(task)
      for (const [name, content] of Object.entries(turn ?? {})) writeFileSync(join(task.root, name), content)
      return ''
    },
    scratchRoot: join(folder, 'runs'),
    now: () => '2026-12-25T00:00:00.000Z',
    randomId: () => 'p1',
  })
  return { ...themes, authority }
}

const theme = exampleTheme().css
const font = {
  family: 'Brand',
  weight: '400',
  style: 'normal',
  declaredIn: 'theme.css',
  specifier: './fonts/Brand.woff2',
}

test('a codebase’s theme becomes a proposal that says where everything comes from', async () => {
  const { extract, authority } = service(task => {
    expect(readFileSync(join(task.root, 'references/theme.css'), 'utf8')).toContain('--brand')
    writeFileSync(join(task.root, 'theme.css'), theme)
    writeFileSync(
      join(task.root, 'fonts.json'),
      JSON.stringify([font, { ...font, specifier: './fonts/None.woff2' }]),
    )
    writeFileSync(join(task.root, 'unsourced.json'), JSON.stringify(['--duration-fast', 3, null]))
    return 'Set from your code.'
  })
  const proposal = await extract('cb-1')
  expect(proposal).toMatchObject({
    unsourced: ['--duration-fast'],
    warnings: ['theme.css:0 ./fonts/None.woff2 is unresolved'],
    metadata: { source: { kind: 'codebase', codebaseName: 'Shop' }, fontFaces: [{ family: 'Brand' }] },
  })
  expect((proposal.metadata.source as { files: { path: string }[] }).files.map(file => file.path)).toEqual([
    'fonts/Brand.woff2',
    'theme.css',
  ])
  authority.applyProposal(proposal.id)
  expect(authority.active()?.css).toBe(theme)
  expect(readdirSync(join(folder, 'runs'))).toEqual([])
})

test('an unfinished stylesheet is repaired once', async () => {
  const { change } = service({}, { 'theme.css': theme })
  await change('Calm and blue')
  expect(asked[0]).toContain('no theme yet')
  expect(asked[1]).toMatch(/- --space-\d+ has no value/)
})

test.each<[string, Turn[], (themes: ReturnType<typeof service>) => Promise<unknown>, string]>([
  ['no words', [], themes => themes.change('  '), 'Say what to change in the theme'],
  ['too many words', [], themes => themes.change('x'.repeat(4001)), 'The theme change is too long'],
  ['an unknown codebase', [], themes => themes.extract('cb-2'), 'Unknown codebase reference'],
  [
    'no styles',
    [],
    themes => themes.extractFromImportedDesign({ setId: 's', setName: 'S', files: [] }),
    'The imported design has no styles to read',
  ],
  [
    'a stylesheet that stays unfinished',
    [],
    themes => themes.change('x'),
    'The theme run did not produce a valid theme:\n',
  ],
  [
    'odd fonts',
    [{ 'theme.css': theme, 'fonts.json': '[{}]' }],
    themes => themes.extract('cb-1'),
    'wrote a malformed fonts.json entry',
  ],
  [
    'no list',
    [{ 'theme.css': theme, 'unsourced.json': '{}' }],
    themes => themes.change('x'),
    'wrote a unsourced.json that is not a list',
  ],
])('%s is refused and leaves nothing behind', async (_what, turns, ask, message) => {
  const themes = service(...turns)
  await expect(ask(themes)).rejects.toThrow(message)
  expect(themes.authority.proposal()).toBeNull()
  await expect(themes.change('')).rejects.toThrow('Say what')
})

test('one run at a time, and a stopped one frees the place', async () => {
  const { change, stop } = service(
    ({ signal }) => new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
    { 'theme.css': theme },
  )
  const first = change('one')
  await expect(change('two')).rejects.toThrow('A theme run is already in progress')
  stop()
  await expect(first).rejects.toThrow('The theme run was stopped.')
  await change('three')
})

test('a run that changes nothing says so, with what its author said', async () => {
  const { change, authority } = service({ 'theme.css': theme }, {}, () => 'I can’t download fonts.')
  authority.applyProposal((await change('one')).id)
  await expect(change('the same')).rejects.toThrow(/^The theme run changed nothing$/)
  await expect(change('in Lora')).rejects.toThrow('The theme run changed nothing\nI can’t download fonts.')
})
