/** What the founder answered to an agent's question, as a conversation shows it among their words. */
export const answeredQuestion = (question: string, answer: string) =>
  `> ${question.replaceAll('\n', '\n> ')}\n\n${answer.replaceAll(' (Recommended)', '')}`
