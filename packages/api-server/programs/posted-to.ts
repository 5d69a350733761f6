// Where a programme's films are posted, told to the agent that makes them.
import { postLimit, socialPlatformName } from '@quorvane/operating-contracts'
import { briefOf, runById } from '../productions/run.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { type EditedProgram, editedOf, findProgram } from './program.ts'

export function postedTo({ destinations }: EditedProgram): string {
  const platforms = [...new Set(destinations.map(({ platform }) => platform))]
  const places = platforms.map(platform => {
    const limit = postLimit({ platform, privacyLevels: [] })
    return `- ${socialPlatformName(platform)}${limit ? `: ${limit}` : ''}`
  })
  return `The film and its text are posted on:\n${places.join('\n')}`
}

/** The brief names those of its day, and the post goes to those of today. */
export const changedPlaces: GivenSource = (store, { id, workspace_id }) => {
  const run = runById(store, id)
  if (!run?.program_id) return null
  const program = editedOf(findProgram(store, workspace_id, run.program_id))
  const places = postedTo(program)
  if (!program.destinations.length || briefOf(run).guidance?.includes(places)) return null
  return { text: `The founder has changed where it goes since the brief. ${places}`, sources: [] }
}
