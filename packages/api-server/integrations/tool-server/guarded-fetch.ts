// The company's tool server is somebody else's program. What it answers is cut off by size, and it can't send us, with
// our token, to another address.
import { OPERATING_LIMITS } from '@quorvane/operating-contracts'
import { KeyRefused, Refusal } from '../../refusal.ts'

/** `tell` gets what the founder hears of what the server did wrong; its answer then never ends well. */
export const guardedFetch =
  (tell: (fault: Refusal) => void) =>
  async (url: string | URL, init?: RequestInit): Promise<Response> => {
    // Only answers are wanted, no stream of what the server would like to say by itself.
    if (!init?.method || init.method === 'GET') return new Response(null, { status: 405 })
    const fail = (sentence: string, Kind = Refusal) => {
      const fault = new Kind('BAD_REQUEST', sentence)
      tell(fault)
      return fault
    }
    const response = await fetch(url, { ...init, redirect: 'manual' })
    const { status, statusText, headers, body } = response
    const isElsewhere = status >= 300 && status < 400
    const isRefused = status === 401 || status === 403
    if (isElsewhere || isRefused) await body?.cancel()
    if (isElsewhere) throw fail('The tool server sends callers to another address. Enter the final one.')
    if (isRefused) throw fail('The tool server does not accept this token.', KeyRefused)
    if (!body) return response
    let size = 0
    const counted = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, controller) {
        size += piece.length
        if (size > OPERATING_LIMITS.resultBytes)
          controller.error(fail('The tool server answered more than Quorvane reads.'))
        else controller.enqueue(piece)
      },
    })
    return new Response(body.pipeThrough(counted), { status, statusText, headers })
  }
