/** Cuts a text that is too long, and says so. */
export const shortened = (text: string, longest: number, rest = '') =>
  text.length <= longest
    ? text
    : `${text.slice(0, longest)}\n[${text.length - longest} more characters were left out here. ${rest}]`
