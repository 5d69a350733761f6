import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, it, vi } from 'vitest'
import { playTurn, useTestAgents } from '../testing/run-turn.ts'

vi.setConfig({ testTimeout: 120_000 })

const agents = useTestAgents()

setFlagsFromString('--expose_gc')
const collectGarbage = runInNewContext('gc') as () => void
function heldMegabytes() {
  collectGarbage()
  return process.memoryUsage().heapUsed / 1e6
}

it.each(['claude', 'codex'] as const)('keeps little of what %s writes without end', async engine => {
  const letters = Array.from({ length: 10_000 }, (_, index) => `${index} `)
  agents.model.on(
    'Flood',
    { run: `yes "$(printf 'x%.0s' $(seq 1000))" | head -c 200000000` },
    { say: letters },
  )
  let largest = 0
  let told = 0
  let whole = ''
  let most = 0
  const before = heldMegabytes()
  const { ended, events } = playTurn(agents, engine, {
    say: 'Flood',
    mayEdit: true,
    answer: () => ({ decision: 'allow' }),
    onEvent(event) {
      told++
      largest = Math.max(largest, JSON.stringify(event).length)
      if (event.kind === 'text') whole = event.text
      if (told % 10 === 0) most = Math.max(most, heldMegabytes() - before)
      // This test looks at what the engine holds, not at what it told.
      events.length = 0
    },
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(whole).toBe(letters.join(''))
  expect(largest).toBeLessThan(110_000)
  // Letters are told together, as often as an eye can follow.
  expect(told).toBeLessThan(2000)
  expect(most).toBeLessThan(40)
  expect(heldMegabytes() - before).toBeLessThan(20)
})
