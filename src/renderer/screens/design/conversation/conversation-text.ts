// The author speaks of the studio's files, tools and paths; the founder reads plain words instead.
import { reviewWords } from '@shared/studio/review-words.ts'

const NOTES = 'design notes'
const PAGES = 'page organization'
const PAGE = 'the page design'
const STUDIO_FILES = 'Studio working files'
const LOCAL_FILES = 'local working files'
const PREVIEWS = 'page previews'
const REVIEW = 'a design review'

/** The phrase for a path or address on this machine; null for anything else. */
export function localReference(value: string): string | null {
  const path = value.replaceAll('\\', '/').toLowerCase()
  const segments = path.split('/')
  const isHidden = segments.includes('.quorvane')
  if (!isHidden && !/^(?:file:\/\/|~\/|\/|[a-z]:\/|(?:\.\/)?screens\/)/.test(path)) return null
  const [last] = segments.slice(-1)
  if (last === 'design.md') return NOTES
  if (last === 'pages.json') return PAGES
  if (segments.slice(0, -1).includes('screens')) return PAGE
  if (isHidden || /(?:^|\/)studio\/sets\/[^/]+\/workspace$/.test(path)) return STUDIO_FILES
  return LOCAL_FILES
}

export function internalName(value: string): string | null {
  const name = value.toLowerCase()
  if (name === 'design.md') return NOTES
  if (name === 'pages.json') return PAGES
  if (/^\.quorvane(?:[\\/]|$)/.test(name)) return STUDIO_FILES
  if (name === 'render_workspace' || name === 'render_board') return PREVIEWS
  if (name === 'submit_review') return REVIEW
  return localReference(value)
}

const SYSTEM = '(?:Users|home|private|tmp|var|Volumes|opt|root|mnt)'
const LEAD = '(?<=^|[\\s([{])'
const END = '(?=[\\s.,!?;:)\\]}`]|$)'
const START = `(?:~[\\\\/]|/${SYSTEM}[\\\\/]|[a-z]:[\\\\/]Users[\\\\/])`
const NAME = '[\\p{L}\\p{N}@._-]+'
const FOLDERS = `(?:(?:Application Support|${NAME})[\\\\/])*`
const FILE = `${NAME}\\.[a-z0-9]{1,10}`
const LOOSE = '[^\\\\/\\s`"\'<>()[\\],;!?]+'
const pattern = (source: string) => new RegExp(source, 'gimu')

const WORKING_TREE = pattern(`${LEAD}${START}${FOLDERS}studio[\\\\/]sets[\\\\/]${NAME}[\\\\/]workspace${END}`)
const FILE_PATH = pattern(`${LEAD}(?:${START}|\\\\\\\\)${FOLDERS}${FILE}${END}`)
const SCREEN_SOURCE = pattern(`${LEAD}(?:\\.[\\\\/])?screens[\\\\/](?:${NAME}[\\\\/])*${FILE}${END}`)
const FOLDER_PATH = pattern(
  `${LEAD}(?:/${SYSTEM}/|[a-z]:[\\\\/]Users[\\\\/])(?:${LOOSE}[\\\\/])*[\\p{L}\\p{N}@_-]+${END}`,
)
/** The full stop of a sentence stays. */
const HIDDEN_FOLDER =
  /(?<=^|[\s([{])(?:\.{1,2}[\\/])*\.quorvane(?:[\\/][^\s`"'<>()[\]{},;!?]*(?<![.:]))?(?![\w-])/gm

// No two parts of a pattern fit the same characters, and a link's target ends somewhere: else a long reply full of "["
// would take time by the square.
const WEB_LINK = /\[[^[\]\n]*\]\(\s*(?:<\s*)?https?:\/\/[^\s<>)]{0,1000}\s*(?:>\s*)?\)/gi
const WEB_ADDRESS = /https?:\/\/[^\s<>"'`\uE000]+/gi
const LINK = /\[([^[\]\n]*)\]\((?:\s*<([^>\n]{0,1000})>\s*|([^)\n]{0,1000}))\)/g
const QUOTED_PATH = /(["'])((?:~\/|\/(?!\/)|[a-z]:[\\/])[^\n]*?)\1/gi
const FILE_ADDRESS = /\bfile:\/\/[^\s<>"'`]+/gi

export function studioConversationText(text: string): string {
  const kept: string[] = []
  const keep = (link: string) => `\uE000${kept.push(link) - 1}\uE001`
  const asPhrase = (path: string) => localReference(path) ?? path
  return reviewWords(text)
    .replace(/[\uE000\uE001]/g, '')
    .replace(WEB_LINK, keep)
    .replace(WEB_ADDRESS, keep)
    .replace(LINK, (whole, label: string, bracketed?: string, bare?: string) =>
      localReference((bracketed ?? bare ?? '').trim()) ? (internalName(label) ?? label) : whole,
    )
    .replace(/`([^`\n]+)`/g, (whole, code: string) => internalName(code) ?? whole)
    .replace(QUOTED_PATH, (_, _quote, path: string) => asPhrase(path))
    .replace(FILE_ADDRESS, address => {
      const end = /(?<![.,;:!?])[.,;:!?]*$/.exec(address)![0]
      return asPhrase(address.slice(0, address.length - end.length)) + end
    })
    .replace(WORKING_TREE, asPhrase)
    .replace(FILE_PATH, asPhrase)
    .replace(SCREEN_SOURCE, PAGE)
    .replace(FOLDER_PATH, asPhrase)
    .replace(HIDDEN_FOLDER, STUDIO_FILES)
    .replace(/\bDESIGN\.md\b/gi, NOTES)
    .replace(/\bpages\.json\b/gi, PAGES)
    .replace(/\brender_(?:workspace|board)\b/gi, PREVIEWS)
    .replace(/\bsubmit_review\b/gi, REVIEW)
    .replace(/at <host-path> in <workspace>/gi, `in ${STUDIO_FILES}`)
    .replace(/<host-path>/gi, LOCAL_FILES)
    .replace(/<workspace>/gi, STUDIO_FILES)
    .replace(/\uE000(\d+)\uE001/g, (_, index: string) => kept[Number(index)]!)
}
