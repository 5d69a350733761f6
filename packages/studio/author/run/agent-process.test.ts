import { spawn } from 'node:child_process'
import { expect, test, vi } from 'vitest'
import { startAgentProcess } from './agent-process.ts'

test('a system that cannot list what a tool left running ends with neither the turn nor the application', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const turnProcesses = () => ({
    start: spawn,
    end: () => Promise.reject(new Error('spawn ps EAGAIN')),
  })
  const tool = { args: ['-e', ''], env: {}, input: '', cwd: import.meta.dirname }
  const agent = startAgentProcess({ turnProcesses }, process.execPath, tool)
  for await (const _ of agent.lines);
  expect(await agent.ended).toMatchObject({ code: 0 })
  expect(warned).toHaveBeenCalled()
})
