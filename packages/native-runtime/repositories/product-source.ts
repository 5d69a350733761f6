// The code of a product as a designer gets it to look at: what its screens are made of, the most telling files first.
import { mayHoldSecrets } from '@quorvane/operating-contracts'
import { ASIDE, filesWithoutGit, type OnIgnored } from './plain-folder.ts'
import { readTextInside } from './read-inside.ts'
import { filesBelow } from './repository-tools.ts'

export interface SourceFile {
  /** Relative to the folder, with "/". */
  path: string
  content: string
}

const MAX_FILES = 1000
/** A design project keeps what it was given, up to 8 MiB over all its turns. */
const MAX_BYTES = 2 * 1024 ** 2
const MAX_FILE_BYTES = 256 * 1024

const TELLING = [
  /\.(css|scss|sass|less|pcss|styl)$/,
  /(theme|token|tailwind|palette|colou?rs?|typography)[^/]*\.([cm]?[jt]sx?|json)$/,
  /\.([jt]sx|vue|svelte|astro)$/,
  /\.(html?|hbs|ejs|erb|liquid|twig|njk)$/,
  /\.[cm]?[jt]s$/,
]

const rank = (file: string) => TELLING.findIndex(pattern => pattern.test(file.toLowerCase()))

/** `onIgnored` hears what a `.gitignore` keeps closed where there is no git to ask; a folder's path ends in "/". */
export async function readProductSource(
  folder: string,
  onIgnored: OnIgnored = () => {},
): Promise<SourceFile[]> {
  const listed = await filesBelow(folder, onIgnored).catch(() => filesWithoutGit(folder, onIgnored))
  const telling = listed
    .filter(file => rank(file) >= 0 && !ASIDE.test(file) && !mayHoldSecrets(file))
    .sort((one, other) => rank(one) - rank(other) || (one < other ? -1 : 1))
  const files: SourceFile[] = []
  let room = MAX_BYTES
  for (const file of telling) {
    if (files.length === MAX_FILES || room < 1024) break
    // Secrets, links that lead out and what is no text stay closed.
    const content = await readTextInside(folder, file, Math.min(room, MAX_FILE_BYTES)).catch(() => null)
    if (!content) continue
    files.push({ path: file, content })
    room -= Buffer.byteLength(content)
  }
  return files
}
