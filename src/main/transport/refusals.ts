export const refuse = (status: number, sentence: string, headers?: Record<string, string>) =>
  new Response(sentence, { status, headers })

export const blocked = (status = 403) => refuse(status, 'Blocked')
