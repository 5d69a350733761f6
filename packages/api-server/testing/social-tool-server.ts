// A company's publishing for tests: what it is given to post stands on its networks, where everyone could read it.
import { createHash } from 'node:crypto'
import type { SocialAccount } from '@quorvane/operating-contracts'
import { SOCIAL } from '../integrations/tool-server/social-tools.ts'
import { startToolServer } from './tool-server.ts'

const account = (id: string, platform: string, label: string): SocialAccount => ({
  id,
  platform,
  label,
  status: 'active',
  publishing: 'available',
  privacyLevels: [],
})

export async function startSocialNetworks() {
  const state = {
    accounts: [
      account('li', 'linkedin', 'Havn'),
      account('x', 'x', '@havn'),
      account('ig', 'instagram', '@havn.boats'),
    ],
    /** By account: what happens instead of publishing. */
    interrupt: new Map<string, (publish: () => void) => unknown>(),
  }
  const published: Record<string, unknown>[] = []
  const files = new Map<string, Buffer>()
  const inputSchema = { type: 'object' as const }
  const server = await startToolServer({
    tools: () => [
      {
        name: 'publish_post',
        inputSchema,
        _meta: { [SOCIAL]: { does: 'publish', accounts: state.accounts } },
      },
      { name: 'take_file', inputSchema, _meta: { [SOCIAL]: { does: 'take_media' } } },
    ],
    async answer(tool, given) {
      if (tool === 'take_file') {
        const media = String(given.media)
        const known = files.get(media) ?? Buffer.alloc(0)
        if (known.length !== given.at) return { status: 'rejected' }
        files.set(media, Buffer.concat([known, Buffer.from(String(given.data), 'base64')]))
        return { status: 'applied' }
      }
      const publish = () => void published.push(given)
      const interrupt = state.interrupt.get(String(given.account))
      if (interrupt) return interrupt(publish)
      publish()
      return { status: 'applied', url: `https://networks.example/${given.account}/${published.length}` }
    },
  })
  return {
    ...server,
    state,
    published,
    hashOfFile: (media: string) =>
      createHash('sha256')
        .update(files.get(media) ?? '')
        .digest('hex'),
  }
}
export type SocialNetworks = Awaited<ReturnType<typeof startSocialNetworks>>
