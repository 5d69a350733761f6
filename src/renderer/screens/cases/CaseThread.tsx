import { CAME_WITH_FILE } from '@quorvane/operating-contracts'
import { useLayoutEffect, useRef } from 'react'
import { Chip } from '../../components/Chip.tsx'
import { Failed } from '../../components/ReadState.tsx'
import words from '../../components/words.module.css'
import { useCxConnection } from '../../data/cases.data.ts'
import type { CxCase } from '../../data/cases.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { displayCase } from '../../lib/display-case.ts'
import type { CaseNotice } from './use-status-change.ts'
import styles from './workspace.module.css'

interface Props {
  record: CxCase
  notice: CaseNotice | null
  error: string | null
  retry(): void
}

const AUTHORS = new Map([
  ['customer', { name: 'Customer', mark: 'C' }],
  ['support', { name: 'Support', mark: 'S' }],
])
const SYSTEM = { name: 'System', mark: '·' }

/** Gmail finds a letter by the id that it came with, with which ours ends. */
const inGmail = (mailbox: string, letter: string) =>
  `https://mail.google.com/mail/?authuser=${encodeURIComponent(mailbox)}#search/${encodeURIComponent(`rfc822msgid:${letter.replace(/^.*<|>$/g, '')}`)}`

export function CaseThread({ record: { customerName, messages, source }, notice, error, retry }: Props) {
  const thread = useRef<HTMLDivElement>(null)
  const gmail = useCxConnection('gmail').data
  // It may have come to a mailbox that was connected before.
  const mailbox = source?.available && gmail?.mailbox
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest message is what one came for
  useLayoutEffect(() => {
    const area = thread.current
    if (area) area.scrollTop = area.scrollHeight
  }, [messages.length])
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
    <div ref={thread} tabIndex={0} className={styles.thread}>
      {error && (
        <Failed error={`${error.replace(/\.$/, '')}. Cached case data is still shown.`} retry={retry} />
      )}
      <p className={styles.origin}>
        {source?.topic !== '' && <Chip>{source ? displayCase(source.topic) : 'Manual case'}</Chip>}
        {customerName && <span>{customerName}</span>}
        {messages[0] && <span>Reported {formatDateTime(messages[0].at)}</span>}
      </p>
      {notice && (
        <p role={notice.isFault ? 'alert' : 'status'} className={styles.notice} data-fault={notice.isFault}>
          {notice.message}
        </p>
      )}
      <section aria-label="Customer conversation" className={styles.messages}>
        {messages.length === 0 && <p className={styles.quiet}>No conversation has been imported yet.</p>}
        {messages.map(({ id, author, writer, content, at }) => {
          const known = AUTHORS.get(author) ?? SYSTEM
          const { name, mark } = writer ? { name: writer, mark: writer.slice(0, 1).toUpperCase() } : known
          return (
            <article key={id} data-author={author}>
              <span aria-hidden="true">{mark}</span>
              <header>
                <b>{name}</b> <time dateTime={at}>{formatDateTime(at)}</time>
              </header>
              {mailbox && content.endsWith(CAME_WITH_FILE) ? (
                <p>
                  {content.slice(0, -CAME_WITH_FILE.length)}
                  <a
                    href={inGmail(mailbox, id)}
                    target="_blank"
                    rel="noopener noreferrer"
                    className={words.link}
                  >
                    {CAME_WITH_FILE}
                  </a>
                </p>
              ) : (
                <p>{content}</p>
              )}
            </article>
          )
        })}
      </section>
    </div>
  )
}
