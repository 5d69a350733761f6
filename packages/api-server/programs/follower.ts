import type { Follower } from '../happenings/happening.ts'
import { changeState, type ProgramRow } from './program.ts'

export const programFollower = {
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
