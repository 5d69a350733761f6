/*
 * Fills a store with the rows that a workspace gathers over years, for benchmarks that read them
 * back. One running number ties the rows together: build-7, ad-7 and design-7 all refer to
 * mission-7, and every row's time is derived from a number as well. The actions take two ranges of
 * numbers, one for proposals that still wait and one for the posts. `insertRecords` wraps
 * everything in one write, while the functions for single records open none themselves.
 */
import { actionHash, canonicalJson } from '../packages/api-server/store/canonical-json.ts'
import type { Store } from '../packages/api-server/store/store.ts'

/**
 * Also the distance between the two ranges of action numbers, so `insertAction` and `insertPost`
 * depend on it.
 */
export const MANY = 10_000

/** A company after years: as many initiatives, Builds, ads, designs, posts and proposals that wait. */
export const insertRecords = (store: Store, workspaceId: string) =>
  // One transaction for all: the subject is reading them.
  store.write(() => {
    for (let number = 0; number < MANY; number++) {
      insertMission(store, workspaceId, number)
      insertBuild(store, workspaceId, number)
      insertAd(store, workspaceId, number)
      insertDesign(store, workspaceId, number)
      insertPost(store, workspaceId, number)
      insertAction(store, workspaceId, number, 'approve_initiative_plan', { target: 'Sell more berths' })
    }
  })

/**
 * Counts seconds back from now, so a higher number is older: at(9999) lies some 2 hours 46 minutes
 * back. A negative number lies ahead. The clock is read at each call, so two calls with the same
 * number can differ slightly.
 */
const at = (number: number) => new Date(Date.now() - number * 1000).toISOString()

export function insertMission(store: Store, workspace_id: string, number: number) {
  // Kept in a variable so that the rows of one initiative carry exactly the same time.
  const created_at = at(number)
  const id = `mission-${number}`
  const common = { workspace_id, created_at }
  store.insert('conversations', {
    ...common,
    id,
    kind: 'initiative',
    title: `Initiative ${number}`,
    objective: 'Sell more berths',
    engine: 'claude',
    model: 'claude-opus-5-5',
    updated_at: created_at,
  })
  const conversation_id = id
  store.insert('runs', {
    ...common,
    id: `run-${number}`,
    conversation_id,
    engine: 'claude',
    model: 'x',
    status: 'Completed',
    finished_at: created_at,
  })
  // Three replies of 240 characters for each initiative, which makes 30,000 messages when
  // `insertRecords` is done.
  for (const reply of [1, 2, 3])
    store.insert('messages', {
      ...common,
      id: `reply-${number}-${reply}`,
      conversation_id,
      role: 'Agent',
      content: 'A reply of some length. '.repeat(10),
      updated_at: created_at,
    })
  store.insert('links', { ...common, conversation_id, kind: 'plan', ref: `plan-${number}`, title: 'Plan' })
}

/** Each with what it changed. */
function insertBuild(store: Store, workspace_id: string, number: number) {
  const id = `build-${number}`
  store.insert('conversations', {
    id,
    workspace_id,
    kind: 'build',
    title: `Build ${number}`,
    objective: 'Sell more berths',
    engine: 'claude',
    model: 'claude-opus-5-5',
    initiative_id: `mission-${number}`,
    created_at: at(number),
    updated_at: at(number),
  })
  // Shares its id with the conversation above. The diff has 17,000 characters, 170 million over
  // all Builds, so a list that loaded this column would show it clearly in its time.
  store.insert('builds', {
    id,
    workspace_id,
    diff: '+ A line of code\n'.repeat(1000),
    completed_at: at(number),
  })
}

function insertAd(store: Store, workspace_id: string, number: number) {
  const id = `ad-${number}`
  // The fields that stay the same for every ad but for the name; the end, one day ahead through
  // at(-86_400), is added on insertion.
  const document = { name: `Ad ${number}`, platform: 'metaads', currency: 'EUR', dailyBudgetCents: 500 }
  store.insert('ads', {
    id,
    workspace_id,
    mission_id: `mission-${number}`,
    provider_ad_id: `network-${number}`,
    status: 'paused',
    document: JSON.stringify({ ...document, endsAt: at(-86_400), lastError: null }),
    created_at: at(number),
    updated_at: at(number),
  })
  // The first ten characters of an ISO time are its date in UTC. The spending falls on the day of
  // the run, and so within the 28 days that the benchmark of the lists asks for.
  store.insert('ad_spend', { ad_id: id, workspace_id, day: at(0).slice(0, 10), cents: 400, results: 3 })
}

