// The main process's own log, kept on disk so that a founder can send what the application saw. Written
// synchronously: the last line before a crash is the one that matters.
import { appendFileSync, existsSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import path from 'node:path'

const ROTATE_AT_BYTES = 2 * 1024 * 1024
const KEPT = 5

export type LogLevel = 'info' | 'warn' | 'error'

export interface FileLog {
  dir: string
  path: string
  /** Never fails; a line that cannot be written is lost. */
  write(level: LogLevel, message: string): void
}

function rotate(live: string) {
  const size = statSync(live, { throwIfNoEntry: false })?.size ?? 0
  if (size < ROTATE_AT_BYTES) return
  rmSync(`${live}.${KEPT}`, { force: true })
  for (let age = KEPT - 1; age >= 1; age--) {
    if (existsSync(`${live}.${age}`)) renameSync(`${live}.${age}`, `${live}.${age + 1}`)
  }
  renameSync(live, `${live}.1`)
}

export function createFileLog(dir: string): FileLog {
  mkdirSync(dir, { recursive: true, mode: 0o700 })
  const live = path.join(dir, 'quorvane.log')
  return {
    dir,
    path: live,
    write(level, message) {
      try {
        rotate(live)
        appendFileSync(live, `${new Date().toISOString()} ${level.padEnd(5)} ${message}\n`, { mode: 0o600 })
      } catch {
        // The log must never be the reason that something else fails.
      }
    },
  }
}

function asText(value: unknown): string {
  if (value instanceof Error) return value.stack || value.message
  if (typeof value === 'string') return value
  try {
    return JSON.stringify(value) ?? ''
  } catch {
    return String(value)
  }
}

const MIRRORED = { log: 'info', info: 'info', warn: 'warn', error: 'error' } as const

/** From now on everything written to the console also goes to the log. */
export function installFileLog(dir: string, output: Console): FileLog {
  const log = createFileLog(dir)
  for (const [method, level] of Object.entries(MIRRORED) as [keyof typeof MIRRORED, LogLevel][]) {
    const print = output[method].bind(output)
    output[method] = (...values: unknown[]) => {
      print(...values)
      log.write(level, values.map(asText).join(' '))
    }
  }
  log.write('info', `Quorvane main process started (pid ${process.pid})`)
  return log
}
