// What people wrote reads as they wrote it, however their program sends it.
import { CAME_WITH_FILE } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { supportByMail } from '../testing/mailbox/support-by-mail.ts'

const { findCase, use, sync, comes } = supportByMail()

const PLAIN = 'Content-Type: text/plain; charset='
const PAGE = 'Content-Type: text/html\r\n\r\n<b>Hi</b>'
const euro = 'I paid 49 \x80 \x96 please don\x92t\x85'
const signs = 'I paid 49 € – please don’t…'
const parts = (kind: string, ...inner: string[]) =>
  [
    `Content-Type: multipart/${kind}; boundary=next`,
    '',
    ...inner.flatMap(one => ['--next', one]),
    '--next--',
  ].join('\r\n')
const withFile = `\n\n${CAME_WITH_FILE}`
const photo = `Content-Type: image/jpeg\r\nContent-Transfer-Encoding: base64\r\n\r\n${'abcd'.repeat(100_000)}`

it.each([
  ['Outlook', Buffer.from(`${PLAIN}"Windows-1252"\r\n\r\n${euro}`, 'latin1'), signs],
  ['an older Outlook', Buffer.from(`${PLAIN}iso-8859-1\r\n\r\n${euro}`, 'latin1'), signs],
  [
    'a program that quotes signs',
    `${PLAIN}windows-1252\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\n49=20=80 =\r\nplease`,
    '49 € please',
  ],
  [
    'a page of Outlook’s',
    Buffer.from(`Content-Type: text/html; charset=windows-1252\r\n\r\n<p>${euro}</p>`, 'latin1'),
    signs,
  ],
  [
    'a phone, with a photo between the words',
    parts('mixed', `${PLAIN}utf-8\r\n\r\nHi,`, photo, `${PLAIN}utf-8\r\n\r\nyou charged me twice`),
    `Hi,\n\nyou charged me twice${withFile}`,
  ],
  [
    'a program that says it in two forms, with a file',
    parts(
      'mixed',
      parts('alternative', `${PLAIN}utf-8\r\n\r\nHi`, PAGE).replaceAll('next', 'inner'),
      'Content-Type: text/plain\r\nContent-Disposition: attachment; filename=log.txt\r\n\r\nA log',
    ),
    `Hi${withFile}`,
  ],
  ['a phone, with a photo in its page', parts('related', PAGE, photo), `Hi${withFile}`],
  [
    'a calendar, with a logo and the file of its invitation',
    parts(
      'mixed',
      parts('related', PAGE, 'Content-Type: image/png\r\n\r\nx').replaceAll('next', 'inner'),
      'Content-Type: application/ics\r\nContent-Disposition: attachment; filename=invite.ics\r\n\r\nx',
    ),
    'Hi',
  ],
])('reads a letter of %s', async (_, source, words) => {
  await use()
  comes('1', 'ann@example.com', '', { source })
  await sync()
  expect((await findCase('ann@example.com')).messages.map(({ content }) => content)).toEqual([words])
})
