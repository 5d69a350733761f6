import { randomUUID } from 'node:crypto'
import type { Services } from '../context.ts'
import { keepThread } from '../inbox/read-networks.ts'
import { seal } from '../integrations/secrets.ts'
import { keepPost } from '../social/propose-post.ts'
import { keepAccounts } from '../social/publishing.ts'
import { keepAnswer } from '../store/last-answer.ts'
import type { Touch } from '../store/store.ts'

/** A connected publishing service, out of reach, with a post that waits and the numbers of one that went out. */
export function fillSocial(services: Services, touch: Touch, workspaceId: string, marker: string) {
  const { store } = services
  const at = store.now().toISOString()
  const connectionId = randomUUID()
  store.insert('connections', {
    id: connectionId,
    workspace_id: workspaceId,
    kind: 'zernio',
    slug: 'zernio',
    configuration: '{}',
    secret: seal(services.serverKey, connectionId, marker),
    revision: 'a'.repeat(64),
    last_check: JSON.stringify({ at, error: null }),
    created_at: at,
  })
  const account = { id: marker, label: marker, platform: 'x', status: 'active', publishing: 'available' }
  keepAccounts(
    store,
    touch,
    { id: connectionId, workspace_id: workspaceId },
    { profileId: marker, accounts: [{ ...account, privacyLevels: [] }] },
  )
  const postId = keepPost(
    services,
    touch,
    { workspaceId, missionId: null },
    {
      connectionId,
      reason: null,
      labels: { [marker]: marker },
      intent: {
        text: marker,
        media: [],
        destinations: [{ accountId: marker, platform: 'x', caption: marker, settings: {} }],
        time: { kind: 'on_approval' },
      },
    },
  )
  const place = { accountId: marker, externalId: marker }
  const listed = { platform: 'x', accountLabel: marker, who: marker, text: marker, at, isUnread: true }
  const said = { id: marker, direction: 'in' as const, senderName: marker, createdAt: at, text: marker }
  keepThread(store, touch, workspaceId, {
    ...place,
    kind: 'conversation',
    listed,
    words: { kind: 'conversation', messages: [said] },
  })
  keepAnswer(store, workspaceId, 'outside posts', [{ text: marker }])
  store.insert('post_readings', {
    post_id: postId,
    account_id: marker,
    day: 1,
    workspace_id: workspaceId,
    captured_at: at,
    metrics: '[]',
  })
}
