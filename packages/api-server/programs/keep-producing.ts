import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { beginDueSlots } from './begin-slots.ts'
import { proposeCuts } from './propose-cuts.ts'

/** Keeps active programmes at work: runs on their cadence, and posts from what those produced. */
export const keepProducing = (services: Services) =>
  lookOften({ everySeconds: 15, name: 'programs' }, () => {
    beginDueSlots(services.store)
    return proposeCuts(services)
  })
