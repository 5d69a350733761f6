import { z } from 'zod'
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
  const teams: { id: string; name: string }[] = []
  let after: string | null = null
  for (;;) {
    const { organization, teams: found }: z.output<typeof page> = await askLinear(
      access,
      TEAMS,
      { after },
      page,
    )
    teams.push(...found.nodes)
    after = found.pageInfo.endCursor ?? null
    if (!found.pageInfo.hasNextPage || !after) return { organization, teams }
  }
}
