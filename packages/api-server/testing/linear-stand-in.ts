// Linear as far as Quorvane reads it: the same types, arguments and refusals, over HTTP.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { buildSchema, graphql } from 'graphql'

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
  const server = createServer(async (request, response) => {
    response.setHeader('content-type', 'application/json')
    if (request.headers.authorization !== state.key) {
      const extensions = { type: 'authentication error', userPresentableMessage: 'Not signed in.' }
      response.statusCode = 400
      return response.end(JSON.stringify({ errors: [{ message: 'Authentication required', extensions }] }))
    }
    const { query, variables } = (await json(request)) as {
      query: string
      variables: Record<string, unknown>
    }
    const answer = await graphql({
      schema: SCHEMA,
      source: query,
      rootValue: root,
      variableValues: variables,
    })
    if (!answer.data) response.statusCode = 400
    response.end(JSON.stringify(answer))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/graphql`,
    state,
    close: () =>
      new Promise<void>(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
