import type { Follower } from '../happenings/happening.ts'
import { endObservationsOf } from './observation-status.ts'

export const observationFollower = {
  initiative: {
    abandoned: (store, touch, { id }) => endObservationsOf(store, touch, id, 'The initiative was abandoned.'),
    // What it reached may be watched for as long as the founder wants to know.
    resolved: 'stays',
    reopened: 'stays',
  },
} satisfies Follower
