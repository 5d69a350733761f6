// Stands in for the API server when its records can't be opened: the application's window says why, instead of
// staying empty.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { ApiServer } from './create-api-server.ts'
import { answerJson } from './http/answers.ts'
import { enterByDoor } from './http/door.ts'
import { blocked } from './http/origin-rule.ts'
import { serveRenderer } from './http/renderer-files.ts'
import { answerProof } from './own-server/answer.ts'
import { openKey } from './own-server/key.ts'

export function serveWithoutRecords(
  { folder, port, renderer }: { folder: string; port: number; renderer: string | null },
  message: string,
): Pick<ApiServer, 'listen' | 'close'> & { services?: undefined } {
  const key = openKey(folder)
  const server = createServer((request, response) => {
    enterByDoor(request)
    const [path = ''] = (request.url ?? '').split('?')
    const refusal = blocked(request, path)
    if (refusal) return answerJson(response, 403, { message: refusal })
    if (path === '/own-server') return answerProof(key, request, response)
    if (/^\/(api|trpc|upload|media|events)(\/|$)/.test(path)) return answerJson(response, 503, { message })
    serveRenderer(renderer, path, request, response)
  })
  return {
    async listen() {
      await new Promise<void>((resolve, reject) => {
        server.once('error', reject).listen(port, '127.0.0.1', resolve)
      })
      return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    },
    async close() {
      server.closeAllConnections()
      await new Promise(closed => server.close(closed))
    },
  }
}
