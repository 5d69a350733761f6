// Renders films, and takes pictures of them, on an unseen page of the desktop's browser: only a browser plays, mixes and
// records. The page reaches the files that it is given and nothing else.
import { readFile } from 'node:fs/promises'
import type { Offscreen, OffscreenPage } from '@quorvane/desktop-platform'
import type { FilmMeans, FilmStudio } from '@quorvane/native-runtime'

const ORIGIN = 'quorvane-studio://films'
const DOCUMENT = '<!doctype html><meta charset="utf-8"><script src="video.js"></script>'
const LOAD_MS = 30_000
const STILLS_MS = 80_000
/** Five minutes of film, in real time, and a few more tries on a busy machine. */
const RENDER_MS = 30 * 60_000
/** The line to the page takes no whole film. */
const PART = 3 * 1024 ** 2

export function createFilmStudio(offscreen: Offscreen, script: string): FilmStudio {
  /** Two films at once would make each other uneven. */
  let last: Promise<unknown> = Promise.resolve()

  async function onPage<T>(
    { read, signal }: FilmMeans,
    use: (page: OffscreenPage) => Promise<T>,
  ): Promise<T> {
    signal.throwIfAborted()
    const page = await offscreen.open({
      width: 320,
      height: 320,
      scale: 1,
      signal,
      async onRequest({ url }) {
        if (url === `${ORIGIN}/video.js`)
          return new Response(await readFile(script), { headers: { 'content-type': 'text/javascript' } })
        const [, mediaId] = /^quorvane-studio:\/\/films\/media\/([^/?#]+)$/.exec(url) ?? []
        if (!mediaId) return 'block'
        const { body, type } = await read(decodeURIComponent(mediaId))
        return new Response(body, { headers: { 'content-type': type } })
      },
    })
    try {
      await page.load(DOCUMENT, { url: `${ORIGIN}/`, timeoutMs: LOAD_MS })
      return await use(page)
    } catch (cause) {
      // A stop closes the page, whatever it does, and that it was closed is not the reason.
      signal.throwIfAborted()
      throw cause
    } finally {
      await page.close()
    }
  }

  return {
    render(document, means) {
      const film = last.then(() =>
        onPage(means, async page => {
          const { mimeType, bytes } = await page.evaluate<{ mimeType: string; bytes: number }>(
            `videoPage.render(${JSON.stringify(document)})`,
            { timeoutMs: RENDER_MS },
          )
          const parts: Buffer<ArrayBuffer>[] = []
          for (let at = 0; at < bytes; at += PART) {
            const part = await page.evaluate<string>(`videoPage.read(${at}, ${at + PART})`, {
              timeoutMs: LOAD_MS,
            })
            parts.push(Buffer.from(part, 'base64'))
          }
          return new Blob(parts, { type: mimeType })
        }),
      )
      last = film.catch(() => {})
      return film
    },
    stills: (mediaId, atSeconds, means) =>
      onPage(means, page =>
        page.evaluate(`videoPage.stills(${JSON.stringify(mediaId)}, ${JSON.stringify(atSeconds)})`, {
          timeoutMs: STILLS_MS,
        }),
      ),
  }
}
