import { sameClockIn } from '@quorvane/operating-contracts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { goesOnFrom } from '../decisions/goes-on-from.ts'
import type { Follower } from '../happenings/happening.ts'
import { notify } from '../notifications/notify.ts'
import { postsOfFilm } from '../social/film-posts.ts'
import { actionOfPost, findPost, postRecord } from '../social/post.ts'
import { openRun } from '../turns/speak.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { documentOf, findProject, isSameFilm } from '../video/project.ts'
import { takeBack } from './corrected-film.ts'
import { changeState, type ProgramRow } from './program.ts'
import type { Slot } from './slot.ts'

export const programFollower = {
  company: {
    /** Whoever flies west meets Monday morning twice, and wants one film of it. */
    moved(store, _touch, { id, from, to }) {
      for (const { id: programId, counts_from } of store.all<ProgramRow>(
        'SELECT * FROM content_programs WHERE workspace_id = ? AND counts_from IS NOT NULL',
        id,
      ))
        store.run(
          'UPDATE content_programs SET counts_from = ? WHERE id = ?',
          sameClockIn(new Date(counts_from!), from, to).toISOString(),
          programId,
        )
    },
  },
  video: {
    /** The founder would approve the film as it was. Its next cut is proposed anew. */
    changed(store, touch, { id, workspace_id: workspaceId, before }) {
      if (isSameFilm(before, documentOf(findProject(store, workspaceId, id)))) return
      const why = 'Its film is being corrected, and comes with a new post.'
      // Whoever only tried a word, and doesn't resume the film, would miss its post without knowing why.
      for (const { run_id: runId, post_id: postId } of store.all<Slot>(
        'SELECT s.* FROM program_slots s JOIN creative_renders c ON c.media_id = s.film_id WHERE c.project_id = ?',
        id,
      ))
        if (takeBack(store, touch, workspaceId, postId, why) && !openRun(store, runId))
          notify(store, touch, workspaceId, {
            kind: 'media_finished',
            title: `Its post waits for the new film: ${nameOf(conversationById(store, runId))}`,
            body: 'You changed the film, so its post was taken back. Press “Resume production”: the new film comes with a new post.',
            route: `/video/runs/${runId}`,
          })
    },
  },
  post: {
    /** Its film's agent goes on from what is to be better: nobody writes to it, or resumes a film that is ready. */
    rejected(store, touch, { id, workspace_id: workspaceId }) {
      const row = findPost(store, workspaceId, id)
      const { reason, intent } = postRecord(store, row)
      // The founder's own had taken the place of the programme's, if only on one account. That is proposed anew.
      if (reason === null) {
        const others = postsOfFilm(store, workspaceId, intent.media[0]?.mediaId).map(other => other.id)
        for (const postId of [id, ...others]) {
          takeBack(store, touch, workspaceId, postId)
          store.run('UPDATE program_slots SET post_id = NULL WHERE post_id = ?', postId)
        }
        return
      }
      const slot = store.get<{ run_id: string }>('SELECT run_id FROM program_slots WHERE post_id = ?', id)
      if (!slot) return
      const action = actionOfPost(store, row)
      const about = { kind: 'post' as const, id, name: 'the post of this film' }
      const news = { what: 'Rejected', about, text: action.rejection_reason }
      const goesOn = goesOnFrom(conversationById(store, slot.run_id), action)
      tellAgent(store, touch, slot.run_id, news, { goesOn })
    },
    /** The programme's own of the same film would bring it there twice. What that leaves to post is proposed anew. */
    wanted(store, touch, { id, workspace_id: workspaceId }) {
      const { intent, destinations } = postRecord(store, findPost(store, workspaceId, id))
      const isThere = (accountId: string) => destinations.some(one => one.accountId === accountId)
      for (const other of postsOfFilm(store, workspaceId, intent.media[0]?.mediaId))
        if (other.id !== id && other.destinations.some(({ accountId }) => isThere(accountId)))
          takeBack(store, touch, workspaceId, other.id)
    },
  },
  initiative: {
    abandoned(store, touch, { id }) {
      for (const row of store.all<ProgramRow>(
        `SELECT * FROM content_programs WHERE state = 'active' AND document ->> 'missionId' = ?`,
        id,
      ))
        changeState(store, touch, row, 'paused')
    },
    // It may go on for as long as its posts are worth it; begun again, only by the founder.
    resolved: 'stays',
    reopened: 'stays',
  },
} satisfies Follower
