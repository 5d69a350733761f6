import { z } from 'zod'

/** The `updatedAt` of the record that a screen has already: of the events it is sent only what came since. */
export const knownUntil = z.object({ knownUntil: z.iso.datetime().optional() })
