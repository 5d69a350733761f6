// Linear as far as Quorvane reads it: the same types, arguments and refusals, over HTTP.
import { buildSchema, graphql } from 'graphql'
import { startService } from './outside-service.ts'

const SCHEMA = buildSchema(`
  type Query {
    organization: Organization!
    teams(first: Int, after: String): TeamConnection!
    issues(filter: IssueFilter, first: Int, after: String): IssueConnection!
  }
  input IssueFilter { id: IssueIDComparator, team: TeamFilter }
  input IssueIDComparator { in: [ID!] }
  input TeamFilter { id: IDComparator }
  input IDComparator { in: [ID!] }
  type Organization { id: ID!, name: String! }
  type PageInfo { hasNextPage: Boolean!, endCursor: String }
  type Team { id: ID!, name: String! }
  type TeamConnection { nodes: [Team!]!, pageInfo: PageInfo! }
  type WorkflowState { type: String! }
  type User { name: String! }
  type Issue {
    id: ID!, identifier: String!, title: String!, description: String, priority: Float!, url: String!,
    state: WorkflowState!, assignee: User, team: Team!
  }
  type IssueConnection { nodes: [Issue!]!, pageInfo: PageInfo! }
`)

interface Filter {
  id?: { in: string[] }
  team?: { id: { in: string[] } }
}
interface Asked {
  first?: number
  after?: string
  filter?: Filter
}

export interface StandInIssue {
  id: string
  title: string
  team: string
  state?: string
  description?: string | null
  priority?: number
  assignee?: string
}

export async function startLinear(key: string) {
  const state = { key, teams: ['harbour', 'office'], issues: [] as StandInIssue[] }
  const page = <Node extends { id: string }>(all: Node[], { first = 50, after }: Asked) => {
    const from = after ? all.findIndex(({ id }) => id === after) + 1 : 0
    const nodes = all.slice(from, from + first)
    return { nodes, pageInfo: { hasNextPage: from + first < all.length, endCursor: nodes.at(-1)?.id } }
  }
  const teamOf = (id: string) => ({ id, name: id.toUpperCase() })
  const root = {
    organization: { id: 'tidewater', name: 'Tidewater' },
    teams: (asked: Asked) => page(state.teams.map(teamOf), asked),
    issues: (asked: Asked) => {
      const { id, team } = asked.filter ?? {}
      const found = state.issues.filter(
        issue => (id?.in.includes(issue.id) ?? true) && (team?.id.in.includes(issue.team) ?? true),
      )
      return page(
        found.map(issue => ({
          description: null,
          priority: 0,
          ...issue,
          identifier: issue.id.toUpperCase(),
          url: `https://linear.app/tidewater/issue/${issue.id}`,
          state: { type: issue.state ?? 'backlog' },
          assignee: issue.assignee && { name: issue.assignee },
          team: teamOf(issue.team),
        })),
        asked,
      )
    },
  }
  const refusal = (message: string, extensions = {}) => ({ errors: [{ message, extensions }] })
  const service = await startService({
    refusal,
    async answer(request) {
      if (request.headers.get('authorization') !== state.key) {
        const extensions = { type: 'authentication error', userPresentableMessage: 'Not signed in.' }
        return Response.json(refusal('Authentication required', extensions), { status: 400 })
      }
      const { query, variables } = (await request.json()) as {
        query: string
        variables: Record<string, unknown>
      }
      const answer = await graphql({
        schema: SCHEMA,
        source: query,
        rootValue: root,
        variableValues: variables,
      })
      return Response.json(answer, { status: answer.data ? 200 : 400 })
    },
  })
  return { ...service, address: `${service.address}/graphql`, state }
}
