/*
 * Checks where each entry of a mission's stream lands and what a folded group of rows says in one
 * line. Small builders make raw events, messages and links, which go through mapMissionDetail
 * before the code under test sees them, so the cases cover the mapping as well. For the stream
 * cases each entry is then cut down to a short string, so an expected list reads from top to
 * bottom like the screen. Both tables work out their inputs while the file loads, so a throw in
 * the mapping stops the whole file instead of failing one case.
 */
import type { InitiativeBuild, MissionRecord } from '@quorvane/api-server'
import { expect, it } from 'vitest'
import { mapMissionDetail } from '../../../data/initiative-room.model.ts'
import { missionEvent, missionLink, missionMessage, missionRecord } from '../../../testing/records.ts'
import { foldLine } from './graph-row.ts'
import { streamEntries } from './stream-entries.ts'

/**
 * The cast through unknown lets a partial Build pass: code that starts to read another field gets
 * undefined here, with no type error.
 */
const build = { id: 'b1', title: 'Import', blocked: [], agents: [] } as unknown as InitiativeBuild

const call = (title: string) => missionEvent({ type: 'tool_call', toolName: 'claude/Other', title })
const note = (title: string) => missionEvent({ type: 'thinking', title })
const says = (content: string) => missionMessage({ role: 'Agent', userId: null, content })
/**
 * The ref must match that of a link in the record for the save to place drafts or a document; in
 * the title it is only text.
 */
const saved = (ref: string) =>
  missionEvent({ type: 'artifact', title: `Wrote ${ref}`, resourceType: 'artifact', resourceId: ref })
const about = (resourceType: string, resourceId: string) =>
  missionEvent({ type: 'note', title: `About ${resourceId}`, resourceType, resourceId })
/**
 * The report and the design share artifact a1, so it is versionId that tells a matching report
 * (v1) from a stale one (v0).
 */
const reported = (versionId: string) => ({
  ...about('artifact', 'a1'),
  title: 'Design ready for review: Board',
  metadata: { result: { versionId } },
})
/**
 * projectId falls back to ref, so two designs belong to different projects unless a case passes
 * the same one, as the 'p' case does.
 */
const design = (ref: string, versionId: string, projectId = ref) =>
  missionLink({
    ref,
    kind: 'design_request',
    title: ref,
    metadata: { status: 'review', result: { projectId, versionId, artifactId: 'a1', contentHash: 'h' } },
  })

const atWork = (ref: string, status: string) =>
  missionLink({ ref, kind: 'design_request', title: ref, metadata: { status } })

/**
 * Messages and events go in one list so that a case can state their order across both kinds.
 */
type Told = ReturnType<typeof missionEvent> | ReturnType<typeof missionMessage>

/** The stream of a record whose rows come one minute after the other, each entry by its key or its fold. */
function streamOf(told: Told[], record: Partial<MissionRecord> = {}, planWaits = false) {
  // The record keeps events and messages apart, which loses their common order; only createdAt can
  // restore it.
  const events: MissionRecord['events'] = []
  const messages: MissionRecord['messages'] = []
  told.forEach((one, index) => {
    // The index is used as the minute, so row 0 is at 12:00 and row 3 at 12:03; past 59 it rolls
    // into the next hour and stays in order.
    const at = new Date(Date.UTC(2026, 2, 2, 12, index)).toISOString()
    // Both kinds share one numbering, so r2 is the third row told, whichever array it ends up in.
    if ('role' in one) messages.push({ ...one, id: `r${index}`, createdAt: at, updatedAt: at })
    else events.push({ ...one, id: `r${index}`, createdAt: at })
  })
  const run = { id: 'run', status: 'Running' as const, errorMessage: null, finishedAt: null }
  // A case may replace the run through record, but events and messages come last so that the told
  // rows win.
  const mission = mapMissionDetail(
    missionRecord({ run: { ...run, capabilities: { model: null } }, ...record, events, messages }),
  )
  // A fold is shown by its size and drafts by their ids in order, so the cases check grouping and
  // order too.
  return streamEntries(mission, planWaits).map(entry =>
    entry.kind === 'fold'
      ? `fold of ${entry.rows.length}`
      : entry.kind === 'drafts'
        ? `drafts ${entry.artifactIds.join(' ')}`
        : entry.key,
  )
}

const drafts = { artifacts: ['d1', 'd2'].map(id => ({ id, title: id })) }
const draftLinks = ['d1', 'd2'].map(ref => missionLink({ ref, kind: 'plan_draft' }))
/**
 * The same artifact d1 as among the drafts, but linked as a discussion_note, which makes it a
 * document entry instead.
 */
const notes = [missionLink({ ref: 'd1', kind: 'discussion_note' })]
const review = { artifactId: 'a9', summary: '', answers: [], founderSteps: [] }
const discussion = { ...missionRecord().engineOptions, surface: 'company_discussion' as const }

