// Windows moves no file that another program has open, and no folder with such a file. Virus scanners open what is new
// for a moment, so a move that is refused there is tried again for as long as they usually take.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { setTimeout as wait } from 'node:timers/promises'

const HELD = new Set(['EACCES', 'EBUSY', 'EPERM'])
const PAUSES_MS = [10, 20, 50, 100, 200, 400, 800]

const never = new Int32Array(new SharedArrayBuffer(4))

function unlessHeld(error: unknown) {
  if (!HELD.has((error as NodeJS.ErrnoException).code ?? '')) throw error
}

/** For all that this process moves, whoever asks for it. */
export function movePatiently(platform = process.platform) {
  if (platform !== 'win32') return
  const { renameSync } = fs
  const { rename } = fs.promises
  fs.renameSync = (from, to) => {
    for (const pause of PAUSES_MS)
      try {
        return renameSync(from, to)
      } catch (error) {
        unlessHeld(error)
        Atomics.wait(never, 0, 0, pause)
      }
    renameSync(from, to)
  }
  fs.promises.rename = async (from, to) => {
    for (const pause of PAUSES_MS)
      try {
        return await rename(from, to)
      } catch (error) {
        unlessHeld(error)
        await wait(pause)
      }
    await rename(from, to)
  }
  syncBuiltinESMExports()
}
