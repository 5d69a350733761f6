import { spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, it } from 'vitest'
import { clearKilledTurns, makeTemporaryFolder } from './temporary-folder.ts'

it('clears away what killed turns left, and nothing that is in use or of others', async () => {
  const place = await mkdtemp(path.join(tmpdir(), 'quorvane-leftovers-'))
  try {
    const { pid } = spawnSync(process.execPath, ['--version'])
    const killed = path.join(place, `quorvane-turn-${pid}-aB3dE6`)
    await mkdir(killed)
    await writeFile(path.join(killed, 'half written'), '')
    const others = [`quorvane-turn-${pid}`, `notes-quorvane-turn-${pid}-aB3dE6`]
    for (const name of others) await mkdir(path.join(place, name))
    const open = path.basename(await makeTemporaryFolder(place))
    await clearKilledTurns(place)
    expect((await readdir(place)).toSorted()).toEqual([...others, open].toSorted())
  } finally {
    await rm(place, { recursive: true })
  }
})
