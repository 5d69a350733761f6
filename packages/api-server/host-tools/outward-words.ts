import type { z } from 'zod'

/** Lists and paragraphs read well as they are. */
const MARKDOWN = /(?<!\w)\*\*[^\s*/](?:[^*\n]*[^\s*])?\*\*|\[[^\]\n]+\]\(https?:[^)\s]+\)/

const found = (text: unknown) => MARKDOWN.exec(String(text))?.[0].slice(0, 80)

/**
 * What agents write for customers and strangers goes out as plain text: a letter, a reply and a post show it as it stands.
 * An agent that forgets it writes it anew before the founder sees it.
 */
export const outward = (words: z.ZodString) =>
  words.refine(text => !found(text), {
    error: ({ input }) =>
      `This goes out as plain text, and its reader would see “${found(input)}”. Write it without Markdown.`,
  })
