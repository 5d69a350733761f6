// Anybody can write any address over a letter. Of each one that comes from outside, Gmail notes on top whose server sent
// it; a note further down may be the sender's own.
import { domainOf } from './email-address.ts'

/**
 * Whether the topmost note names the domain of this address. None stands on what never came from outside. A company that
 * names no servers for its mail is taken at its word: nobody can tell its people from others.
 */
export function isGenuine([note]: readonly string[], address: string): boolean {
  if (note === undefined) return true
  const domain = domainOf(address)
  // What stands in quotes and remarks may be the sender's words.
  const findings = note
    .replace(/"(\\.|[^"\\])*"/g, '')
    .replace(/\([^()]*\)/g, '')
    .split(';')
  if (findings.some(found => /^\s*dmarc=fail\b/i.test(found))) return false
  return findings
    .filter(found => /^\s*((dkim|spf|dmarc)=pass|spf=(none|neutral))\b/i.test(found))
    .flatMap(found => [...found.matchAll(/(?:header\.(?:i|d|from)|smtp\.mailfrom)=(?:\S*@)?([\w.-]+)/gi)])
    .map(([, sender = '']) => sender.toLowerCase())
    .some(
      sender => sender === domain || sender.endsWith(`.${domain}`) || isGooglesNameFor(domain).test(sender),
    )
}

/** Google signs so for a company that has no key of its own. */
const isGooglesNameFor = (domain: string) =>
  new RegExp(`^${domain.replaceAll('.', '-').replace(/[^\w-]/g, '')}\\.\\d+\\.gappssmtp\\.com$`)
