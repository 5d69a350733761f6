import type { SalesTalk } from '@quorvane/api-server'
import { type MouseEventHandler, type ReactNode, useRef } from 'react'
import { Button } from '../../components/Button.tsx'
import { findWrong } from '../../components/fields/ask-fields.ts'
import styles from './Sales.module.css'
import { SalesAgentRoom } from './SalesAgentRoom.tsx'

interface RecordRoomProps {
  bar: ReactNode
  notices: ReactNode
  /** Null while the record isn't saved yet: then there is nothing to talk about, and `noRoom` says so. */
  talk: { recordId: string; talk: SalesTalk } | null
  noRoom: string
  editor: { isDirty: boolean; save(): Promise<unknown>; holdLinks: MouseEventHandler }
  children: ReactNode
}

/** A sales record with its fields, and the agent who works on it beside them; narrow, beneath them. */
export function RecordRoom({ bar, notices, talk, noRoom, editor, children }: RecordRoomProps) {
  const fields = useRef<HTMLDivElement>(null)
  const saveEdits = async () => findWrong(fields.current!) ?? editor.save()
  return (
    <div className={styles.room} onClickCapture={editor.holdLinks}>
      {bar}
      <div className={styles.columns}>
        <div ref={fields} className={styles.document}>
          <div className={styles.notices}>{notices}</div>
          {children}
        </div>
        {talk ? (
          <SalesAgentRoom key={talk.recordId} {...talk} saveEdits={editor.isDirty ? saveEdits : undefined} />
        ) : (
          <aside className={styles.agent}>
            <p className={styles.nothing}>{noRoom}</p>
          </aside>
        )}
      </div>
    </div>
  )
}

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
