import type { SalesTalk } from '@quorvane/api-server'
import type { MouseEventHandler, ReactNode } from 'react'
import { Button } from '../../components/Button.tsx'
import styles from './Sales.module.css'
import { SalesAgentRoom } from './SalesAgentRoom.tsx'

interface RecordRoomProps {
  bar: ReactNode
  notices: ReactNode
  /** Null while the record isn't saved yet: then there is nothing to talk about, and `noRoom` says so. */
  talk: { recordId: string; talk: SalesTalk } | null
  noRoom: string
  onClickCapture: MouseEventHandler
  children: ReactNode
}

/** A sales record with its fields, and the agent who works on it beside them; narrow, beneath them. */
export const RecordRoom = ({ bar, notices, talk, noRoom, onClickCapture, children }: RecordRoomProps) => (
  <div className={styles.room} onClickCapture={onClickCapture}>
    {bar}
    <div className={styles.columns}>
      <div className={styles.document}>
        <div className={styles.notices}>{notices}</div>
        {children}
      </div>
      {talk ? (
        <SalesAgentRoom key={talk.recordId} {...talk} />
      ) : (
        <aside className={styles.agent}>
          <p className={styles.nothing}>{noRoom}</p>
        </aside>
      )}
    </div>
  </div>
)

interface SaveRecordProps {
  editor: { isNew: boolean; isDirty: boolean; saving: boolean; save(): Promise<unknown> }
  /** A save of any sales record is under way. */
  isAtWork: boolean
  /** What the button says of a new one. */
  create: string
}

export const SaveRecord = ({ editor, isAtWork, create }: SaveRecordProps) => (
  <Button
    variant="primary"
    takesFields
    disabled={(!editor.isNew && !editor.isDirty) || editor.saving}
    busy={isAtWork}
    busyLabel="Saving…"
    onClick={() => void editor.save()}
  >
    {editor.isNew ? create : 'Save'}
  </Button>
)
