import { z } from 'zod'
import { askLinear, type LinearAccess } from './ask-linear.ts'

const ISSUES = `query Issues($filter: IssueFilter, $first: Int, $after: String) {
  issues(filter: $filter, first: $first, after: $after) {
    nodes { id identifier title description priority url state { type } assignee { name } }
    pageInfo { hasNextPage endCursor }
  }
}`

const issue = z.object({
  id: z.string(),
  identifier: z.string(),
  title: z.string(),
  description: z.string().nullish(),
  priority: z.number(),
  url: z.string(),
  state: z.object({ type: z.string() }),
  assignee: z.object({ name: z.string() }).nullish(),
})
export type LinearIssue = z.output<typeof issue>

const page = z.object({
  issues: z.object({
    nodes: z.array(issue),
    pageInfo: z.object({ hasNextPage: z.boolean(), endCursor: z.string().nullish() }),
  }),
})

export interface IssueQuestion {
  teamIds: readonly string[]
  /** Only these. */
  issueIds?: readonly string[]
  limit: number
  cursor?: string | undefined
}

export async function linearIssues(access: LinearAccess, question: IssueQuestion) {
  const { teamIds, issueIds, limit, cursor } = question
  const filter = { team: { id: { in: teamIds } }, ...(issueIds && { id: { in: issueIds } }) }
  const { issues } = await askLinear(access, ISSUES, { filter, first: limit, after: cursor }, page)
  const { hasNextPage, endCursor } = issues.pageInfo
  return { issues: issues.nodes, nextCursor: (hasNextPage && endCursor) || undefined }
}
