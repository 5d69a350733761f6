// Preloaded into a process that works on a project. It counts the file operations of the program under test, which
// knows nothing of it, and lets one of them end the process, stop half-way or fail.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const READS = [
  'lstatSync',
  'statSync',
  'fstatSync',
  'realpathSync',
  'readdirSync',
  'readFileSync',
  'readSync',
]
const WRITES = ['writeFileSync', 'writeSync']
const CHANGES = [
  'openSync',
  'fsyncSync',
  'renameSync',
  'linkSync',
  'unlinkSync',
  'mkdirSync',
  'rmSync',
  'chmodSync',
]

const CODES = {
  ENOSPC: 'no space left on device',
  EACCES: 'permission denied',
  EBUSY: 'resource busy or locked',
}
const codeFor = name =>
  READS.includes(name) ? 'EACCES' : ['renameSync', 'unlinkSync', 'rmSync'].includes(name) ? 'EBUSY' : 'ENOSPC'

/** Operation number `at`, counted from 1, meets the fault; `log` is told every change that was carried out. */
const faults = { kind: 'none', at: 0, count: 0, operation: '', log: undefined }
globalThis.faults = faults

const half = {
  writeFileSync: ([target, contents, ...rest], write) =>
    write(target, contents.slice(0, Math.ceil(contents.length / 2)), ...rest),
  rmSync: ([path], remove) => {
    if (!fs.lstatSync(path, { throwIfNoEntry: false })?.isDirectory()) return
    const names = fs.readdirSync(path)
    for (const name of names.slice(0, Math.ceil(names.length / 2)))
      remove(`${path}/${name}`, { recursive: true, force: true })
  },
}

const isChange = (name, [, flags]) =>
  name === 'openSync'
    ? typeof flags === 'number'
      ? (flags & fs.constants.O_CREAT) !== 0
      : flags !== 'r'
    : !READS.includes(name) && name !== 'fsyncSync'

let inside = false
for (const name of [...READS, ...WRITES, ...CHANGES]) {
  const original = fs[name]
  fs[name] = Object.assign((...parameters) => {
    if (inside) return original(...parameters)
    inside = true
    try {
      // Ending before a read or a flush is the same as ending after the change that came last.
      const changes = isChange(name, parameters)
      if (changes || faults.kind === 'fail') faults.count++
      if (faults.count === faults.at && (changes || faults.kind === 'fail'))
        strike(name, parameters, original)
      const result = original(...parameters)
      faults.log?.(name, parameters, result, changes)
      return result
    } finally {
      inside = false
    }
  }, original)
}
syncBuiltinESMExports()

function strike(name, parameters, original) {
  faults.operation = name
  if (faults.kind === 'half') half[name]?.(parameters, original)
  if (faults.kind === 'kill' || faults.kind === 'half') process.kill(process.pid, 'SIGKILL')
  if (faults.kind === 'fail') {
    const code = codeFor(name)
    throw Object.assign(new Error(`${code}: ${CODES[code]}, ${name}`), { code })
  }
}
