import { expect, it } from 'vitest'
import { withoutQuote } from './letter-quote.ts'

it.each([
  'On Thu, 5 Mar 2026 at 10:00, Ada <ada@harbour.example> wrote:',
  'On Thu, 5 Mar 2026 at 10:00, Ada <\nada2@harbour.example> wrote:',
  'On Thu, 5 Mar 2026 at 10:00, Ada <ada@harbour.example>\nwrote:',
  'Am 05.03.26 um 10:00 schrieb Ada:',
  'Le 5 mars 2026, Ada a écrit :',
  '2026年3月5日(木) 10:00 Ada <ada@harbour.example>:',
  'Ada <ada@harbour.example> wrote:',
])('leaves out the letter that follows %j, and no word before it', lead => {
  const words = 'Yes, berth 12.\nWe come at 9:30.'
  expect(withoutQuote(`${words}\n${lead}\n\n> Hi\n> Ada`)).toBe(words)
})

it.each([
  'I get this error:',
  'My order is 4711\nI get this error:',
  'On 3 March 2026 at 10:00 I got error 402:',
  'The bank wrote:',
  'I wrote on 3 March, and your app answered:',
  'On 3 March I wrote:',
])('keeps what somebody pastes after %j', lead => {
  const letter = `Hello,\n${lead}\n> Card declined`
  expect(withoutQuote(letter)).toBe(letter)
})
