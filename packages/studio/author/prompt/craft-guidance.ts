// The standing guidance on the quality of a design. It names no product, and travels on a command line of limited
// length: keep it below 24 kB.
import { DIRECTION } from './craft/direction.ts'
import { MEDIA_CRAFT } from './craft/media.ts'
import { ATTENDED_CHECK, DIAGNOSIS, SELF_REVIEW } from './craft/review.ts'
import { VISUALS } from './craft/visuals.ts'

/** Where the founder watches the canvas, the author reviews nothing formally. */
export const designCraftGuidance = (attended: boolean): string =>
  [
    '# Design craft',
    'This guidance applies to every design turn, for any product, company or audience.',
    DIRECTION,
    VISUALS,
    MEDIA_CRAFT,
    DIAGNOSIS,
    attended ? ATTENDED_CHECK : SELF_REVIEW,
  ].join('\n\n')
