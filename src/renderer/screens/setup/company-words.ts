export const QUESTIONS = [
  {
    id: 'offer',
    title: 'What it offers, and to whom',
    label: 'What does the company offer, and to whom?',
    hint: 'A sentence or two. Everything else can wait.',
  },
  { id: 'next', title: 'What matters next', label: 'What matters most in the next months?' },
  { id: 'never', title: 'Never', label: 'What must agents never do in its name?' },
] as const

export type CompanyWords = Partial<Record<(typeof QUESTIONS)[number]['id'], string>>

/** The company profile as the founder gave it; what was left open is left out. */
export const profileOf = (words: CompanyWords): string =>
  QUESTIONS.flatMap(({ id, title }) => {
    const answer = words[id]?.trim()
    return answer ? `## ${title}\n\n${answer}` : []
  }).join('\n\n')
