import { sameClockIn } from '@quorvane/operating-contracts'
import { conversationById } from '../conversations/conversation.ts'
import { goesOnFrom } from '../decisions/goes-on-from.ts'
import type { Follower } from '../happenings/happening.ts'
import { actionOfPost, findPost } from '../social/post.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { changeState, type ProgramRow } from './program.ts'
import { giveWay } from './propose-cuts.ts'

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
  post: {
    /** Its film's agent goes on from what is to be better: nobody writes to it, or resumes a film that is ready. */
    rejected(store, touch, { id, workspace_id }) {
      const slot = store.get<{ run_id: string }>('SELECT run_id FROM program_slots WHERE post_id = ?', id)
      if (!slot) return
      const action = actionOfPost(store, findPost(store, workspace_id, id))
      const about = { kind: 'post' as const, id, name: 'the post of this film' }
      const news = { what: 'Rejected', about, text: action.rejection_reason }
      const goesOn = goesOnFrom(conversationById(store, slot.run_id), action)
      tellAgent(store, touch, slot.run_id, news, { goesOn })
    },
    /** At once: the programme's post of the same film waits beside it, and would be approved, too. */
    sent: giveWay,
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
