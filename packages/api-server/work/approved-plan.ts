import type { Store } from '../store/store.ts'

export interface ApprovedDocument {
  artifactId: string
  versionId: string
  title: string
  content: string
}

/** The plan's documents as the founder approved them; what was written into them since is no part of it. */
export const approvedDocuments = (store: Store, missionId: string): ApprovedDocument[] =>
  store.all(
    `SELECT value ->> 'artifactId' AS artifactId, value ->> 'versionId' AS versionId, value ->> 'title' AS title,
       value ->> 'content' AS content
     FROM json_each((SELECT payload FROM actions WHERE mission_id = ? AND type = 'approve_initiative_plan'
       AND status = 'Executed' ORDER BY rowid DESC LIMIT 1), '$.plans')`,
    missionId,
  )

/** A Build is held to the plan's text that was approved; everybody else reads the newest. */
export const approvedFor = (
  store: Store,
  { initiative_id: initiativeId }: { initiative_id: string | null },
  artifactId: string,
): ApprovedDocument | undefined =>
  initiativeId
    ? approvedDocuments(store, initiativeId).find(plan => plan.artifactId === artifactId)
    : undefined
