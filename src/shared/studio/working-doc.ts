// The working design document: Markdown that the founder may edit by hand, so nothing is rewritten but what is added.
import type { WorkingDoc } from './theme.ts'

type Section = keyof WorkingDoc

const SECTIONS: Record<Section, { heading: RegExp; written: string }> = {
  likes: { heading: /^##\s+likes\b/i, written: '## Likes — lean into these' },
  dislikes: { heading: /^##\s+dislikes\b/i, written: '## Dislikes — do not produce these' },
  graveyard: { heading: /^##\s+(?:tried|graveyard)\b/i, written: '## Tried and dropped — the graveyard' },
}

const sectionOf = (line: string) =>
  (Object.keys(SECTIONS) as Section[]).find(section => SECTIONS[section].heading.test(line))

const BURIED = /^\*\*(.+?)\*\*\s*—\s*(.*)$/s

export function parseWorkingDoc(markdown: string): WorkingDoc {
  const doc: WorkingDoc = { likes: [], dislikes: [], graveyard: [] }
  let section: Section | undefined
  for (const line of markdown.split('\n')) {
    if (line.startsWith('## ')) section = sectionOf(line)
    const text = line.startsWith('- ') ? line.slice(2).trim() : ''
    if (!section || !text) continue
    if (section !== 'graveyard') doc[section].push(text)
    else {
      const [, what = text, why = ''] = BURIED.exec(text) ?? []
      doc.graveyard.push({ what, why })
    }
  }
  return doc
}

/** The entry goes after the last one of its section, which is added at the end when there is none. */
export function appendWorkingEntry(markdown: string, section: Section, text: string, why: string): string {
  const entry = section === 'graveyard' ? `- **${text}** — ${why}` : `- ${text}`
  const { heading, written } = SECTIONS[section]
  const lines = markdown.split('\n')
  const start = lines.findIndex(line => heading.test(line))
  if (start < 0) return `${markdown.trimEnd()}\n\n${written}\n\n${entry}\n`
  let place = start + 1
  for (let index = place; index < lines.length && !lines[index]!.startsWith('## '); index++)
    if (lines[index]!.startsWith('- ')) place = index + 1
  return lines.toSpliced(place, 0, entry).join('\n')
}
