import { useRef } from 'react'
import { Button } from '../../components/Button.tsx'

export interface FileButtonProps {
  children: string
  /** What it is for, read aloud. */
  label: string
  tooltip: string
  accept: string
  disabled?: boolean
  /** One file at a time. */
  single?: boolean
  className?: string | undefined
  onFiles(files: File[]): void
}

/** A button that asks for files. */
export function FileButton(props: FileButtonProps) {
  const { children, label, tooltip, accept, disabled = false, single, className, onFiles } = props
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button
        variant="quiet"
        size="small"
        disabled={disabled}
        className={className}
        data-tooltip={tooltip}
        onClick={() => input.current?.click()}
      >
        {children}
      </Button>
      <input
        ref={input}
        type="file"
        multiple={!single}
        hidden
        disabled={disabled}
        accept={accept}
        aria-label={label}
        onChange={event => {
          onFiles([...(event.target.files ?? [])])
          // The same file may be chosen again.
          event.target.value = ''
        }}
      />
    </>
  )
}
