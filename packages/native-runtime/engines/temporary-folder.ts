// Where a turn keeps its temporary files. An application that was killed can't clear it away: the next start does.
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'

export const makeTemporaryFolder = (place = os.tmpdir()) =>
  mkdtemp(path.join(place, `quorvane-turn-${process.pid}-`))

export const removeTemporaryFolder = (folder: string) =>
  rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})

/** Leaves alone what belongs to a process that still runs. */
export async function clearKilledTurns(place = os.tmpdir()): Promise<void> {
  const names = await readdir(place).catch(() => [])
  const left = names.filter(name => {
    const owner = /^quorvane-turn-(\d+)-\w{6}$/.exec(name)?.[1]
    return owner && !isRunning(Number(owner))
  })
  await Promise.all(left.map(name => removeTemporaryFolder(path.join(place, name))))
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH'
  }
}
