// What the founder answers for must be seen whole. A page leaves out comments, titles and definitions, and an agent who
// reads the text afterwards would follow them all the same: a text that holds any is shown as it was written.
import styles from './Markdown.module.css'
import { Markdown, MarkdownLite } from './Markdown.tsx'

// None of them looks far: agents write these texts, and may write a million blanks.
const LEFT_OUT = [
  /<!--/,
  // Definitions of links and footnotes, in lists and quotes too; their names may run over lines.
  /(?:^|[\r\n])[ \t>*+\d.)-]*\[(?:\\.|[^[\]\\]){0,999}\]:/s,
  // Pictures, links with a title, and addresses that the page doesn't follow.
  /!\[/,
  /\]\((?!(https?:\/\/|\/)[^\s)]{0,2000}\))/,
  // Words after the language of a piece of code.
  /(?:^|[\r\n])[ \t>*+\d.)-]*(```[^\r\n`]*|~~~[^\r\n]*)\S[ \t]+\S/,
]
/** Letters that no font draws, and marks that turn the order of others around. */
const UNSEEN = /[\u202d\u202e]|[\u{e0020}-\u{e007f}]{8,}/u

/** Whether a page would leave something of it out. */
export const hidesSome = (md: string) => UNSEEN.test(md) || LEFT_OUT.some(form => form.test(md))

export function ExactText({ md, lite = false }: { md: string; lite?: boolean }) {
  if (hidesSome(md))
    return <pre className={styles.source}>{md.replace(new RegExp(UNSEEN, 'gu'), '\ufffd')}</pre>
  return lite ? <MarkdownLite md={md} /> : <Markdown md={md} />
}
