// What a production run of a programme is asked for: the held topic, told the way of its format, and with what the
// founder accepted as learned.
import {
  type ContentDecisionDocument,
  type creativeBrief,
  heldTopic,
  LESSON_DECISIONS,
  LONGEST_PRODUCTION_SECONDS,
} from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { findAssets } from '../creative/find-assets.ts'
import { postsOfFilm } from '../social/film-posts.ts'
import type { Store } from '../store/store.ts'
import { findFormat } from './formats.ts'
import { postedTo } from './posted-to.ts'
import { editedOf, type ProgramRow } from './program.ts'

/** Where the format doesn't say it. */
const USUAL_SECONDS = 15
const LATEST_LESSONS = 10
const MOST_ASSETS = 20

export function slotBrief(store: Store, row: ProgramRow): z.output<typeof creativeBrief> {
  const program = editedOf(row)
  const topic = heldTopic(program.topics, row.topic_cursor) ?? program.objective
  const { id: formatVersionId, document: format } = findFormat(store, row.workspace_id, program.formatIds[0]!)
  return {
    version: 1,
    revision: 0,
    title: `${topic.split('\n')[0]!.slice(0, 100)} · ${program.title}`.slice(0, 160),
    audience: program.audience,
    message: `${topic}\n\n${program.offer}`,
    callToAction: program.offer,
    topic,
    guidance: [
      `What the video explains: ${program.objective}`,
      // Before what may be long, so that nothing cuts them off.
      lessons(store, row.id),
      saidBefore(store, row.id, topic),
      `How it is built: ${format.structure}`,
      `Its length is what this structure asks for, up to ${LONGEST_PRODUCTION_SECONDS} seconds. The brief’s own ${USUAL_SECONDS} hold only where the structure names none.`,
      format.brandDirection && `Brand direction: ${format.brandDirection}`,
      fittingAssets(store, row.workspace_id, format.tags),
      postedTo(program),
    ]
      .filter(Boolean)
      .join('\n\n')
      .slice(0, 40_000),
    durationSeconds: USUAL_SECONDS,
    criteria: format.criteria.map(criterion => ({ ...criterion, evidenceKind: 'visual' })),
    referenceMediaIds: format.referenceMediaIds.filter(id =>
      store.get('SELECT 1 FROM media WHERE id = ?', id),
    ),
    referenceHashes: {},
    formatVersionId,
    companySourceVersionIds: [],
    candidateProjectIds: [],
  }
}

/** A series begins anew after its last topic, and its followers would see the same again. */
function saidBefore(store: Store, programId: string, topic: string): string {
  const [latest] = store
    .all<{ workspace_id: string; film_id: string }>(
      `SELECT s.workspace_id, s.film_id FROM program_slots s JOIN creative_runs r ON r.id = s.run_id
       WHERE s.program_id = ? AND r.brief ->> '$.topic' = ? AND s.film_id IS NOT NULL ORDER BY s.rowid DESC`,
      programId,
      topic,
    )
    .flatMap(({ workspace_id, film_id }) => postsOfFilm(store, workspace_id, film_id))
  if (!latest) return ''
  return `This series had a film on this topic before. Show and say something else of it than its post did: “${latest.intent.text.slice(0, 2000)}”`
}

/** What the library holds for the format's tags. */
function fittingAssets(store: Store, workspaceId: string, words: string[]): string {
  const found = words.length ? findAssets(store, workspaceId, { words, limit: MOST_ASSETS }) : []
  if (!found.length) return ''
  const lines = found.map(({ title, mediaId, mimeType }) => `- ${title} (${mediaId}, ${mimeType})`)
  return `Assets on hand that fit, found by ${words.join(', ')}:\n${lines.join('\n')}`
}

/** Those of earlier versions count too: they are often why there is a new one. */
function lessons(store: Store, programId: string): string {
  const accepted = store
    .all<{ document: string }>(
      `SELECT document FROM content_decisions WHERE program_id = ? AND status = 'accepted'
       ORDER BY rowid DESC LIMIT ${LATEST_LESSONS}`,
      programId,
    )
    .map(({ document }) => JSON.parse(document) as ContentDecisionDocument)
  if (!accepted.length) return ''
  const lines = accepted.map(
    ({ decision, title, rationale, limitations }) =>
      `- ${LESSON_DECISIONS[decision]}: ${title}. ${rationale.slice(0, 2000)}${limitations.length ? ` (Limits: ${limitations.join('; ').slice(0, 500)})` : ''}`,
  )
  return `What earlier posts taught, the latest first:\n${lines.join('\n')}`
}
