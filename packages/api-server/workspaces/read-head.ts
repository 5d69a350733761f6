// What a foreign page says of itself in its head.
import { readTags } from '../read-tags.ts'

export type Attributes = { [name: string]: string | undefined }

export function readHead(html: string) {
  const metas: Attributes[] = []
  const links: Attributes[] = []
  const titles: string[] = []
  let reading = false
  readTags(html, {
    onStart({ tagName, attrs }) {
      const attributes = Object.fromEntries(attrs.map(({ name, value }) => [name, value]))
      if (tagName === 'meta') metas.push(attributes)
      else if (tagName === 'link') links.push(attributes)
      else if (tagName === 'title') {
        titles.push('')
        reading = true
      }
    },
    onEnd() {
      reading = false
    },
    onText(text) {
      if (reading) titles[titles.length - 1] += text
    },
  })
  // Pictures in the page have titles too; the page's own comes first.
  return { metas, links, title: titles[0] ?? '' }
}
