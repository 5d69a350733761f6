export type NotificationKind =
  | 'run_finished'
  | 'run_failed'
  | 'run_stopped'
  | 'approval_pending'
  | 'prompt_pending'
  | 'design_ready'
  | 'design_failed'
  | 'media_finished'
  | 'media_failed'
  | 'reply_pending'
  | (string & {})

export interface NotificationRecord {
  id: string
  kind: NotificationKind
  title: string
  body: string
  /** A route of the application, possibly with a query. */
  route: string
  createdAt: string
  readAt: string | null
}

export interface NotificationList {
  /** Newest first. */
  items: NotificationRecord[]
  unreadCount: number
}