// In the drafts case, d2 is first saved at r0 and d1 at r3, which gives the order d2 d1, while the
// last save, r4, sets the place: after the fold of r3 and r4, before r5.
it.each<[string, ReturnType<typeof streamOf>, string[]]>([
  ['one quiet row stands alone', streamOf([says('a'), call('x'), says('b')]), ['r0', 'r1', 'r2']],
  [
    'quiet rows that follow each other fold',
    streamOf([says('a'), call('x'), note('y')]),
    ['r0', 'fold of 2'],
  ],
  [
    'drafts stand after the last save, in the order of their first',
    streamOf([saved('d2'), call('x'), says('a'), saved('d1'), saved('d2'), says('b')], {
      ...drafts,
      links: draftLinks,
    }),
    ['fold of 2', 'r2', 'fold of 2', 'drafts d2 d1', 'r5'],
  ],
  [
    'drafts that were never saved close the stream',
    streamOf([says('a')], { ...drafts, links: draftLinks }),
    ['r0', 'drafts d1 d2'],
  ],
  ['drafts need a row to stand after', streamOf([], { ...drafts, links: draftLinks }), []],
  [
    'drafts give way to the plan that awaits approval',
    streamOf([saved('d1')], { ...drafts, links: draftLinks }, true),
    ['r0'],
  ],
  [
    'a document stands after its last save',
    streamOf([saved('d1'), says('a'), saved('d1'), says('b')], { ...drafts, links: notes }),
    ['r0', 'r1', 'r2', 'document d1', 'r3'],
  ],
  [
    'a design stands where it was reported first, and only there',
    streamOf([reported('v1'), says('a'), reported('v1')], { links: [design('j1', 'v1')] }),
    ['design j1', 'r1'],
  ],
  [
    'a report of a version that no design has is quiet',
    streamOf([reported('v0'), call('x')], { links: [design('j1', 'v1')] }),
    ['fold of 2', 'design j1'],
  ],
  [
    'a design at work shows before it has a result, a failed one doesn’t',
    streamOf([], { links: [atWork('j2', 'running'), atWork('j1', 'failed')] }),
    ['design j2'],
  ],
  [
    'of the designs that no row reports only the newest of a project shows',
    streamOf([], { links: [design('j2', 'v2', 'p'), design('j1', 'v1', 'p')] }),
    ['design j2'],
  ],
  [
    'a Build stands at its first row; later ones are rows',
    streamOf([about('build', 'b1'), about('build', 'b1')], { builds: [build] }),
    ['build b1', 'r1'],
  ],
  ['a Build that no row names comes last', streamOf([says('a')], { builds: [build] }), ['r0', 'build b1']],
  ['a row about an unknown Build is a row', streamOf([about('build', 'b2')]), ['r0']],
  [
    'the closing review stands at its last row',
    streamOf([about('closing_review', 'a9'), says('a'), about('closing_review', 'a9')], {
      closingReview: review,
    }),
    ['r0', 'r1', 'closing review'],
  ],
  [
    'what was set up stands at its first row, and otherwise only in the drawer',
    streamOf([about('automation', 's1'), about('automation', 's1')], {
      setup: [
        { id: 's1', kind: 'automation', name: 'Report' },
        { id: 's2', kind: 'automation', name: 'Other' },
      ],
    }),
    ['setup s1', 'r1'],
  ],
  [
    'an open discussion offers its latest answer as an idea',
    streamOf([says('a'), says('b'), missionMessage()], { engineOptions: discussion }),
    ['r0', 'r1', 'handoff', 'r2'],
  ],
  [
    'an archived one does not',
    streamOf([says('a')], { engineOptions: discussion, stage: 'Abandoned' }),
    ['r0'],
  ],
])('%s', (_rule, stream, expected) => expect(stream).toEqual(expected))

/**
 * Returns the mapped graph rows without passing them through streamEntries, so foldLine gets
 * exactly the rows a case lists.
 */
const rows = (...events: ReturnType<typeof missionEvent>[]) =>
  mapMissionDetail(
    missionRecord({
      run: {
        id: 'r',
        status: 'Running',
        errorMessage: null,
        finishedAt: null,
        capabilities: { model: null },
      },
      events: events.map((event, index) => ({ ...event, id: `${index}` })),
    }),
  ).graph

// The count includes repeats, while the summary merges them: five calls with four different titles
// show three, with ×2 on the repeated one, and leave +1 more. Where a note is present its text
// replaces the tool titles, and a bracketed heading stands in for the text below it.
it.each([
  [
    rows(call('Read: src/a'), call('Read: src/a'), note('Planning the next step')),
    '1 update, 2 tool calls',
    'Planning the next step',
  ],
  [
    rows(...['grep x', 'read a', 'read a', 'edit b', 'write c'].map(call)),
    '5 tool calls',
    'grep x · read a ×2 · edit b · +1 more',
  ],
  [rows(note('[Host restarted]\nIts turn goes on.')), '1 update', 'Host restarted'],
])('says in one line what was done', (fold, count, summary) =>
  expect(foldLine(fold)).toEqual({ count, summary }),
)
