import { isRecord } from './record.ts'

/** One element that was picked on the canvas. */
export interface StudioSelection {
  screenId: string
  /** "<relative path>:<line>" of its source, where that is known. */
  src: string | null
  /** "screen" stands for the whole screen. */
  tag: string
  label: string
}

const MAX_SELECTIONS = 12
const SCREEN_ID = /^screen-[a-z0-9-]+$/
/** "<relative path>:<line>" without hidden files and folders. */
const SOURCE_PLACE = /^(?:[\w@()[\] -][\w@()[\] .-]*\/)*[\w@()[\] -][\w@()[\] .-]*\.[tj]sx:[1-9]\d{0,6}$/
const TAG = /^[a-z][a-z0-9-]{0,24}$/
const LABEL = /^[^\0-\x1f\x7f]{1,40}$/

const matches = (pattern: RegExp, value: unknown) => typeof value === 'string' && pattern.test(value)

export const isSelection = (value: unknown): value is StudioSelection =>
  isRecord(value) &&
  matches(SCREEN_ID, value.screenId) &&
  (value.src === null || matches(SOURCE_PLACE, value.src)) &&
  matches(TAG, value.tag) &&
  matches(LABEL, value.label)

export function parseStudioSelections(value: unknown): StudioSelection[] {
  if (value === undefined) return []
  if (!Array.isArray(value) || value.length > MAX_SELECTIONS || !value.every(isSelection))
    throw new Error('Invalid selection')
  return value.map(({ screenId, src, tag, label }) => ({ screenId, src, tag, label }))
}

export const selectionChipLabel = ({ tag, label }: StudioSelection, screenName: string): string =>
  tag === 'screen' ? screenName : `${screenName} · ${label}`
