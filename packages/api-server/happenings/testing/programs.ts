import { expect } from 'vitest'
import type { programFollower } from '../../programs/follower.ts'
import { finishProduction } from '../../sample/finish-production.ts'
import { production } from '../../testing/requests/films.ts'
import { happened } from '../happening.ts'
import type { CasesOf, Stage } from './stage.ts'

/** At work, as it would be with a connected account. */
async function program({ founder, services: { store }, workspaceSlug, missionId }: Stage) {
  const criteria = [{ id: 'main-message', description: 'A berth is seen.', blocking: true }]
  const format = { title: 'Walkthrough', structure: 'Problem first.', referenceMediaIds: [], tags: [] }
  const { id: formatId } = await founder.saveContentFormat({
    workspaceSlug,
    document: { ...format, brandDirection: '', criteria },
  })
  const { id } = await founder.saveContentProgram({
    workspaceSlug,
    document: {
      missionId,
      title: 'Weekly',
      audience: 'Boaters',
      offer: 'Book a berth.',
      objective: 'Bookings',
      formatIds: [formatId],
      topics: ['Depth'],
      destinations: [],
      cronExpression: '0 9 * * 1',
      measurementQuestion: 'Do they watch?',
    },
  })
  store.write(() => store.run(`UPDATE content_programs SET state = 'active' WHERE id = ?`, id))
  return id
}
const state = async ({ founder, workspaceSlug }: Stage) =>
  (await founder.listContentPrograms({ workspaceSlug }))[0]!.document.state

const POSTS = `SELECT id, status FROM actions WHERE type = 'publish_social_post'`

/** A finished film of a series, whose post waits for the founder. */
async function seriesFilm(stage: Stage) {
  const { store } = stage.services
  const program_id = await program(stage)
  const { runId: run_id } = await production({ founder: stage.founder, own: stage }, {})
  const common = { workspace_id: stage.workspace.id, created_at: '' }
  const intent = {
    media: [{ mediaId: 'film', kind: 'video' }],
    destinations: [{ accountId: 'li', platform: 'linkedin' }],
    time: { kind: 'on_approval' },
  }
  const post = (postId: string, reason: string | null) => {
    const payload = JSON.stringify({ postId, reason, intent, labels: { li: 'Havn' } })
    const action = { type: 'publish_social_post', risk: 'Write', action_hash: '', status: 'Pending' }
    store.insert('actions', { ...common, ...action, id: postId, payload })
    const deliveries = JSON.stringify([{ accountId: 'li', status: 'pending' }])
    store.insert('social_posts', { ...common, id: postId, action_id: postId, revision: 1, deliveries })
  }
  const projectId = store.write(() => {
    const file = { ...common, mime_type: 'video/mp4' }
    store.insert('uploads', { ...file, key: 'film', bytes: 1 })
    store.insert('media', { ...file, id: 'film', storage_key: 'film', title: 'Depth' })
    post('programmes', 'The program produced it.')
    const slot = { run_id, program_id, version_id: '', post_id: 'programmes', film_id: 'film' }
    store.insert('program_slots', { ...common, ...slot })
    return finishProduction(store, stage.workspace.id, run_id, 'film')
  })
  return { post, projectId }
}

export const programCases: CasesOf<typeof programFollower> = {
  video: {
    async changed(stage) {
      const { projectId } = await seriesFilm(stage)
      const { founder, workspaceSlug } = stage
      const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
      const change = { expectedRevision: document.revision, document: { ...document, script: '690 kr each' } }
      await founder.saveVideoProject({ workspaceSlug, projectId, ...change })
      expect(stage.services.store.all(POSTS)).toEqual([{ id: 'programmes', status: 'Superseded' }])
    },
  },
  company: {
    async moved(stage) {
      const { store } = stage.services
      const id = await program(stage)
      const countsFrom = () => store.get('SELECT counts_from FROM content_programs WHERE id = ?', id)
      store.write(() =>
        store.run(`UPDATE content_programs SET counts_from = '2026-03-02T09:00:05.000Z' WHERE id = ?`, id),
      )
      await stage.founder.updateAccountTimezone({ timezone: 'America/New_York' })
      expect(countsFrom()).toEqual({ counts_from: '2026-03-02T14:00:05.000Z' })
    },
  },
  post: {
    async rejected(stage) {
      const { store } = stage.services
      const program_id = await program(stage)
      const { runId: run_id } = await production({ founder: stage.founder, own: stage }, {})
      const common = { workspace_id: stage.workspace.id, created_at: '' }
      store.write(touch => {
        const action = {
          type: 'publish_social_post',
          risk: 'Write',
          payload: JSON.stringify({ reason: 'Made.', intent: { media: [], time: { kind: 'on_approval' } } }),
          action_hash: '',
          status: 'Rejected',
          rejection_reason: 'Too loud.',
        }
        store.insert('actions', { ...common, ...action, id: 'a' })
        store.insert('social_posts', { ...common, id: 'p', action_id: 'a', revision: 1, deliveries: '[]' })
        store.insert('program_slots', { ...common, run_id, program_id, version_id: '', post_id: 'p' })
        happened(store, touch, 'post', 'rejected', { id: 'p', workspace_id: stage.workspace.id })
      })
      await stage.founder.resumeCreativeRun({ ...stage, runId: run_id, expectedRevision: 0 })
      const { run } = await stage.mission(run_id)
      const { turn } = await stage.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
      expect(turn!.messages[0]!.content).toBe('Rejected: the post of this film (post p). Too loud.')
    },
    async wanted(stage) {
      const { store } = stage.services
      const { post } = await seriesFilm(stage)
      store.write(touch => {
        post('founders', null)
        happened(store, touch, 'post', 'wanted', { id: 'founders', workspace_id: stage.workspace.id })
      })
      expect(store.all(POSTS)).toEqual([
        { id: 'programmes', status: 'Superseded' },
        { id: 'founders', status: 'Pending' },
      ])
    },
  },
  initiative: {
    async abandoned(stage) {
      await program(stage)
      await stage.abandon()
      expect(await state(stage)).toBe('paused')
    },
    async resolved(stage) {
      await program(stage)
      await stage.resolve()
      expect(await state(stage)).toBe('active')
    },
    async reopened(stage) {
      await program(stage)
      await stage.reopen()
      expect(await state(stage)).toBe('paused')
    },
  },
}
