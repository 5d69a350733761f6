import { memo } from 'react'
import Parser, { type Components, type Options } from 'react-markdown'
import { Link } from 'react-router'
import remarkGfm from 'remark-gfm'
import edge from '../cut-edge.module.css'
import { SeenText, Unseen } from '../SeenText.tsx'
import { exactPage } from './exact-page.ts'
import { inlineOnly } from './inline-only.ts'
import { keptAddress } from './link-filter.ts'
import styles from './Markdown.module.css'
import { ownLines } from './own-lines.ts'
import { repairAgentMarkdown, stripCommentLines } from './repair-agent-markdown.ts'
import { isTangled } from './tangled.ts'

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
  // Their marks stand where their words begin.
  ul: ({ node: _, ...list }) => <ul dir="auto" {...list} />,
  ol: ({ node: _, ...list }) => <ol dir="auto" {...list} />,
  mark: Unseen,
  table: ({ children }) => (
    <div className={`${styles.wide} ${edge.frame}`}>
      <div className={edge.scroller}>
        <table>{children}</table>
      </div>
    </div>
  ),
}

// Without a plugin for it, HTML in the text is written out as text and never becomes an element.
const PARSE: Options = { remarkPlugins: [remarkGfm, ownLines], urlTransform: keptAddress, components }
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
const PARSE_TYPED: Options = { ...PARSE_LITE, remarkPlugins: [remarkGfm, [ownLines, { all: true }]] }

interface PageProps {
  md: string
  /** The founder answers for it: nothing of it is left out. */
  exact?: boolean
}

/** A page of a text, which may have been prepared for the parser. */
const Page = ({ md, exact, text, options }: PageProps & { text: string; options: Options }) =>
  isTangled(md) ? (
    <span className={styles.source}>
      <SeenText prose text={md} />
    </span>
  ) : (
    <Parser {...options} rehypePlugins={exact ? [[exactPage, md]] : []}>
      {text}
    </Parser>
  )

/** A document that the founder reads as a page. */
export const Markdown = memo(({ md, exact = false }: PageProps) => (
  <div className={`${styles.prose} ${styles.document}`}>
    <Page md={md} exact={exact} text={exact ? md : stripCommentLines(md)} options={PARSE} />
  </div>
))
Markdown.displayName = 'Markdown'

interface LiteProps extends PageProps {
  /** The founder typed it into a field: every line stays one. */
  typed?: boolean
}

/** An agent's words in a timeline or card: takes the size and colour of where it stands. */
export const MarkdownLite = memo(({ md, exact = false, typed = false }: LiteProps) => (
  <div className={`${styles.prose} ${styles.timeline}`}>
    <Page
      md={md}
      exact={exact}
      text={repairAgentMarkdown(exact ? md : stripCommentLines(md))}
      options={typed ? PARSE_TYPED : PARSE_LITE}
    />
  </div>
))
MarkdownLite.displayName = 'MarkdownLite'

/** Bold, emphasis, code and links of a one-line label; "1. " and "# " at its start are just text. */
export const inline = (text: string) => (
  <span className={styles.prose}>
    <Page md={text} text={text} options={PARSE_INLINE} />
  </span>
)