/** Each with the source of a few screens, and their pictures. */
function insertDesign(store: Store, workspace_id: string, number: number) {
  const id = `design-${number}`
  const common = { workspace_id, created_at: at(number) }
  // The heavy part of a design, over 20,000 characters, goes into the version alone. The job
  // further down carries just the ids that lead to it.
  const content = JSON.stringify({ checkpoint: 2, screenshots: 'x'.repeat(20_000) })
  // `version_id` already names the version that is inserted next, which has the same id as the
  // artifact.
  store.insert('artifacts', {
    ...common,
    id,
    title: 'Board',
    type: 'studio_design_handoff',
    version_id: id,
    updated_at: at(number),
  })
  store.insert('artifact_versions', {
    ...common,
    id,
    artifact_id: id,
    content,
    content_hash: 'x',
    source: 'agent',
  })
  store.insert('design_jobs', {
    ...common,
    id,
    mission_id: `mission-${number}`,
    title: 'Board',
    prompt: 'Draw the board',
    status: 'approved',
    project_id: 'board',
    result: JSON.stringify({
      projectId: 'board',
      checkpoint: 2,
      artifactId: id,
      versionId: id,
      contentHash: 'x',
    }),
    updated_at: at(number),
  })
}

/**
 * Builds the chain behind a published post: an approved action, its execution, the post with its
 * delivery, and a reading of its views. The action's number is shifted by MANY, so post-7 belongs
 * to action-10007 and cannot collide with action-7, the waiting proposal.
 */
function insertPost(store: Store, workspace_id: string, number: number) {
  const place = { accountId: 'ours', platform: 'x' }
  const action_id = insertAction(
    store,
    workspace_id,
    MANY + number,
    'publish_social_post',
    {
      connectionId: 'x',
      reason: null,
      labels: { ours: 'Ours' },
      intent: {
        text: 'A post of some length. '.repeat(10),
        media: [],
        destinations: [{ ...place, caption: 'A post of some length.', settings: {} }],
        time: { kind: 'on_approval' },
      },
    },
    'Approved',
  )
  const common = { workspace_id, created_at: at(number) }
  store.insert('executions', {
    ...common,
    id: `execution-${number}`,
    action_id,
    state: 'succeeded',
    updated_at: at(number),
  })
  store.insert('social_posts', {
    ...common,
    id: `post-${number}`,
    action_id,
    revision: 1,
    deliveries: JSON.stringify([
      {
        id: 'd',
        accountId: 'ours',
        status: 'published',
        publishedAt: at(number),
        postUrl: null,
        error: null,
      },
    ]),
  })
  // Taken seven days after the post's own time, in keeping with `day: 7`. The views equal the
  // number, so the posts differ in their results.
  store.insert('post_readings', {
    post_id: `post-${number}`,
    account_id: 'ours',
    day: 7,
    workspace_id,
    captured_at: at(number - 7 * 86_400),
    metrics: JSON.stringify([{ id: 'views', label: 'Views', value: number, unit: 'count' }]),
  })
}

/**
 * Stores the payload in canonical form and hashes the same object, so that the two belong
 * together. The remainder brings the shifted numbers of posts back to an initiative that exists:
 * 10007 % 10000 = 7. The id is returned for rows that refer to the action.
 */
function insertAction(
  store: Store,
  workspace_id: string,
  number: number,
  type: string,
  payload: object,
  status = 'Pending',
) {
  const id = `action-${number}`
  store.insert('actions', {
    id,
    workspace_id,
    mission_id: `mission-${number % MANY}`,
    type,
    risk: 'Low',
    payload: canonicalJson(payload),
    action_hash: actionHash(payload),
    status,
    created_at: at(number),
  })
  return id
}
