import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { WorkspaceLogo } from '../components/WorkspaceLogo.tsx'
import { FileButton } from '../conversation/attachments/FileButton.tsx'
import { logoFromFile } from '../data/workspace-logo.ts'
import styles from './GatePage.module.css'

/** What the workspace will carry beside its name: the founder's own picture, else the one of its website. */
export function LogoChoice({
  name,
  found,
  chosen,
  onChoose,
}: {
  name: string
  found: string | null
  chosen: string | null
  onChoose(logo: string | null): void
}) {
  const [error, setError] = useState<string | null>(null)

  async function take(file: File) {
    setError(null)
    try {
      onChoose(await logoFromFile(file))
    } catch (cause) {
      setError((cause as Error).message)
    }
  }
  return (
    <div>
      <div className={styles.row}>
        <WorkspaceLogo name={name} src={chosen ?? found} size={32} />
        <FileButton
          label="Company logo"
          tooltip="A picture of at least 32 pixels"
          accept="image/*"
          single
          onFiles={([file]) => file && void take(file)}
        >
          Choose a logo…
        </FileButton>
        {chosen && (
          <Button variant="quiet" size="small" onClick={() => onChoose(null)}>
            Remove it
          </Button>
        )}
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </div>
  )
}
