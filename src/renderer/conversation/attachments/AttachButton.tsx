import { useRef } from 'react'
import { Button } from '../../components/Button.tsx'
import { attachmentAccept } from './file-kinds.ts'

export function AttachButton({
  onFiles,
  disabled = false,
  className,
  allowDocuments = false,
}: {
  onFiles(files: File[]): void
  disabled?: boolean
  className?: string
  allowDocuments?: boolean
}) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button
        variant="quiet"
        size="small"
        disabled={disabled}
        className={className}
        data-tooltip={
          allowDocuments
            ? 'Attach images, documents, or source files'
            : 'Attach screenshots (or paste into the message)'
        }
        onClick={() => input.current?.click()}
      >
        {allowDocuments ? '+ Attach' : '+ Image'}
      </Button>
      <input
        ref={input}
        type="file"
        multiple
        hidden
        disabled={disabled}
        accept={attachmentAccept(allowDocuments)}
        aria-label={allowDocuments ? 'Attach files' : 'Attach images'}
        onChange={event => {
          onFiles([...(event.target.files ?? [])])
          // The same file may be chosen again.
          event.target.value = ''
        }}
      />
    </>
  )
}
