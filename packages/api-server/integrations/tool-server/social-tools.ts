// How a company's tool server publishes to social networks: its tools say in their listing, under this name, what they
// do. Whatever service stands behind them, its accounts and its credentials stay there.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { type SocialAccount, socialAccountSchema } from '@quorvane/operating-contracts'
import { z } from 'zod'

export const SOCIAL = 'quorvane/social'

const offerSchema = z.discriminatedUnion('does', [
  /** Takes {account, platform, text, media, settings}; `media` are ids of files that it was given before. */
  z.object({ does: z.literal('publish'), accounts: z.array(socialAccountSchema).max(100) }),
  /** Takes a file in pieces: {media, mimeType, size, at, data}; `at` is the place of the piece, `data` Base64. */
  z.object({ does: z.literal('take_media') }),
])

export interface SocialTools {
  publish: string
  takeMedia: string | null
  accounts: SocialAccount[]
}

export function socialToolsOf(tools: Tool[]): SocialTools | null {
  const offers = tools.flatMap(({ name, _meta }) => {
    const { data } = offerSchema.safeParse(_meta?.[SOCIAL])
    return data ? [{ ...data, tool: name }] : []
  })
  const publish = offers.find(offer => offer.does === 'publish')
  if (!publish) return null
  return {
    publish: publish.tool,
    takeMedia: offers.find(offer => offer.does === 'take_media')?.tool ?? null,
    accounts: publish.accounts,
  }
}
