import { expect, it } from 'vitest'
import { z } from 'zod'
import { outward } from './outward-words.ts'

it.each([
  ['Hi Bob,\n\n**Sorry about that.** It works now.', '“**Sorry about that.**”'],
  [
    'See [your account](https://harbour.example/account).',
    '“[your account](https://harbour.example/account)”',
  ],
  ['- 2 * 3 * 4 berths [sic]\n- leave out **/dist/**\n- https://harbour.example #sailing', null],
])('lets no Markdown out to customers, and takes what reads well as it is: %s', (text, named) => {
  const fault = outward(z.string()).safeParse(text).error?.issues[0]?.message
  if (named) expect(fault).toContain(named)
  else expect(fault).toBeUndefined()
})
