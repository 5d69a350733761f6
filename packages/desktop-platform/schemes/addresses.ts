// Chromium knows no schemes of our own, so each is served under a reserved loopback name:
//   quorvane-app://app/x  <->  https://app.quorvane-app.localhost/x
// The main process knows only the left form and the page only the right one. Everything readable that crosses
// between them goes through one of these translations; the founder's files (media, plain text) never do.

export interface AddressTranslation {
  toPage(text: string): string
  fromPage(text: string): string
  /** A security policy may also name a whole scheme, as in `frame-src quorvane-studio:`. */
  policyToPage(policy: string): string
  /** Address lines carry other addresses percent-encoded in their query. */
  addressFromPage(url: string): string
  /** Streams: each chunk comes out translated, an address cut by the chunk border included. */
  streamToPage(): ByteTranslation
  streamFromPage(): ByteTranslation
  isPageHost(host: string): boolean
}

export interface ByteTranslation {
  push(chunk: Uint8Array): Uint8Array
  end(): Uint8Array
}

const HOST = '[a-zA-Z0-9-]+'

export function translateAddresses(schemes: string[]): AddressTranslation {
  const names = schemes.join('|')
  const outside = new RegExp(`(${names})://(${HOST})`, 'g')
  const inside = new RegExp(`https://(${HOST})\\.(${names})\\.localhost(?![\\w.-])`, 'g')
  const insideEncoded = new RegExp(`https%3A%2F%2F(${HOST})\\.(${names})\\.localhost(?![\\w.-])`, 'gi')
  const wholeScheme = new RegExp(`\\b(${names}):(?=[\\s;]|$)`, 'g')
  const pageHost = new RegExp(`^${HOST}\\.(${names})\\.localhost$`)

  const toPage = (text: string) => text.replace(outside, 'https://$2.$1.localhost')
  const fromPage = (text: string) => text.replace(inside, '$2://$1')
  const mayBeMore = beginningOf([...schemes.map(scheme => `${scheme}://`)], HOST)
  const mayBeMorePage = beginningOf(['https://'], `${HOST}(?:\\.[a-z.-]*)?`)

  return {
    toPage,
    fromPage,
    policyToPage: policy => toPage(policy).replace(wholeScheme, 'https://*.$1.localhost'),
    addressFromPage: url => fromPage(url).replace(insideEncoded, '$2%3A%2F%2F$1'),
    streamToPage: () =>
      byteTranslation(
        toPage,
        schemes.map(scheme => `${scheme}://`),
        mayBeMore,
      ),
    streamFromPage: () => byteTranslation(fromPage, ['.localhost'], mayBeMorePage),
    isPageHost: host => pageHost.test(host),
  }
}

/** Matches, at the end of a text, what may go on to become one of the starts followed by a host. */
function beginningOf(starts: string[], host: string): RegExp {
  const parts = new Set(starts.flatMap(start => [...start].map((_, index) => start.slice(0, index + 1))))
  const longestFirst = [...parts].sort((a, b) => b.length - a.length)
  return new RegExp(`(?:(?:${starts.join('|')})${host}|${longestFirst.join('|')})$`)
}

/** Both forms are plain ASCII, so bytes can be treated as Latin-1 without harm to any other character. */
function byteTranslation(
  translate: (text: string) => string,
  signs: string[],
  mayBeMore: RegExp,
): ByteTranslation {
  const LONGEST = 300
  let kept = ''
  return {
    push(chunk) {
      const bytes = Buffer.from(chunk.buffer, chunk.byteOffset, chunk.byteLength)
      const tail =
        mayBeMore.exec((kept + bytes.subarray(-LONGEST).toString('latin1')).slice(-LONGEST))?.[0] ?? ''
      // Most of what passes holds no address at all.
      if (!kept && !tail && !signs.some(sign => bytes.includes(sign))) return chunk
      const text = kept + bytes.toString('latin1')
      kept = tail
      return Buffer.from(translate(text.slice(0, text.length - tail.length)), 'latin1')
    },
    end: () => Buffer.from(translate(kept), 'latin1'),
  }
}

const READABLE =
  /^(?:text\/(?:html|css|javascript|event-stream)|application\/(?:json|javascript|x-www-form-urlencoded)|image\/svg)/i

/** Our own pages, code and records; a founder's file keeps every byte. */
export const isTranslated = (contentType: string | null | undefined): boolean =>
  READABLE.test(contentType ?? '')
