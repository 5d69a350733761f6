/** Cuts a text that is too long, and says so. */
export const shortened = (text: string, longest: number, rest = '') =>
  text.length <= longest
    ? text
    : `${text.slice(0, longest)}\n[${text.length - longest} more characters were left out here. ${rest}]`

/** A moment by someone's own clock, as in "Fri 25 Dec, 07:00". */
export const localTime = (at: string, timeZone: string) =>
  new Date(at).toLocaleString('en-GB', {
    timeZone,
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
  })
