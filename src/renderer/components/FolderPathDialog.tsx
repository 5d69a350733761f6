import { isWholePath } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { FormDialog } from './FormDialog.tsx'
import { FolderPathField } from './fields/FolderPathField.tsx'

/** Chooses a folder where the system's own dialog can't open. */
export function FolderPathDialog({ onChosen, onClose }: { onChosen(folder: string): void; onClose(): void }) {
  const [path, setPath] = useState('')
  const folder = path.trim()
  return (
    <FormDialog
      title="Choose a folder"
      submitLabel="Choose"
      incomplete={!isWholePath(folder)}
      onSubmit={() => {
        onChosen(folder)
        onClose()
      }}
      onClose={onClose}
    >
      <FolderPathField label="Folder" value={path} onChange={setPath} />
    </FormDialog>
  )
}
