/** When the automation’s last run that ended well began, for the run given: what came since, its agent can’t know yet. */
export const LAST_RUN = `ifnull((
       SELECT c.created_at FROM conversations this
         JOIN conversations c ON c.subject_id = this.subject_id AND c.rowid < this.rowid
         JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
       WHERE this.id = ? ORDER BY c.rowid DESC LIMIT 1), '')`
