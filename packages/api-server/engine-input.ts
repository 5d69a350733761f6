import { z } from 'zod'
import { idOf } from './store/record-id.ts'

export const engine = z.enum(['claude', 'codex', 'deepseek'])
export const effort = z.enum(['low', 'medium', 'high', 'xhigh', 'max', 'ultra'])
export const model = z
  .string()
  .min(1)
  .max(100)
  .meta({ examples: ['claude-opus-5-5'] })
export const text = z.string().trim().min(1, 'Write something first.').max(200_000)
export const mediaIds = z.array(idOf('media')).max(20).optional()

/** How new agent work may be set up; what is left out is chosen by the server. */
export const startOptions = {
  engine: engine.optional(),
  model: model.optional(),
  effort: effort.nullish(),
  workingDirectory: z.string().max(4096).optional(),
  mediaIds,
}
