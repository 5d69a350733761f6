import { existsSync, readFileSync, renameSync } from 'node:fs'
import { replaceFile } from './durable.ts'

/** The form of every record on disk. */
export const jsonText = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`

export const writeJsonAtomically = (path: string, value: unknown): void => replaceFile(path, jsonText(value))

/** For what holds a company's own words: nobody else on the machine reads it. */
export const writePrivateJson = (path: string, value: unknown): void =>
  replaceFile(path, jsonText(value), 0o600)

/** Nothing for a file that is missing, unreadable or no JSON. */
export function readJson(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return undefined
  }
}

/** A damaged file may be all that is left of the founder's choices: it gets another name, never an overwrite. */
export function keepUnreadable(file: string): void {
  if (!existsSync(file)) return
  let copy = `${file}.unreadable`
  for (let n = 2; existsSync(copy); n++) copy = `${file}.unreadable-${n}`
  renameSync(file, copy)
}
