import { Square } from 'lucide-react'
import {
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { ComposerTextarea } from '../../components/ComposerTextarea.tsx'
import { RetryButton } from '../../components/RetryButton.tsx'
import { pasteShots } from '../attachments/use-attachments.ts'
import { useFileDrop } from './file-drop.ts'
import { HowToInstall } from './HowToInstall.tsx'
import { MESSAGE_FIELD } from './message-field.ts'
import { type Queued, QueuedMessages } from './QueuedMessages.tsx'
import styles from './RoomComposer.module.css'
import { optionId, SlashMenu } from './SlashMenu.tsx'
import { isComposing, isSendKey } from './send-key.ts'
import type { CommandList } from './session-commands.ts'
import { useSlashMenu } from './slash-menu-state.ts'

export interface RoomComposerProps extends Partial<Queued> {
  /** What the field is called. */
  label?: string
  sendLabel?: string
  /** Read aloud for the send button, where it names whom it goes to. */
  sendName?: string
  maxLength?: number
  value: string
  onChange(text: string): void
  placeholder: string
  /** The conversation takes no messages. */
  readOnly?: boolean
  /** Why nothing can be sent now. */
  disabledReason?: string | null
  onRetryRuntime?: (() => void) | undefined
  mustInstall?: boolean
  /** A turn is under way, and a message steers it. */
  running: boolean
  sending: boolean
  /** The next message can be written while one is being sent. */
  writesAhead?: boolean
  stopping: boolean
  /** There is something to send. */
  canSend: boolean
  onSend(): void
  /** Absent where the room has a way to stop elsewhere. */
  onStop?(): void
  /** Takes what is pasted or dropped. */
  onFiles?(files: File[]): void
  inputRef?: Ref<HTMLTextAreaElement>
  /** Whoever opens the room can write at once. */
  leads?: boolean
  /** What stands over the box: prompts, notices, staged files. */
  above?: ReactNode
  /** Controls before Stop and Send. */
  children?: ReactNode
  error?: string | null
  /** Without outer spacing, for a panel that has its own. */
  bare?: boolean
  /** For a narrow place: the controls always stand under the text. */
  narrow?: boolean
  sendingLabel?: string
  /** Names the key that sends before there is anything to send, too. */
  sendHint?: string
  /** What an input method still holds goes along. */
  sendsComposing?: boolean
  commands?: (CommandList & { loading: boolean }) | undefined
}

/** The message box of an agent's room. Enter makes a line; Cmd or Ctrl with Enter sends. */
export function RoomComposer({
  value,
  onChange,
  placeholder,
  readOnly = false,
  disabledReason = null,
  onRetryRuntime,
  mustInstall = false,
  running,
  sending,
  writesAhead = false,
  stopping,
  label = 'Message',
  sendLabel = 'Send',
  sendName,
  maxLength,
  queued = [],
  onWithdraw = () => {},
  withdrawing = false,
  canSend,
  onSend,
  onStop,
  onFiles,
  inputRef,
  leads = false,
  above,
  sendHint,
  children,
  error = null,
  bare = false,
  narrow = false,
  sendingLabel = 'Sending…',
  sendsComposing = false,
  commands,
}: RoomComposerProps) {
  const menuId = useId()
  const box = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(inputRef, () => field.current!)
  useEffect(() => {
    const { activeElement: holder, body } = document
    if (leads && (holder === body || holder?.localName === 'main'))
      field.current?.focus({ preventScroll: true })
  }, [leads])
  const stacked = useStacked(field, value)
  const sendButton = useRef<HTMLButtonElement>(null)
  const stopButton = useRef<HTMLButtonElement>(null)
  const returnFocus = useFocusAfter(sending || stopping, field, [sendButton, stopButton])
  const takeFiles = readOnly ? undefined : onFiles
  const drop = useFileDrop(takeFiles)
  const menu = useSlashMenu({
    draft: value,
    items: readOnly ? undefined : commands?.items,
    box,
    onPick: onChange,
  })

  const sendable = canSend && !sending && !stopping && !disabledReason && !readOnly
  const send = () => {
    returnFocus()
    onSend()
  }
  const onKeyDown = (press: KeyboardEvent) => {
    const sends = isSendKey(press, sendsComposing)
    if (isComposing(press) && !sends) return
    if (menu.onKey(press)) press.preventDefault()
    else if (sends) {
      press.preventDefault()
      if (sendable) send()
    }
  }

  return (
    <div className={styles.composer} data-bare={bare || undefined}>
      {above}
      <QueuedMessages queued={queued} onWithdraw={onWithdraw} withdrawing={withdrawing} />
      {disabledReason && (
        <p role="status" className={styles.reason}>
          {disabledReason}
          {onRetryRuntime && <RetryButton variant="quiet" retry={onRetryRuntime} />}
          {mustInstall && <HowToInstall />}
        </p>
      )}
      {error && (
        <p role="alert" className={styles.error}>
          ▲ {error}
        </p>
      )}
      <div ref={box} className={styles.box} data-stacked={narrow || stacked || undefined} {...drop}>
        {menu.open && (
          <SlashMenu
            id={menuId}
            commands={menu.matches}
            highlighted={menu.highlighted}
            loading={commands?.loading ?? false}
            unavailable={commands?.unavailable ?? null}
            onHighlight={menu.move}
            onPick={menu.pick}
          />
        )}
        <ComposerTextarea
          {...MESSAGE_FIELD}
          ref={field}
          value={value}
          onChange={event => onChange(event.target.value)}
          onKeyDown={onKeyDown}
          onPaste={event => takeFiles && pasteShots(event, takeFiles, true)}
          placeholder={placeholder}
          aria-label={label}
          maxLength={maxLength}
          readOnly={readOnly}
          disabled={sending && !writesAhead}
          {...(menu.matches.length > 0 && {
            'aria-autocomplete': 'list',
            'aria-controls': menuId,
            'aria-activedescendant': optionId(menuId, menu.highlighted),
          })}
        />
        <div className={styles.controls}>
          {children}
          {onStop && (running || sending || stopping || queued.length > 0) && (
            <IconButton
              ref={stopButton}
              label="Stop"
              data-tooltip={stopping ? 'Stopping…' : 'Stop current turn'}
              disabled={stopping}
              onClick={() => {
                returnFocus()
                onStop()
              }}
              className={styles.stop}
            >
              <Square fill="currentColor" />
            </IconButton>
          )}
          <span
            aria-hidden={!sendHint}
            className={styles.sendKey}
            data-shown={sendHint || sendable || undefined}
          >
            {sendHint ?? '⌘Enter'}
          </span>
          <Button
            ref={sendButton}
            variant="primary"
            aria-label={sendName}
            disabled={!sendable}
            busy={sending}
            busyLabel={sendingLabel}
            onClick={send}
          >
            {running ? 'Steer' : sendLabel}
          </Button>
        </div>
      </div>
    </div>
  )
}

/** The controls move under the text once it needs a second line, and return only when it is gone. */
function useStacked(field: { current: HTMLTextAreaElement | null }, value: string) {
  const [stacked, setStacked] = useState(false)
  useLayoutEffect(() => {
    if (!value) return setStacked(false)
    const element = field.current!
    const { lineHeight, paddingTop, paddingBottom } = getComputedStyle(element)
    const oneLine = [lineHeight, paddingTop, paddingBottom].reduce(
      (sum, size) => sum + Number.parseFloat(size),
      0,
    )
    if (element.clientHeight > oneLine + 1) setStacked(true)
  }, [field, value])
  return stacked
}

/** Buttons that have done their work, and may go with it, hand the focus back; the founder goes on writing. */
function useFocusAfter(
  atWork: boolean,
  field: { current: HTMLTextAreaElement | null },
  buttons: readonly { current: HTMLButtonElement | null }[],
) {
  const returns = useRef(false)
  const giveBack = useEffectEvent(() => {
    returns.current = false
    const { activeElement, body } = document
    if (activeElement === body || buttons.some(({ current }) => activeElement === current))
      field.current?.focus()
  })
  useEffect(() => {
    if (!atWork && returns.current) giveBack()
  }, [atWork])
  return () => {
    returns.current = true
  }
}
