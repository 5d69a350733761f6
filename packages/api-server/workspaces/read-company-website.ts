// Reads a company's public home page for its name and icon. The address comes from a form, so nothing on this
// machine or its network may be reached through it: every connection is held to public addresses.
import { fileTypeFromBuffer } from 'file-type'
import { type Agent, fetch } from 'undici'
import { publicAgent } from '../public-address.ts'
import { Refusal } from '../refusal.ts'
import { withSigns } from '../windows-signs.ts'
import { type Attributes, readHead } from './read-head.ts'
import type { CompanyWebsite } from './records.ts'

const UNREACHABLE = 'This website could not be read. Check the address, or type the name yourself.'
const refuse = () => new Refusal('BAD_REQUEST', UNREACHABLE)

const WEB = publicAgent()
const HEADERS = {
  'user-agent': 'Mozilla/5.0 (compatible; Quorvane)',
  accept: 'text/html,image/*;q=0.9,*/*;q=0.5',
}
const LONGEST = 500_000

/** The start of what lies at an address, and where that was in the end. */
async function read(address: URL, dispatcher: Agent): Promise<{ url: URL; body: Buffer; type: string }> {
  const response = await fetch(address, { dispatcher, headers: HEADERS, signal: AbortSignal.timeout(8000) })
  if (response.status !== 200) throw refuse()
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of response.body ?? []) {
    pieces.push(piece)
    size += piece.length
    if (size >= LONGEST) break
  }
  const type = response.headers.get('content-type') ?? ''
  return { url: new URL(response.url), body: Buffer.concat(pieces), type }
}

export async function readCompanyWebsite(website: string, web = WEB): Promise<CompanyWebsite> {
  try {
    const address = new URL(/^https?:\/\//i.test(website) ? website : `https://${website}`)
    const { url, ...page } = await read(address, web)
    const { name, icons } = describePage(textOf(page), url)
    return { website: url.origin, name, logo: await readIcon(icons, web) }
  } catch (cause) {
    throw cause instanceof Refusal ? cause : refuse()
  }
}

/** A page that isn't written in UTF-8 says so in its answer or at its beginning. */
function textOf({ body, type }: { body: Buffer; type: string }): string {
  const [, named] =
    /charset\s*=\s*["']?([\w-]+)/i.exec(type + body.subarray(0, 1024).toString('latin1')) ?? []
  try {
    return withSigns(new TextDecoder(named).decode(body))
  } catch {
    return body.toString()
  }
}

async function readIcon(icons: URL[], web: Agent): Promise<string | null> {
  for (const icon of icons.slice(0, 3)) {
    const file = await read(icon, web).catch(() => null)
    if (!file || file.body.length >= LONGEST) continue
    const found = await fileTypeFromBuffer(file.body)
    const isSvg = /<svg[\s>]/i.test(file.body.subarray(0, 2000).toString())
    const type = isSvg ? 'image/svg+xml' : found?.mime.startsWith('image/') ? found.mime : null
    if (type) return `data:${type};base64,${file.body.toString('base64')}`
  }
  return null
}

/** The company's name as the page gives it, and its icons, the best first. */
export function describePage(html: string, url: URL): { name: string; icons: URL[] } {
  const { title, metas, links } = readHead(html)
  const siteName = metas.find(meta =>
    /^(og:site_name|application-name)$/i.test(meta.property ?? meta.name ?? ''),
  )
  const domain = url.hostname.replace(/^www\./, '').split('.')[0]!
  const name =
    siteName?.content?.trim() ||
    title.split(/\s[|–—·-]\s/)[0]?.trim() ||
    domain.charAt(0).toUpperCase() + domain.slice(1)
  const best = ({ rel = '', type = '', href = '' }: Attributes) =>
    /apple-touch/i.test(rel) ? 0 : /svg/i.test(type + href) ? 1 : 2
  const icons = links
    .filter(link => /\bicon\b/i.test(link.rel ?? ''))
    .sort((a, b) => best(a) - best(b))
    .map(link => link.href ?? '')
    .concat('/favicon.ico')
    .filter(href => URL.canParse(href, url.href))
    .map(href => new URL(href, url))
  return { name: name.slice(0, 120), icons }
}
