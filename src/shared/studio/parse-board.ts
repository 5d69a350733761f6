import type { BoardConnection, BoardItem, BoardNote, BoardSection, StudioBoard } from './board.ts'
import { isRecord } from './record.ts'

/** Where an item without coordinates stands: four screens a row. */
export const boardCell = (item: Pick<BoardItem, 'column' | 'row'>, position: number) => ({
  column: item.column ?? position % 4,
  row: item.row ?? Math.floor(position / 4),
})

const record = (value: unknown): Record<string, unknown> => {
  if (!isRecord(value)) throw new Error('Board fields must be objects')
  return value
}

function text(value: unknown, limit: number): string {
  if (typeof value !== 'string' || !value.trim() || value.length > limit)
    throw new Error(`Board text must contain 1–${limit} characters`)
  return value.trim()
}

const optionalText = <Key extends string>(key: Key, value: unknown, limit: number) =>
  (value === undefined ? {} : { [key]: text(value, limit) }) as { [K in Key]?: string }

function list(value: unknown, limit: number): unknown[] {
  if (!Array.isArray(value) || value.length > limit)
    throw new Error(`Board collection must contain at most ${limit} entries`)
  return value
}

/** Strict: the first fault is reported and nothing is repaired; unknown keys are dropped. */
export function parseStudioBoard(value: unknown, screenIds: readonly string[]): StudioBoard {
  const board = record(value)
  const known = new Set(screenIds)
  const reference = (value: unknown): string => {
    const screen = text(value, 300)
    if (!known.has(screen)) throw new Error(`Board references a screen outside this page: ${screen}`)
    return screen
  }
  return {
    ...optionalText('title', board.title, 180),
    ...optionalText('description', board.description, 2400),
    ...(board.sections !== undefined && { sections: parseSections(list(board.sections, 32), reference) }),
    ...(board.connections !== undefined && {
      connections: list(board.connections, 256).map(entry => parseConnection(record(entry), reference)),
    }),
    ...(board.notes !== undefined && {
      notes: list(board.notes, 64).map(entry => parseNote(record(entry), reference)),
    }),
  }
}

type Reference = (value: unknown) => string

function parseSections(entries: unknown[], reference: Reference): BoardSection[] {
  const ids = new Set<string>()
  const placed = new Set<string>()
  return entries.map(entry => {
    const section = record(entry)
    const id = text(section.id, 100)
    if (!/^[a-z0-9][a-z0-9-]*$/.test(id) || ids.has(id))
      throw new Error('Board sections need unique stable IDs')
    ids.add(id)
    const title = text(section.title, 180)
    const description = optionalText('description', section.description, 2400)
    const cells = new Set<string>()
    const screens = list(section.screens, 128).map((entry, position): BoardItem => {
      const item = record(entry)
      const screen = reference(item.screen)
      if (placed.has(screen)) throw new Error('A screen belongs to at most one board section')
      placed.add(screen)
      const given = { ...coordinate('column', item.column, 7), ...coordinate('row', item.row, 31) }
      const { column, row } = boardCell(given, position)
      const cell = `${column}:${row}`
      if (cells.has(cell)) throw new Error('Two screens occupy the same board grid cell')
      cells.add(cell)
      return { screen, ...optionalText('caption', item.caption, 1600), ...given }
    })
    return { id, title, ...description, screens }
  })
}

function coordinate<Key extends 'column' | 'row'>(key: Key, value: unknown, limit: number) {
  if (value === undefined) return {}
  if (!Number.isInteger(value) || (value as number) < 0 || (value as number) > limit)
    throw new Error('Board grid coordinates must be bounded non-negative integers')
  return { [key]: value } as { [K in Key]: number }
}

function parseConnection(connection: Record<string, unknown>, reference: Reference): BoardConnection {
  const from = reference(connection.from)
  const to = reference(connection.to)
  if (from === to) throw new Error('A board connection needs two distinct screens')
  return { from, to, ...optionalText('label', connection.label, 120) }
}

const parseNote = (note: Record<string, unknown>, reference: Reference): BoardNote => ({
  text: text(note.text, 2400),
  ...(note.screen !== undefined && { screen: reference(note.screen) }),
})
