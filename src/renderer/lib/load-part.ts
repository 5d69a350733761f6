import { requireOwnServer } from './own-server.ts'

/** How long the browser may take to leave the page, unless the founder stays for words that would be lost. */
const LEAVING_MS = 5_000

const scriptOf = (page: Document) => page.querySelector('script[type=module]')?.getAttribute('src')

/** After an update the server has other files than an open page asks for. */
async function isOutdated(): Promise<boolean> {
  const answer = await fetch(window.location.href, { cache: 'no-store' })
  const page = new DOMParser().parseFromString(await answer.text(), 'text/html')
  return answer.ok && scriptOf(page) !== scriptOf(document)
}

/** Loads a part of the interface; an outdated page comes anew instead, and opens at the same place. */
export async function loadPart<Part>(load: () => Promise<Part>): Promise<Part> {
  await requireOwnServer()
  try {
    return await load()
  } catch (cause) {
    if (await isOutdated().catch(() => false)) {
      window.location.reload()
      await new Promise(resolve => setTimeout(resolve, LEAVING_MS))
    }
    throw cause
  }
}
