import { designWork } from '../designs/design-work.ts'
import { cutWork } from '../productions/cut-work.ts'
import { turnWork } from './turn-work.ts'

export const WORKS = [turnWork, designWork, cutWork]

type Work = (typeof WORKS)[number]

/** What comes with a claim, by the kind of work. */
export type ClaimedWork = { [One in Work as One['kind']]?: ReturnType<One['given']> }
