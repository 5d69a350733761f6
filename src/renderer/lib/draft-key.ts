/** Where a screen keeps an unsent draft: never shared between accounts or workspaces. */
export function accountDraftKey(
  prefix: string,
  accountId: string | null | undefined,
  workspaceId: string | null | undefined,
  documentId?: unknown,
): string {
  if (!accountId || !workspaceId) throw new Error('Draft storage requires an account and workspace identity')
  return `${prefix}:v2:${JSON.stringify([accountId, workspaceId, documentId])}`
}
