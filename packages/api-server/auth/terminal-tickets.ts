// Whoever reads the terminal runs Quorvane. The address that stands there gets a code in a new browser, also while others
// ask for so many that strangers get none.
import { randomBytes } from 'node:crypto'

/** Others may ask all the time. */
const PRINTED_EVERY = 10 * 60 * 1000

export function terminalTickets(now: () => Date) {
  const ticket = randomBytes(24).toString('base64url')
  let printedAt = Number.NEGATIVE_INFINITY
  return {
    isTicket: (shown: string | undefined) => shown === ticket,
    print(origin: string) {
      if (Math.abs(now().getTime() - printedAt) < PRINTED_EVERY) return
      printedAt = now().getTime()
      console.log(
        `Too many sign-in codes were asked for. To get one all the same, open ${origin}/?ticket=${ticket}`,
      )
    },
  }
}
