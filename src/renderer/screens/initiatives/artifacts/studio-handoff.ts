// The record that a design job delivered, as far as founders read it. It came from a device of any version, so each
// field stands for itself: what is missing or odd is left out, and the rest still shows.
import { reviewWords } from '@shared/studio/review-words.ts'
import { listOf, recordOf, textOf } from '../../../data/loose.ts'

export interface StudioHandoff {
  summary: string | null
  facts: { label: string; value: string }[]
  hash: string | null
  /** Light pictures in their order, each with its dark one where there is any. */
  captures: { screenId: string; name: string; light: string; dark: string | null }[]
  hasDark: boolean
  screenIds: string[]
}

const fact = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '—'

const pictures = (given: unknown) =>
  listOf(given).flatMap(one => {
    const { screenId, mimeType, dataBase64 } = recordOf(one)
    return typeof screenId === 'string' && typeof dataBase64 === 'string' && mimeType === 'image/webp'
      ? { screenId, src: `data:image/webp;base64,${dataBase64}` }
      : []
  })

const countOf = (given: unknown) => String(Object.keys(recordOf(given)).length)

/** Null when the text is no hand-off at all. */
export function readStudioHandoff(content: string): StudioHandoff | null {
  let record: unknown
  try {
    record = JSON.parse(content)
  } catch {
    return null
  }
  if (!record || typeof record !== 'object' || Array.isArray(record)) return null
  const given = recordOf(record)
  const screens = listOf(given.screens).map(recordOf)
  const light = pictures(given.screenshots)
  const dark = new Map(pictures(given.screenshotsDark).map(({ screenId, src }) => [screenId, src]))
  return {
    summary: reviewWords(textOf(given.reviewSummary) ?? '') || null,
    facts: [
      { label: 'Project', value: fact(given.projectId) },
      { label: 'Checkpoint', value: fact(given.checkpoint) },
      { label: 'Visual review', value: fact(given.reviewStatus) },
      { label: 'Rendered screens', value: String(light.length) },
      { label: 'Source files', value: countOf(given.files) },
      { label: 'Projections', value: countOf(given.projections) },
    ],
    hash: textOf(given.checkpointContentHash),
    captures: light.map(({ screenId, src }) => ({
      screenId,
      name: textOf(screens.find(screen => screen.id === screenId)?.name) ?? 'Screen',
      light: src,
      dark: dark.get(screenId) ?? null,
    })),
    hasDark: dark.size > 0,
    screenIds: screens.flatMap(({ id }) => (typeof id === 'string' ? id : [])),
  }
}
