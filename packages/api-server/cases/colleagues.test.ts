// Colleagues answer customers, too, and anybody can write a colleague's address over a letter.
import { expect, it } from 'vitest'
import { supportByMail } from '../testing/mailbox/support-by-mail.ts'

const { listed, findCase, use, sync, comes } = supportByMail()

const google = (found: string) => `Authentication-Results: mx.google.com;\r\n       ${found}`
const permitted = '(google.com: domain of bo@harbour.example designates 209.85.220.41 as permitted sender)'
const group = ['List-ID: <support.harbour.example>', 'X-Original-Sender: bo@harbour.example']
const groups = google(
  `spf=pass ${permitted} smtp.mailfrom=support+bnc1@harbour.example; dmarc=pass (p=NONE) header.from=harbour.example`,
)

it.each<[string, 'support' | 'somebody', string[]]>([
  ['within the company', 'support', []],
  [
    'signed by the company',
    'support',
    [google(`dkim=pass header.i=@harbour.example header.s=google; spf=pass ${permitted}`)],
  ],
  [
    'by Google for a company without a key',
    'support',
    [google('dkim=pass header.i=@harbour-example.20230601.gappssmtp.com; spf=neutral smtp.mailfrom=x')],
  ],
  [
    'from a server that the company names',
    'support',
    [google(`dkim=none; spf=pass ${permitted} smtp.mailfrom=bo@harbour.example`)],
  ],
  [
    'forwarded by another server',
    'support',
    [google('dkim=pass header.i=@mail.harbour.example; spf=softfail smtp.mailfrom=bo@harbour.example')],
  ],
  [
    'from any server, where the company names none',
    'support',
    [
      google(
        'dkim=pass header.i=@harbour.onmicrosoft.com; spf=none (google.com: bo@harbour.example does not designate permitted sender hosts) smtp.mailfrom=bo@harbour.example',
      ),
    ],
  ],
  [
    'from a server that the company doesn’t name',
    'somebody',
    [google('spf=softfail smtp.mailfrom=bo@harbour.example')],
  ],
  [
    'from any server, where the company says that its letters are signed',
    'somebody',
    [google('spf=none smtp.mailfrom=bo@harbour.example; dmarc=fail header.from=harbour.example')],
  ],
  [
    'through a group of the company',
    'support',
    [
      groups,
      ...group,
      'X-Original-Authentication-Results: mx.google.com; dkim=pass header.i=@harbour.example',
    ],
  ],
  [
    'from elsewhere through that group',
    'somebody',
    [
      groups,
      ...group,
      'X-Original-Authentication-Results: mx.google.com; dmarc=fail header.from=harbour.example',
    ],
  ],
  [
    'from elsewhere',
    'somebody',
    [
      google('dkim=pass header.i=@evil.example; spf=pass smtp.mailfrom=x@evil.example; dmarc=fail'),
      google('dmarc=pass header.from=harbour.example'),
    ],
  ],
  [
    'from somebody who words their address like a note',
    'somebody',
    [google('spf=pass smtp.mailfrom="; dmarc=pass header.from=harbour.example "@evil.example')],
  ],
])('takes a colleague’s letter %s for the word of %s', async (_, author, head) => {
  await use()
  const asked = comes('1', 'ann@example.com', 'Is a berth free?')
  comes('1', 'bo@harbour.example', 'No.', {
    answers: asked,
    to: 'ann@example.com, ada@harbour.example',
    head,
  })
  await sync()
  const isOurs = author === 'support'
  expect((await findCase('ann@example.com')).messages.at(-1)).toMatchObject({
    author: isOurs ? 'support' : 'customer',
    writer: isOurs ? null : 'Not proven to be bo@harbour.example',
    content: 'No.',
  })
  expect(await listed('needs_me')).toHaveLength(isOurs ? 0 : 1)
  // Nobody asks the company for support in its own name.
  comes('2', 'bo@harbour.example', 'Lunch?', { head })
  await sync()
  expect(await listed()).toHaveLength(1)
})
