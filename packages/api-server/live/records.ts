export type ChangedEntity =
  | 'mission'
  | 'action'
  | 'case'
  | 'work_item'
  | 'automation_run'
  | 'observation'
  | 'artifact'
  | 'metric'
  | 'sales'
  | 'social'
  | 'inbox'
  /** What is said in a thread, without the list: read anew, that asks all networks, and X takes money for it. */
  | 'inbox_thread'
  | 'video'
  | 'notification'
  | 'build'
  | 'workspace'
  /** First item of a new stream: nothing changed, but its id is where to resume from. */
  | 'connected'
  /** What was missed is no longer held: read everything again. */
  | 'resync'

/** Says that a record changed, never how: whoever shows it reads it again. */
export interface WorkspaceChange {
  entity: ChangedEntity
  id: string | null
  missionId: string | null
}
