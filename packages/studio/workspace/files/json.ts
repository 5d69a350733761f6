import { readFileSync } from 'node:fs'
import { replaceFile } from './durable.ts'

/** The form of every record on disk. */
export const jsonText = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`

export const writeJson = (path: string, value: unknown): void => replaceFile(path, jsonText(value))

/** Nothing for a file that is missing, unreadable or no JSON. */
export function readJson(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return undefined
  }
}
