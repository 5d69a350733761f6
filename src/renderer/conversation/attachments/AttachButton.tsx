import { FileButton } from './FileButton.tsx'
import { attachmentAccept } from './file-kinds.ts'

export const AttachButton = ({
  onFiles,
  disabled = false,
  className,
  allowDocuments = false,
}: {
  onFiles(files: File[]): void
  disabled?: boolean
  className?: string
  allowDocuments?: boolean
}) => (
  <FileButton
    label={allowDocuments ? 'Attach files' : 'Attach images'}
    tooltip={
      allowDocuments
        ? 'Attach images, documents, or source files'
        : 'Attach screenshots (or paste into the message)'
    }
    accept={attachmentAccept(allowDocuments)}
    disabled={disabled}
    className={className}
    onFiles={onFiles}
  >
    {allowDocuments ? '+ Attach' : '+ Image'}
  </FileButton>
)
