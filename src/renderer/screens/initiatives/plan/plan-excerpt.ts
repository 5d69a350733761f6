export interface PlanExcerptText {
  /** The first real paragraph. */
  lead: string | null
  sections: string[]
}

const FENCED = /^(```|~~~)[^\n]*\n(?:[\s\S]*?\n)??\1.*(?:\n|$)/gm

/** Headings, tables, quotes, HTML, rules and lists are no paragraph. */
const NO_PARAGRAPH = /^(?:[#|><]|[-*_]{3}|[-*+]\s|\d+[.)]\s)/

const SECTIONS = 3

/** What a plan is about, short enough for a card. */
export function planExcerpt(markdown: string): PlanExcerptText {
  const text = markdown.replace(/\r\n?/g, '\n').replace(FENCED, '')
  const blocks = text.split(/\n\s*\n/).map(block => block.trim())
  const lead = blocks.find(block => block && !NO_PARAGRAPH.test(block))
  const headings = [...text.matchAll(/^##[^\S\n]+(.*)$/gm)].slice(0, SECTIONS)
  return {
    lead:
      lead
        ?.split('\n')
        .map(line => line.trim())
        .join(' ') ?? null,
    sections: headings.map(([, name]) => name!.replace(/(?<![\s#])[\s#]+$/, '').replace(/[*_`]/g, '')),
  }
}
