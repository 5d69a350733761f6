import { type SelectOption, StudioSelect } from '../../components/StudioSelect.tsx'
import { folderName } from '../../lib/folder-name.ts'

/** No path holds this character. */
const BROWSE = '\0'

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
  /** Opens the system's own dialog. */
  onBrowse?: (() => void) | undefined
}) {
  const listed = value && !folders.includes(value) ? [value, ...folders] : folders
  return (
    <StudioSelect
      ariaLabel="Working folder"
      title={value || 'Working folder'}
      placeholder="Choose a folder"
      value={value}
      options={[
        ...listed.map(option),
        ...(noneLabel ? [{ value: '', label: noneLabel }] : []),
        ...(onBrowse ? [{ value: BROWSE, label: 'Choose on this Mac…' }] : []),
      ]}
      onChange={next => {
        if (next === BROWSE) onBrowse?.()
        else if (next !== value) onChange(next)
      }}
      disabled={disabled}
      fullWidth={fullWidth}
    />
  )
}
