/*
 * Shows the folders that agents work in and lets the founder add, remove or prefer one. All
 * changes go through `change` of `useWorkingFolders`, which resolves to true or false and leaves
 * the reason in `refusal`. How a folder is added depends on the place: the desktop application
 * opens a picker, a browser gets a field for the path.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { FolderPathField } from '../../../components/fields/FolderPathField.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { ReadState } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { pickWorkingDirectory } from '../../../data/working-directory.ts'
import { useAttempt } from '../../../lib/attempt.ts'
import { companyBridge } from '../../../lib/desktop.ts'
import { folderName } from '../../../lib/folder-name.ts'
import { useWorkingFolders } from './folders.data.ts'
import styles from './folders.module.css'

export function WorkingFolders() {
  const { folders, loading, error, retry, changing, refusal, change } = useWorkingFolders()
  const onDevice = Boolean(companyBridge())
  // Covers the picker, whose failure the mutation knows nothing about. Below, a refused change
  // takes precedence over a failed picker, so one message shows at a time.
  const dialog = useAttempt()
  // Sends nothing when the picker returns no folder. A refused change doesn't throw here but
  // resolves to false, so its reason reaches the page through `refusal`.
  async function choose() {
    const folder = await pickWorkingDirectory()
    if (folder) await change('add', folder)
  }
  return (
    <Section
      label="Folders agents work in"
      right={
        onDevice && (
          <Button
            size="small"
            busy={dialog.busy}
            onClick={() => void dialog.attempt(choose, 'The folder could not be chosen.')}
          >
            Add folder…
          </Button>
        )
      }
    >
      <ReadState
        {...{ loading, error, retry }}
        empty={folders.length === 0 && 'New work is offered these folders. None is listed yet.'}
      >
        <SettingList>
          {folders.map((folder, index) => (
            <Setting key={folder} label={folderName(folder)} note={<code>{folder}</code>}>
              {index === 0 ? (
                <Chip>Default</Chip>
              ) : (
                <Button
                  size="small"
                  variant="quiet"
                  aria-label={`Make default: ${folder}`}
                  disabled={changing}
                  onClick={() => void change('prefer', folder)}
                >
                  Make default
                </Button>
              )}
              <Button
                size="small"
                variant="quiet"
                aria-label={`Remove ${folder}`}
                disabled={changing}
                onClick={() => void change('remove', folder)}
              >
                Remove
              </Button>
            </Setting>
          ))}
        </SettingList>
      </ReadState>
      {!onDevice && !loading && <PathForm adding={changing} onAdd={folder => change('add', folder)} />}
      {(refusal ?? dialog.failure) && (
        <p role="alert" className={styles.refusal}>
          {refusal ?? dialog.failure}
        </p>
      )}
    </Section>
  )
}

/**
 * Keeps the typed path to itself and relies on `onAdd` resolving to whether the folder was added.
 * A promise that rejected instead would go unhandled, as the submit handler discards it.
 */
function PathForm({ adding, onAdd }: { adding: boolean; onAdd(folder: string): Promise<boolean> }) {
  const [path, setPath] = useState('')
  async function add(event: FormEvent) {
    event.preventDefault()
    // The check of `adding` stops a second submission while a change runs. The field is emptied
    // after a success alone, so a refused path stays there to be corrected.
    if (!adding && (await onAdd(path))) setPath('')
  }
  return (
    <form className={styles.path} onSubmit={event => void add(event)}>
      <FolderPathField label="Add a folder" value={path} onChange={setPath} />
      <Button type="submit" disabled={!path.trim()} busy={adding}>
        Add
      </Button>
    </form>
  )
}
