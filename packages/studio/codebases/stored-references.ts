/*
 * Turns whatever JSON the registry held into references that the rest of the code can rely on. The
 * references are checked first, and then the theme sources inside those that were kept, both
 * through the same filter. An invalid entry is left out without failing its neighbours.
 */
import { isAbsolute, normalize } from 'node:path'
import type { CodebaseReference, ThemeSource } from '@shared/codebases.ts'
import { z } from 'zod'
import { isPlainPath } from '../workspace/store/contained-path.ts'
import { themeSourceId } from './availability.ts'

const date = z.string().refine(text => !Number.isNaN(Date.parse(text)))

/**
 * The id must follow from kind and path, so an entry in which one of the three was altered alone
 * is dropped.
 */
const themeSource = z
  .object({
    id: z.string(),
    kind: z.enum(['file', 'directory']),
    relativePath: z.string().refine(path => isPlainPath(path) && !path.includes('\0')),
    addedAt: date,
  })
  .refine(({ id, kind, relativePath }) => id === themeSourceId(kind, relativePath))

/**
 * Theme sources pass as unknown values at this stage. Checking them here would make one bad source
 * cost the whole reference.
 */
const reference = z.object({
  id: z.string().min(1),
  name: z.string().min(1),
  path: z.string().refine(path => isAbsolute(path) && normalize(path) === path),
  addedAt: date,
  themeSources: z.array(z.unknown()).default([]),
})

/** The valid ones; of several that are the same, the first. */
function keepValid<T>(schema: z.ZodType<T>, values: unknown[], keys: (value: T) => string[]): T[] {
  const seen = new Set<string>()
  return values.flatMap(value => {
    const { data } = schema.safeParse(value)
    // One key seen before is enough to drop a value. The keys of dropped values are not recorded,
    // so they cannot push out a later valid one.
    if (!data || keys(data).some(key => seen.has(key))) return []
    for (const key of keys(data)) seen.add(key)
    return [data]
  })
}

/** What an older or damaged registry still says; nothing when it is no registry at all. */
export function readReferences(stored: unknown): CodebaseReference[] | undefined {
  // Undefined differs from an empty list: the store sets the old file aside on undefined, but not
  // on a list.
  if (!Array.isArray(stored)) return undefined
  return keepValid(reference, stored, ({ id, path }) => [`id ${id}`, `path ${path}`]).map(found => ({
    ...found,
    themeSources: keepValid<ThemeSource>(themeSource, found.themeSources, ({ id }) => [id]),
  }))
}
