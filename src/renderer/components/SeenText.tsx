// What the founder approves must read as it is. Some characters draw nothing, look like a blank, or turn the order of
// the letters around them; here each shows as its number. Empty lines that would push the rest out of sight are counted.
import { Fragment, type ReactNode } from 'react'
import styles from './text.module.css'

/** Seen by what they do: they join and colour pictures, spell the three flags that fonts draw, and shape words. */
const SEEN = [
  /(?<=\p{Extended_Pictographic}\ufe0f?|\p{Emoji_Modifier})\u200d(?=\p{Extended_Pictographic})/u,
  /(?<=\p{Extended_Pictographic})\ufe0f|(?<=[\d#*])\ufe0f(?=\u20e3)/u,
  /(?<=🏴)\u{e0067}\u{e0062}(?:\u{e0065}\u{e006e}\u{e0067}|\u{e0073}\u{e0063}\u{e0074}|\u{e0077}\u{e006c}\u{e0073})\u{e007f}/u,
  // From Arabic to Mongolian, letters look different where they are joined or kept apart.
  /(?<=[\u0600-\u109f\u1780-\u18af])[\u200c\u200d](?=[\u0600-\u109f\u1780-\u18af])/u,
]
/** In people's words a blank may also have another width, or belong to the end of a line. */
const SEEN_IN_PROSE = [...SEEN, /(?<![^\S\n])\p{Zs}(?![^\S\r\n])|\r/u]
const UNSEEN = /(\p{Default_Ignorable_Code_Point}|\p{Cf}|\p{Zl}|\p{Zp}|\u2800|(?![\n\t])\p{Cc}|(?! )\p{Zs})/u

const either = (forms: RegExp[]) => new RegExp(forms.map(({ source }) => source).join('|'), 'gu')
const IN_CODE = either([...SEEN, UNSEEN])
const IN_PROSE = either([...SEEN_IN_PROSE, UNSEEN])

const numberOf = (character: string) =>
  `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

interface Run {
  text: string
  isUnseen: boolean
}

/** After the end of a line. */
const EMPTY_LINES = /(?<=\n)((?:[^\S\n]*\n){4,})/

export const runsOf = (text: string, prose = false): Run[] =>
  text.split(EMPTY_LINES).flatMap((part, index) => {
    if (index % 2 === 0) return runsOfPart(part, prose ? IN_PROSE : IN_CODE)
    return [
      { text: `${part.split('\n').length - 1} empty lines`, isUnseen: true },
      { text: '\n', isUnseen: false },
    ]
  })

function runsOfPart(text: string, forms: RegExp): Run[] {
  const runs: Run[] = []
  let from = 0
  for (const { index, 0: found, 1: unseen } of text.matchAll(forms)) {
    if (!unseen) continue
    if (index > from) runs.push({ text: text.slice(from, index), isUnseen: false })
    runs.push({ text: numberOf(found), isUnseen: true })
    from = index + found.length
  }
  if (from < text.length) runs.push({ text: text.slice(from), isUnseen: false })
  return runs
}

export const Unseen = ({ children }: { children?: ReactNode }) => (
  <mark title="This can’t be seen" className={styles.unseen}>
    {children}
  </mark>
)

/** `prose` is what people read as words; in a command or an address each blank counts. */
export const SeenText = ({ text, prose }: { text: string; prose?: boolean }) =>
  runsOf(text, prose).map(({ text: words, isUnseen }, index) =>
    isUnseen ? <Unseen key={index}>{words}</Unseen> : <Fragment key={index}>{words}</Fragment>,
  )
