// What becomes of a film that fal took on, in its own record, in the library and for whoever asked for it.
import type { Services } from '../context.ts'
import { conversationById } from '../conversations/conversation.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { findAgain, loseTrack } from '../decisions/execution.ts'
import { tellConversation } from '../decisions/tell-conversation.ts'
import { registerUpload } from '../media/upload-media.ts'
import { notify } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { TAKEN_ON } from './generate-video.ts'
import { type GenerationPayload, type GenerationRow, setProgress } from './generation.ts'
import { linkAsset } from './link-asset.ts'

export const FORGOTTEN =
  'fal does not know this request now. Is another fal account connected? Look there whether it made the video.'
export const EXPIRED = 'fal no longer holds the finished video. Its account decides how long films are kept.'

/** It may be paid for, so its agent hears nothing that would make it ask again. The founder is asked once. */
export const lose = (services: Services, { state, action_id: id }: GenerationRow, reason: string) =>
  services.store.write(touch => {
    if (state === 'uncertain' || state === 'failed') return
    setProgress(services.store, id, 'uncertain', reason)
    loseTrack(services, touch, id, reason)
  })

/** Whoever asked for it goes on from here. Of a production the founder hears once its cut is there. */
function tell(store: Store, touch: Touch, row: GenerationRow, isMade: boolean, text: string) {
  const action = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', row.action_id)!
  const what = isMade ? 'Ready' : 'Not made'
  tellConversation(store, touch, action, { what, text, agent: 'goes on' })
  const missionId = action.mission_id
  if (missionId && conversationById(store, missionId).kind === 'production') return
  const { request } = JSON.parse(action.payload) as GenerationPayload
  notify(store, touch, row.workspace_id, {
    kind: isMade ? 'media_finished' : 'media_failed',
    title: `${what}: ${request.title}`,
    body: isMade ? 'It is in your library.' : text,
    route: `/assets?generation=${row.action_id}`,
  })
}

export const end = (services: Services, row: GenerationRow, reason: string) =>
  services.store.write(touch => {
    const { store } = services
    setProgress(store, row.action_id, 'failed', reason)
    findAgain(services, touch, row.action_id, TAKEN_ON)
    // A founder may look again at what was given up: its agent heard of it then.
    if (row.state !== 'failed') tell(store, touch, row, false, reason)
  })

export const enterLibrary = (services: Services, row: GenerationRow, storageKey: string) =>
  services.store.write(touch => {
    const { store } = services
    const action = store.get<{ payload: string }>('SELECT payload FROM actions WHERE id = ?', row.action_id)!
    const { request } = JSON.parse(action.payload) as GenerationPayload
    const { title, prompt, missionId } = request
    const film = registerUpload(store, touch, row.workspace_id, {
      title,
      storageKey,
      description: prompt.slice(0, 500),
    })
    store.run(
      `UPDATE generations SET state = 'succeeded', error = NULL, media_id = ? WHERE action_id = ?`,
      film.id,
      row.action_id,
    )
    findAgain(services, touch, row.action_id, TAKEN_ON)
    if (missionId) linkAsset(store, touch, { id: missionId, workspace_id: row.workspace_id }, film)
    tell(store, touch, row, true, `“${title}” is in the library as ${film.id}.`)
  })
