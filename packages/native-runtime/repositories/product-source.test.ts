import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { readProductSource } from './product-source.ts'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'product-source-'))
})
afterEach(() => rm(folder, { recursive: true }))

async function write(files: Record<string, string>) {
  for (const [file, text] of Object.entries(files)) {
    await mkdir(path.dirname(path.join(folder, file)), { recursive: true })
    await writeFile(path.join(folder, file), text)
  }
}

it.each(['a git repository', 'a plain folder'])(
  'tells a designer what the screens of %s are made of',
  async kind => {
    if (kind === 'a git repository') execFileSync('git', ['init', '-q', folder])
    await write({
      'src/server.ts': 'listen()',
      'src/Button.tsx': '<button>',
      'src/Button.test.tsx': 'it()',
      'src/theme.ts': 'ink',
      'src/app.css': 'a {}',
      'node_modules/tea/index.css': 'b {}',
      'secrets.json': '{}',
      'logo.png': 'png',
      '.gitignore': 'node_modules',
    })
    await symlink('/etc/hosts', path.join(folder, 'hosts.css'))
    // As a database keeps its own, which only an administrator may read.
    await mkdir(path.join(folder, 'database'), { mode: 0 })
    const files = await readProductSource(folder)
    expect(files.map(file => file.path)).toEqual([
      'src/app.css',
      'src/theme.ts',
      'src/Button.tsx',
      'src/server.ts',
    ])
    expect(files[0]!.content).toBe('a {}')
  },
)

it.each(['a git repository', 'a plain folder'])('keeps the secrets of %s closed', async kind => {
  if (kind === 'a git repository') execFileSync('git', ['init', '-q', folder])
  const closed = [
    ...['token.json', 'config/secrets.js', 'credentials.js', 'src/credentials.ts', 'secrets/stripe.js'],
    ...[
      'secrets.local.ts',
      'aws-credentials.js',
      'keys.local.js',
      'private/a.js',
      'web/own.js',
      'web/b/own.js',
    ],
  ]
  const given = ['design-tokens.json', 'tokens.json', 'app/secrets/page.tsx', 'own.js', 'web/shown.local.js']
  await write({
    ...Object.fromEntries([...closed, ...given].map(file => [file, '{}'])),
    'mail/tokens.json': '{ "refresh_token": "1//0g" }',
    '.gitignore': '*.local.js\r\n/private/\r\n',
    'web/.gitignore': 'own.js\n!shown.local.js',
  })
  const files = await readProductSource(folder)
  expect(files.map(file => file.path).sort()).toEqual(given.sort())
})

it('gives no more than a design project can keep, the most telling first', async () => {
  const long = 'x'.repeat(250 * 1024)
  const files = Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`part-${index}.js`, long]))
  await write({ ...files, 'huge.css': long + long, 'app.css': 'a {}' })
  const given = await readProductSource(folder)
  expect(given[0]!.path).toBe('app.css')
  expect(given.reduce((sum, { content }) => sum + content.length, 0)).toBeLessThan(2 * 1024 ** 2)
  expect(given).toHaveLength(9)
})
