import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { ComposerTextarea } from '../../components/ComposerTextarea.tsx'
import { classes } from '../../components/classes.ts'
import { RetryButton } from '../../components/RetryButton.tsx'
import { AttachButton } from '../attachments/AttachButton.tsx'
import { AttachmentStrip } from '../attachments/AttachmentStrip.tsx'
import { pasteShots } from '../attachments/use-attachments.ts'
import { useFileDrop } from '../composer/file-drop.ts'
import { HowToInstall } from '../composer/HowToInstall.tsx'
import { isSendKey } from '../composer/send-key.ts'
import { SessionModelPicker } from '../pickers/ModelPicker.tsx'
import styles from './SessionComposer.module.css'
import { type SessionStart, useSessionStart } from './session-start.ts'
import { START_KINDS } from './start-kinds.ts'
import { WorkingFolderSelect } from './WorkingFolderSelect.tsx'

export type { SessionStartInput } from './session-start.ts'

export interface SessionComposerProps extends SessionStart {
  /** The large form of a page of its own; otherwise the controls stand in one row under the text. */
  expanded?: boolean
  onCancel?: () => void
}

/** The one form from which a founder opens a conversation with an agent. */
export function SessionComposer({ expanded = false, onCancel, ...start }: SessionComposerProps) {
  const { readOnlyObjective = false } = start
  const asks = START_KINDS[start.kind]
  const form = useSessionStart(start)
  const { attachments, atWork, runtime } = form
  const takeFiles = readOnlyObjective || atWork ? undefined : attachments.addShots
  const drop = useFileDrop(takeFiles)

  const heading = !expanded && asks.heading && (
    <header className={styles.head}>
      <h2>{asks.heading}</h2>
      {onCancel && (
        <IconButton label="Close new Initiative" disabled={atWork} onClick={onCancel}>
          <X />
        </IconButton>
      )}
    </header>
  )
  const strip = (
    <AttachmentStrip
      shots={attachments.shots}
      errors={attachments.errors}
      onRemove={attachments.removeShot}
    />
  )
  const text = (
    <ComposerTextarea
      value={form.objective}
      onChange={event => form.setObjective(event.target.value)}
      onKeyDown={press => {
        if (!isSendKey(press)) return
        press.preventDefault()
        void form.start()
      }}
      onPaste={event => takeFiles && pasteShots(event, takeFiles, asks.documents)}
      placeholder={asks.placeholder}
      aria-label={asks.field}
      autoFocus={asks.focused}
      readOnly={readOnlyObjective}
      disabled={atWork}
    />
  )
  const attach = !readOnlyObjective && (
    <AttachButton onFiles={attachments.addShots} disabled={atWork} allowDocuments={asks.documents} />
  )
  const model = (
    <SessionModelPicker
      selection={form.selection}
      onChange={form.setSelection}
      disabled={atWork}
      className={styles.model}
    />
  )
  const folder = asks.folder !== 'none' && (
    <WorkingFolderSelect
      value={form.folder}
      folders={start.workingDirectories ?? []}
      disabled={atWork}
      fullWidth={expanded}
      noneLabel={asks.folder === 'optional' ? 'No folder' : undefined}
      onChange={form.setFolder}
      onBrowse={form.browse && (() => void form.browse?.())}
    />
  )
  const button = (
    <Button
      type="submit"
      variant="primary"
      disabled={!form.canStart}
      busy={atWork}
      busyLabel="Starting…"
      aria-label={atWork ? undefined : asks.buttonName}
    >
      {asks.button}
    </Button>
  )
  return (
    <form
      aria-label={asks.form}
      className={classes(styles.form, expanded && styles.expanded)}
      onSubmit={event => {
        event.preventDefault()
        void form.start()
      }}
      {...drop}
    >
      {expanded ? (
        <div className={styles.columns}>
          <div className={styles.writing}>
            {strip}
            <div className={styles.box}>{text}</div>
            {attach && (
              <div className={styles.hint}>
                {attach}
                {asks.documents
                  ? 'Add files or paste an image into your brief.'
                  : 'Add screenshots or paste them into your brief.'}
              </div>
            )}
          </div>
          <div className={styles.side}>
            <Labelled label="Model">{model}</Labelled>
            {folder && <Labelled label={folderLabel(asks.folder)}>{folder}</Labelled>}
            {button}
          </div>
        </div>
      ) : (
        <>
          {heading}
          {strip}
          <div className={styles.box}>
            {text}
            <div className={styles.controls}>
              {model}
              {folder}
              {attach}
              <span className={styles.end}>
                {form.needsFolder && 'Choose a folder first.'}
                {button}
              </span>
            </div>
          </div>
        </>
      )}
      {runtime.text && (
        <p role="status" className={styles.runtime}>
          {runtime.text}
          {runtime.retry && <RetryButton variant="quiet" retry={form.recheckRuntime} />}
          {form.mustInstall && <HowToInstall />}
          {form.canStartAlone && (
            <Button size="small" onClick={() => void form.start(true)}>
              Start without an agent
            </Button>
          )}
        </p>
      )}
      {form.error && (
        <p role="alert" className={styles.alert}>
          {form.error}
        </p>
      )}
    </form>
  )
}

const folderLabel = (folder: 'required' | 'optional' | 'none') =>
  folder === 'optional' ? 'Working folder · optional' : 'Working folder'

const Labelled = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className={styles.labelled}>
    <span>{label}</span>
    {children}
  </div>
)
