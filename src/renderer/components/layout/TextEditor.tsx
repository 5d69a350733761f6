import type { ReactNode } from 'react'
import { Button } from '../Button.tsx'
import { Failed } from '../ReadState.tsx'
import { RevisionConflict } from '../RevisionConflict.tsx'
import { Editor } from './Room.tsx'
import { TopBar, type TopBarProps } from './TopBar.tsx'

interface Text {
  content: string
}

export interface TextEditorProps extends Pick<TopBarProps, 'title' | 'back'> {
  /** What `useRecordEditor` answers for a document whose text is its `content`. */
  editor: {
    newer: { mine: Text; theirs: Text } | null
    saving: boolean
    error: string | null
    keepMine(): void
  }
  read: { error: string | null; retry(): void }
  isEditing: boolean
  isSavable?: boolean
  /** Beside the title. */
  marks?: ReactNode
  /** Before the buttons of the bar, while it is read or edited. */
  tools?: ReactNode
  /** None where the text can only be read. */
  onEdit?: (() => void) | undefined
  onCancel(): void
  onSave(): void
  children: ReactNode
}

/** A long text that is read until the founder edits it. */
export function TextEditor(props: TextEditorProps) {
  const { editor, read, isEditing, isSavable = true, onEdit, onCancel, onSave } = props
  const { newer, saving, error } = editor
  return (
    <Editor
      isEditing={isEditing}
      bar={
        <TopBar
          back={props.back}
          title={props.title}
          right={
            <>
              {props.tools}
              {isEditing ? (
                <>
                  <Button disabled={saving} onClick={onCancel}>
                    Cancel
                  </Button>
                  <Button
                    variant="primary"
                    disabled={!isSavable}
                    busy={saving}
                    busyLabel="Saving…"
                    onClick={onSave}
                  >
                    Save changes
                  </Button>
                </>
              ) : (
                onEdit && <Button onClick={onEdit}>Edit</Button>
              )}
            </>
          }
        >
          {props.marks}
        </TopBar>
      }
      notices={
        (newer || error || read.error) && (
          <>
            {newer ? (
              <RevisionConflict
                mine={newer.mine.content}
                theirs={newer.theirs.content}
                busy={saving}
                onKeepMine={() => {
                  editor.keepMine()
                  onSave()
                }}
                onTakeTheirs={onCancel}
              />
            ) : (
              error && <Failed error={error} />
            )}
            {read.error && <Failed error={read.error} retry={read.retry} />}
          </>
        )
      }
    >
      {props.children}
    </Editor>
  )
}
