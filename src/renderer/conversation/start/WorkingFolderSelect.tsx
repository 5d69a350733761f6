import { useState } from 'react'
import { FolderPathDialog } from '../../components/FolderPathDialog.tsx'
import { type SelectOption, StudioSelect } from '../../components/StudioSelect.tsx'
import { companyBridge } from '../../lib/desktop.ts'
import { folderName } from '../../lib/folder-name.ts'

/** No path holds this character. */
const OTHER = '\0'

const option = (path: string): SelectOption => ({ value: path, label: folderName(path), hint: path })

/** The folder that an agent works in. */
export function WorkingFolderSelect({
  value,
  folders,
  disabled = false,
  fullWidth = false,
  noneLabel,
  onChange,
  onBrowse,
}: {
  /** Empty without a folder. */
  value: string
  folders: readonly string[]
  disabled?: boolean
  fullWidth?: boolean
  /** Offers to work without a folder, by this name. */
  noneLabel?: string | undefined
  onChange(path: string): void
  /** Opens the system's own dialog; in a plain browser the path is entered instead. */
  onBrowse?: (() => void) | undefined
}) {
  const listed = value && !folders.includes(value) ? [value, ...folders] : folders
  const hasDialog = Boolean(companyBridge())
  const [isTyping, setTyping] = useState(false)
  return (
    <>
      <StudioSelect
        ariaLabel="Working folder"
        title={value || 'Working folder'}
        placeholder="Choose a folder"
        value={value}
        options={[
          ...listed.map(option),
          ...(noneLabel ? [{ value: '', label: noneLabel }] : []),
          ...(onBrowse ? [{ value: OTHER, label: hasDialog ? 'Choose on this Mac…' : 'Enter a path…' }] : []),
        ]}
        onChange={next => {
          if (next === OTHER && !hasDialog) setTyping(true)
          else if (next === OTHER) onBrowse?.()
          else if (next !== value) onChange(next)
        }}
        disabled={disabled}
        fullWidth={fullWidth}
      />
      {isTyping && <FolderPathDialog onChosen={onChange} onClose={() => setTyping(false)} />}
    </>
  )
}
