import { execFileSync } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { expect, it } from 'vitest'
import { playTurn, useTestAgents } from '../testing/run-turn.ts'

const agents = useTestAgents()

it.each(['claude', 'codex'] as const)('%s commits no secret that its repository encrypts', async engine => {
  await writeFile(path.join(agents.home, '.gitconfig'), '[user]\nname = Ada\nemail = ada@example.com\n')
  const git = (...args: string[]) => execFileSync('git', ['-C', agents.folder, ...args]).toString()
  git('init', '-q')
  for (const way of ['clean', 'smudge']) git('config', `filter.crypt.${way}`, 'tr a-z n-za-m')
  git('config', 'filter.crypt.required', 'true')
  await writeFile(path.join(agents.folder, '.gitattributes'), '*.env filter=crypt\n')
  // Codex keeps a folder's history closed, and asks before it commits.
  const commit = (files: string) => ({
    run: `echo one > key.env; git add ${files} && git commit -qm Work`,
    escalated: engine === 'codex',
  })
  agents.model.on('Keep the key', commit('.gitattributes'), commit('.'))
  const answer = () => ({ decision: 'allow' }) as const
  const { ended } = playTurn(agents, engine, { say: 'Keep the key', mayEdit: true, answer })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(git('ls-tree', '--name-only', 'HEAD')).toBe('.gitattributes\n')
  expect(agents.model.heard.at(-1)?.results[1]).toContain('a secret could be published')
})
