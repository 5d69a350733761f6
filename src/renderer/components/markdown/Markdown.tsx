import { memo } from 'react'
import Parser, { type Components, type Options } from 'react-markdown'
import { Link } from 'react-router'
import remarkGfm from 'remark-gfm'
import { inlineOnly } from './inline-only.ts'
import { keptAddress } from './link-filter.ts'
import styles from './Markdown.module.css'
import { repairAgentMarkdown, stripCommentLines } from './repair-agent-markdown.ts'

const components: Components = {
  a({ href, children }) {
    if (!href) return children
    if (href.startsWith('/'))
      return (
        <Link to={href} className={styles.link}>
          {children}
        </Link>
      )
    return (
      <a href={href} target="_blank" rel="noopener noreferrer" className={styles.link}>
        {children}
      </a>
    )
  },
  img: ({ alt }) => alt,
  table: ({ children }) => (
    <div className={styles.wide}>
      <table>{children}</table>
    </div>
  ),
}

// Without a plugin for it, HTML in the text is written out as text and never becomes an element.
const PARSE: Options = { remarkPlugins: [remarkGfm], urlTransform: keptAddress, components }
const PARSE_INLINE: Options = {
  ...PARSE,
  remarkPlugins: [inlineOnly],
  components: { ...components, p: ({ children }) => children },
}

// An agent's reply stands inside a screen: its headings must not join the screen's own outline.
const large: Components['h1'] = ({ children }) => <p className={styles.large}>{children}</p>
const bold: Components['h3'] = ({ children }) => <p className={styles.bold}>{children}</p>
const PARSE_LITE: Options = {
  ...PARSE,
  components: { ...components, h1: large, h2: large, h3: bold, h4: bold, h5: bold, h6: bold },
}

/** A document that the founder reads as a page. */
export const Markdown = memo(({ md }: { md: string }) => (
  <div className={`${styles.prose} ${styles.document}`}>
    <Parser {...PARSE}>{stripCommentLines(md)}</Parser>
  </div>
))
Markdown.displayName = 'Markdown'

/** An agent's words in a timeline or card: takes the size and colour of where it stands. */
export const MarkdownLite = memo(({ md }: { md: string }) => (
  <div className={`${styles.prose} ${styles.timeline}`}>
    <Parser {...PARSE_LITE}>{repairAgentMarkdown(stripCommentLines(md))}</Parser>
  </div>
))
MarkdownLite.displayName = 'MarkdownLite'

/** Bold, emphasis, code and links of a one-line label; "1. " and "# " at its start are just text. */
export const inline = (text: string) => (
  <span className={styles.prose}>
    <Parser {...PARSE_INLINE}>{text}</Parser>
  </span>
)
