const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** For text and for quoted attribute values. */
export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, character => ESCAPES[character]!)

/** For text that must stay readable in a double-quoted attribute value. */
export const escapeAttribute = (value: string): string =>
  value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')

/** Keeps text that mentions an end tag from ending the element that holds it. */
export function escapeEmbedded(text: string, tag: 'style' | 'script'): string {
  const closed = text.replace(new RegExp(`<(/${tag})`, 'gi'), '<\\$1')
  // After "<!--" and "<script" a browser would run on past the real end tag.
  return tag === 'script' ? closed.replaceAll('<!--', '\\x3C!--') : closed
}

/** A value for an inline script; no text in it can end the script element early. */
export const scriptLiteral = (value: unknown): string => JSON.stringify(value).replaceAll('<', '\\u003c')
