import { TextField } from './TextField.tsx'

interface FolderPathFieldProps {
  label: string
  value: string
  onChange(path: string): void
}

/** A browser may not learn the path of a folder, so it is written. */
export const FolderPathField = ({ label, value, onChange }: FolderPathFieldProps) => (
  <TextField
    label={label}
    hint="Its whole path on the device that runs your agents."
    placeholder="/Users/ada/code/shop"
    spellCheck={false}
    autoComplete="off"
    value={value}
    onChange={event => onChange(event.target.value)}
  />
)
