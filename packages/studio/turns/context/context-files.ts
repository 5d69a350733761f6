/** What the host tells the author in files of their own. */
export interface ContextTexts {
  /** The standing design text. */
  markdown: string | null
  tokens: string
}

export const contextFilesOf = ({ markdown, tokens }: ContextTexts): Record<string, string> => ({
  '.quorvane/context/TOKENS.md': tokens,
  ...(markdown && { '.quorvane/context/DESIGN.md': markdown }),
})
