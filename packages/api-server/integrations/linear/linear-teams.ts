import { z } from 'zod'
import { readPages } from '../outside/read-pages.ts'
import { askLinear, type LinearAccess } from './ask-linear.ts'

const TEAMS = `query Teams($after: String) {
  organization { id name }
  teams(first: 100, after: $after) { nodes { id name } pageInfo { hasNextPage endCursor } }
}`

const page = z.object({
  organization: z.object({ id: z.string(), name: z.string() }),
  teams: z.object({
    nodes: z.array(z.object({ id: z.string(), name: z.string() })),
    pageInfo: z.object({ hasNextPage: z.boolean(), endCursor: z.string().nullish() }),
  }),
})

/** The Linear workspace of a key, and the teams that it may read. */
export async function linearTeams(access: LinearAccess) {
  let organization = { id: '', name: '' }
  const { rows } = await readPages(async (after?: string) => {
    const found = await askLinear(access, TEAMS, { after: after ?? null }, page)
    organization = found.organization
    const { nodes, pageInfo } = found.teams
    return { rows: nodes, next: pageInfo.hasNextPage ? pageInfo.endCursor : null }
  })
  // A list that goes round and round names them again.
  const teams = [...new Map(rows.map(team => [team.id, team])).values()]
  return { organization, teams }
}
