// Agent tools put request headers, command lines and keys into their errors; those reach the screen and the trace.

const LONGEST = 1000
const KEY_WORD = 'api[_-]?key|token|authorization|password|secret'
const BEARER = /\bbearer\s+\S+/gi
const NAMED_VALUE = new RegExp(
  String.raw`\b(${KEY_WORD})(["']?\s*[=:]\s*["']?|\s+)(?!Bearer \[)[^\s,;"']+`,
  'gi',
)
const PROVIDER_KEY =
  /\b(?:sk-|sk_|rk_|pk_|gh[opsu]_|github_pat_|glpat-|xox[a-z]-|hf_|npm_|AIza|AKIA)[A-Za-z0-9_-]{12,}/g

/** Fields of a record whose values are never written down. */
export const isSecretName = (name: string): boolean => new RegExp(`(?:bearer|${KEY_WORD})$`, 'i').test(name)

const redactSecrets = (text: string): string =>
  text
    .replace(BEARER, 'Bearer [redacted]')
    .replace(NAMED_VALUE, '$1$2[redacted]')
    .replace(PROVIDER_KEY, '[redacted]')

/** One line that may be shown, of an error or a text. */
export function nativeError(value: unknown, fallback: string): string {
  const text = value instanceof Error ? value.message : typeof value === 'string' ? value : ''
  const line = redactSecrets(text)
    .replace(/[\r\n]+/g, ' ')
    .trim()
  return line.slice(0, LONGEST) || fallback
}
