// Stands in for the API server while its records can't be opened: the application's window says why, instead of
// staying empty.
import type { Server } from 'node:http'
import { answerJson } from './http/answers.ts'
import { enterByDoor } from './http/door.ts'
import { listenOn } from './http/listen.ts'
import { blocked } from './http/origin-rule.ts'
import { serveRenderer } from './http/renderer-files.ts'
import { answerProof } from './own-server/answer.ts'
import { openKey } from './own-server/key.ts'

interface Place {
  server: Server
  folder: string
  port: number
  renderer: string | null
}

export async function serveWithoutRecords({ server, folder, port, renderer }: Place, message: string) {
  const key = openKey(folder)
  // Live streams tell of records.
  server.removeAllListeners('upgrade')
  return listenOn(server, port, (request, response) => {
    enterByDoor(request)
    const [path = ''] = (request.url ?? '').split('?')
    const refusal = blocked(request, path)
    if (refusal) return answerJson(response, 403, { message: refusal })
    if (path === '/own-server') return answerProof(key, request, response)
    if (/^\/(api|trpc|upload|media|events)(\/|$)/.test(path)) return answerJson(response, 503, { message })
    serveRenderer(renderer, path, request, response)
  })
}
