// Another process that swaps a folder for a link and back, as fast as it can.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect } from 'vitest'

const swap = `
  const fs = require('fs')
  const [inner, target] = process.argv.slice(1)
  const [real, link] = [inner + '.real', inner + '.link']
  const settle = () => {
    for (const name of [inner, link]) if (fs.existsSync(real) || name === link) fs.rmSync(name, { recursive: true, force: true })
    if (fs.existsSync(real)) fs.renameSync(real, inner)
    fs.symlinkSync(target, link)
  }
  settle()
  console.log('ready')
  for (;;) try {
    fs.renameSync(inner, real); fs.renameSync(link, inner)
    fs.renameSync(inner, link); fs.renameSync(real, inner)
  } catch {
    // An operation may make the folder anew in the middle of this; the next round clears it away.
    try { settle() } catch {}
  }`

/** Tries the same thing again and again meanwhile. */
export async function whileSwapped(folder: string, target: string, attempt: () => Promise<void>) {
  const attacker = spawn(process.execPath, ['-e', swap, folder, target], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  try {
    await once(attacker.stdout, 'data')
    const until = Date.now() + 1500
    do await attempt()
    while (Date.now() < until)
  } finally {
    expect(attacker.exitCode).toBeNull()
    const exit = once(attacker, 'exit')
    attacker.kill('SIGKILL')
    await exit
  }
}
