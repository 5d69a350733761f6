import { decodeString } from 'micromark-util-decode-string'

/**
 * All of a text but blanks and the marks that Markdown is written in, so that a page can be compared with its source. At
 * figures such marks count, too: 2*3 isn't 23, nor a line that begins with "> 100" a quoted 100. In C:\.ssh the backslash
 * is no escape.
 */
export const signsOf = (text: string) =>
  text
    .replace(/(?<=\p{L}|:)\\(?=[.$@%&'])/gu, '＼')
    // Escapes, and the names of notes.
    .replace(/\\(?=[!-/:-@[-`{-~])|\[\^/g, '')
    .replace(/(?<=\p{N})[*_~`]+(?=\p{N})|(?<=[a-z\d])\*(?=[a-z\d])/giu, '×')
    .replace(/>(?==|[ \t]*(?:(?:\p{Sc}|[A-Z]{3}\b)[ \t]*)?\p{N})(?![ \t]*\d{1,2}[.)]\s)/gu, '≥')
    .replace(/[\s\\`*_~#>|[\]()<!+=:.-]+/gu, '')
    .toLowerCase()

const REFERENCE = /&#?[a-z\d]{1,31};/gi

/** Whether a page says everything that was `written`; some write "&amp;" for "&". */
export function saysAll(words: string, written: string) {
  const signs = signsOf(words)
  return signs === signsOf(written) || signs === signsOf(written.replace(REFERENCE, decodeString))
}
