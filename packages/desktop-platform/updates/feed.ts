import { z } from 'zod'

/** `latest.json` of the update feed: one archive for each system, proved by its hash. */
const feedSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  archives: z.record(
    z.string(),
    z.object({
      file: z.string().regex(/^[\w.-]+$/),
      sha256: z.string().regex(/^[0-9a-f]{64}$/),
      size: z.number().int().positive(),
    }),
  ),
})

export interface Release {
  version: string
  url: string
  sha256: string
  size: number
}

const isNewer = (candidate: string, current: string) =>
  candidate.localeCompare(current, 'en', { numeric: true }) > 0

/** The release that the feed offers this system, or none when the running version is as new. */
export async function readFeed(feedUrl: string, current: string): Promise<Release | undefined> {
  const base = feedUrl.endsWith('/') ? feedUrl : `${feedUrl}/`
  const answer = await fetch(new URL('latest.json', base), {
    redirect: 'error',
    signal: AbortSignal.timeout(15_000),
  })
  if (!answer.ok) throw new Error(`The update feed answered ${answer.status}.`)
  const { version, archives } = feedSchema.parse(await answer.json())
  const archive = archives[`${process.platform}-${process.arch}`]
  if (!archive || !isNewer(version, current)) return undefined
  return { version, url: new URL(archive.file, base).href, sha256: archive.sha256, size: archive.size }
}
