import type { SalesAudience, SalesLead } from '@quorvane/api-server'
import { Button } from '../../components/Button.tsx'
import { Notice } from '../../components/Notice.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { compared } from '../../data/drafts/compared.ts'
import type { SalesEditor } from './sales-editor.ts'

/** What the founder should know or decide before they go on with a record. */
export const SalesNotices = <Document extends SalesLead | SalesAudience>({
  editor,
}: {
  editor: SalesEditor<Document>
}) => (
  <>
    {editor.held !== null && (
      <Notice
        tone="amb"
        actions={
          <>
            <Button size="small" onClick={editor.keepEditing}>
              Keep editing
            </Button>
            <Button size="small" variant="danger" onClick={editor.discardAndLeave}>
              Discard and continue
            </Button>
          </>
        }
      >
        <b>You have unsaved changes</b> Discard them before leaving this record?
      </Notice>
    )}
    {editor.newer && (
      <RevisionConflict
        {...compared(editor.newer)}
        takeLabel="Load saved revision"
        busy={editor.saving}
        onKeepMine={editor.keepMine}
        onTakeTheirs={editor.takeLatest}
      >
        Newer saved revision available. Your unsaved edits are still here.
      </RevisionConflict>
    )}
    {editor.error && <Failed error={editor.error} />}
  </>
)
