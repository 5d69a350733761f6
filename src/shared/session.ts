/** The signed-in session as the renderer sees it; the token never leaves the main process. */
export interface PublicSession {
  user: { id: string; email: string; name: string; image?: string | null }
  session: { expiresAt: string }
}
