import type { AgentEvent } from './engine.ts'

const EVERY_MS = 80

type Growing = Extract<AgentEvent, { kind: 'text' | 'thinking' }>

/** Models write letter by letter; a text is told whole, as often as an eye can follow. */
export function growingTexts(emit: (event: AgentEvent) => void) {
  const texts = new Map<string, Growing>()
  const changed = new Set<string>()
  let timer: NodeJS.Timeout | undefined

  function flush() {
    clearTimeout(timer)
    timer = undefined
    for (const id of changed) emit({ ...texts.get(id)! })
    changed.clear()
  }

  return {
    grow(kind: Growing['kind'], id: string, agent: string | null, more: string) {
      const text = texts.get(id) ?? { kind, id, agent, text: '' }
      text.text += more
      texts.set(id, text)
      changed.add(id)
      timer ??= setTimeout(flush, EVERY_MS)
    },
    /** The whole text, once it is complete; nothing, when all of it was told while it grew. */
    finish(kind: Growing['kind'], id: string, agent: string | null, text: string) {
      const isTold = !changed.delete(id) && texts.get(id)?.text === text
      texts.delete(id)
      if (text && !isTold) emit({ kind, id, agent, text })
    },
    flush,
  }
}
