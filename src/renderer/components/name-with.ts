/** A control's name holds the words that are seen on it: who speaks to the computer says those. */
export const nameWith = (name: string, shown: string) =>
  shown.includes(name) ? shown : name.includes(shown) ? name : `${name}: ${shown}`
