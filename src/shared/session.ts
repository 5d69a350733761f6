/** Set when there is no mail: then the sign-in code stands in the terminal of the server. */
export type CodePlace = 'terminal' | undefined

export const codePlace = (answer: unknown): CodePlace =>
  (answer as { place?: unknown } | null)?.place === 'terminal' ? 'terminal' : undefined

/** The signed-in session as the renderer sees it; the token never leaves the main process. */
export interface PublicSession {
  user: { id: string; email: string; name: string; image?: string | null }
  session: { expiresAt: string }
}
