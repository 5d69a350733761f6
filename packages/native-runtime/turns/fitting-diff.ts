// A changed lock file may be longer than all that a founder wants to look at. It must not push out what comes after it.
const LONGEST = 1_000_000
/** Thousands of names alone can be too long. */
const LONGEST_NAMES = 1_000_000

/** As git itself remarks on a file. */
export const CUT = '\\ The rest of this file is too long to show here.\n'

/** Every file by its name, and as much of each as fits: only the longest are cut. */
export function fittingDiff(diff: string): string {
  if (diff.length <= LONGEST) return diff
  const files = diff.split(/^(?=diff --git |\?\? )/m)
  let room = LONGEST
  let longest = 0
  const lengths = files.map(({ length }) => length).sort((one, other) => one - other)
  lengths.forEach((length, index) => {
    longest = Math.floor(room / (lengths.length - index))
    room -= Math.min(length, longest)
  })
  const shown = files.map(file => (file.length > longest ? cut(file, longest) : file)).join('')
  return shown.length > LONGEST + LONGEST_NAMES
    ? `${shown.slice(0, LONGEST + LONGEST_NAMES)}\n… the rest is too long to show here\n`
    : shown
}

/** Whole lines, and its name in any case. */
function cut(file: string, length: number) {
  const end = Math.max(file.lastIndexOf('\n', length - 1), file.indexOf('\n'))
  return end + 1 < file.length ? `${file.slice(0, end + 1)}${CUT}` : file
}
