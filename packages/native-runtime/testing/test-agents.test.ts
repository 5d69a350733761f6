import { spawn } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestAgents, type TestAgents } from './test-agents.ts'

let agents: TestAgents
beforeEach(async () => {
  agents = await startTestAgents()
})
afterEach(() => agents.close())

async function run(name: string, ...args: string[]) {
  const { PATH: _, ...environment } = process.env
  const child = spawn(name, args, {
    cwd: agents.folder,
    env: { ...environment, PATH: agents.searchPath },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  return text(child.stdout)
}

it.each([
  ['claude', ['--print', '--allowedTools', 'Write', '--']],
  ['codex', ['exec', '--skip-git-repo-check', '--sandbox', 'workspace-write']],
])('%s takes a whole turn against the scripted model', async (name, args) => {
  const file = path.join(agents.folder, 'name.txt')
  agents.model.on('Name the boat', { write: file, content: 'Tern\n' }, ({ results }) => ({
    say: ['It is ', `written after ${results.length} step.`],
  }))
  expect(await run(name, ...args, 'Name the boat')).toContain('It is written after 1 step.')
  expect(await readFile(file, 'utf8')).toBe('Tern\n')
})
