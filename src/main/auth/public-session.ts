import type { PublicSession } from '@shared/session.ts'

type Fields = Record<string, unknown>

const fields = (value: unknown): Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {}

const text = (value: unknown) => (typeof value === 'string' ? value : '')

/** The part of a server's session answer that may leave the main process. */
export function publicSession(body: unknown): PublicSession {
  const { user, session } = fields(body)
  const { id, email, name, image } = fields(user)
  if (typeof id !== 'string' || typeof email !== 'string') {
    throw new Error('The server did not return an account.')
  }
  return {
    user: {
      id,
      email,
      name: text(name),
      ...(typeof image === 'string' || image === null ? { image } : {}),
    },
    session: { expiresAt: text(fields(session).expiresAt) },
  }
}
