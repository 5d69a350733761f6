import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, it } from 'vitest'
import type { StudioServices } from '../storage/workspace-studio.ts'
import { fakeRuntime, temporaryFolder } from '../testing/start-application.ts'
import { initiativePacket } from './initiative-packet.ts'

const CODE = 'main { color: navy }'

const folders: [string, { folder?: 'there' | 'gone'; codebases?: number }, object][] = [
  [
    'with code',
    { folder: 'there' },
    { sourceOrigin: 'working-folder', workspaceContext: 'Tea.', ignoredPaths: ['keys.js'] },
  ],
  ['that is gone', { folder: 'gone' }, { sourceOrigin: null, workspaceContext: 'Tea.\n\nIt is gone.' }],
  ['that it never had', {}, { sourceOrigin: 'greenfield', workspaceContext: 'Tea.' }],
  ['that it never had, but the company has code', { codebases: 1 }, { sourceOrigin: null }],
]
it.each(folders)('tells the designer of a working folder %s', async (_, { folder, codebases = 0 }, told) => {
  const workspaceRoot = temporaryFolder()
  const workingDirectory = temporaryFolder()
  writeFileSync(path.join(workingDirectory, 'shop.css'), CODE)
  writeFileSync(path.join(workingDirectory, 'keys.js'), 'sk_live')
  writeFileSync(path.join(workingDirectory, '.gitignore'), 'keys.js')
  const { runtime } = fakeRuntime()
  runtime.staleFolderNotice = () => (folder === 'gone' ? 'It is gone.' : null)
  const packet = await initiativePacket(
    { missionId: 'm', workspaceContext: 'Tea.', workingDirectory: folder ? workingDirectory : null },
    {
      workspaceRoot,
      workspaceSlug: 'tea',
      host: { codebases: () => ({ list: () => Array(codebases).fill({}) }) },
    } as unknown as StudioServices,
    runtime,
    [],
  )
  expect(packet).toMatchObject(told)
  expect(packet.files.map(file => file.content)).toEqual(folder === 'there' ? [CODE] : [])
})
