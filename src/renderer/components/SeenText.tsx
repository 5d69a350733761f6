// What the founder approves must read as it is. Some characters draw nothing, look like a blank, or turn the order of
// the letters around them; here each shows as its number. Empty lines that would push the rest out of sight are counted.
import { Fragment } from 'react'
import styles from './text.module.css'

const UNSEEN =
  // Those that join or colour a picture character belong to it.
  /(?<=\p{Extended_Pictographic}\ufe0f?|\p{Emoji_Modifier})\u200d(?=\p{Extended_Pictographic})|(?<=\p{Extended_Pictographic})\ufe0f|(\p{Default_Ignorable_Code_Point}|\p{Cf}|\p{Zl}|\p{Zp}|\u2800|(?![\n\t])\p{Cc}|(?! )\p{Zs})/gu

const numberOf = (character: string) =>
  `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

interface Run {
  text: string
  isUnseen: boolean
}

/** After the end of a line. */
const EMPTY_LINES = /(?<=\n)((?:[ \t]*\n){4,})/

export const runsOf = (text: string): Run[] =>
  text.split(EMPTY_LINES).flatMap((part, index) => {
    if (index % 2 === 0) return runsOfPart(part)
    return [
      { text: `${part.split('\n').length - 1} empty lines`, isUnseen: true },
      { text: '\n', isUnseen: false },
    ]
  })

function runsOfPart(text: string): Run[] {
  const runs: Run[] = []
  let from = 0
  for (const { index, 0: found, 1: unseen } of text.matchAll(UNSEEN)) {
    if (!unseen) continue
    if (index > from) runs.push({ text: text.slice(from, index), isUnseen: false })
    runs.push({ text: numberOf(found), isUnseen: true })
    from = index + found.length
  }
  if (from < text.length) runs.push({ text: text.slice(from), isUnseen: false })
  return runs
}

export const SeenText = ({ text }: { text: string }) =>
  runsOf(text).map(({ text: words, isUnseen }, index) =>
    isUnseen ? (
      <mark key={index} title="This can’t be seen" className={styles.unseen}>
        {words}
      </mark>
    ) : (
      <Fragment key={index}>{words}</Fragment>
    ),
  )
