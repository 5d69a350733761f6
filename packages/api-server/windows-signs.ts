// Some versions of Node 20 and 22 read windows-1252, in which Outlook writes, as if its dashes, quotes and "€" were control
// characters. No text means those, so they are put right whoever decoded it.
const SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

export const withSigns = (text: string) =>
  text.replace(/[\x80-\x9f]/g, control => SIGNS[control.charCodeAt(0) - 0x80]!)
