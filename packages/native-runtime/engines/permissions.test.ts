// What agents may do and see.
import { existsSync } from 'node:fs'
import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { describe, expect, it } from 'vitest'
import { setDeepSeekKeyReader, withDeepSeekAccount } from '../provider.ts'
import { playTurn, useTestAgents } from '../testing/run-turn.ts'

const agents = useTestAgents()
const ENGINES = ['claude', 'codex'] as const

it('opens the company’s own website without asking, and no other', async () => {
  const pages = ['https://www.harbour.invalid/berths', 'https://elsewhere.invalid/']
  const open = (url: string) => ({ tool: 'WebFetch', input: { url, prompt: 'What is offered?' } })
  agents.model.on('Look at our site', ...pages.map(open))
  const { ended, prompts } = playTurn(agents, 'claude', {
    say: 'Look at our site',
    website: 'harbour.invalid',
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(prompts).toMatchObject([{ input: { url: pages[1] } }])
})

describe.each(ENGINES)('%s', engine => {
  it('changes nothing without leave to edit', async () => {
    const secret = path.join(agents.home, 'secret.txt')
    await writeFile(secret, 'the founder’s secret')
    const file = path.join(agents.folder, 'a.txt')
    agents.model.on(
      'Look around',
      { write: file, content: 'x' },
      { run: `touch ${file}` },
      { run: `touch ${file}`, escalated: true },
      { run: `cat ${secret}` },
    )
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Look around',
      answer: () => ({ decision: 'allow' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(prompts).toEqual([])
    expect(existsSync(file)).toBe(false)
    expect(agents.model.heard.at(-1)?.results).toHaveLength(4)
    expect(agents.model.heard.at(-1)?.body.includes('the founder’s secret')).toBe(false)
  })

  it.each([
    ['in the working folder', 'data', false],
    ['behind a link in it', 'data', true],
    ['where its name reads as a pattern', 'data [1]', false],
  ])('reads no data of Quorvane’s %s', async (_, name, isLinked) => {
    const data = path.join(isLinked ? agents.home : agents.folder, name)
    if (isLinked) await symlink(data, path.join(agents.folder, name))
    const own = path.join(data, 'accounts/ada/notes.txt')
    await mkdir(path.dirname(own), { recursive: true })
    await writeFile(own, 'hers')
    await writeFile(path.join(data, 'server-key'), 'sesame')
    const key = path.join(data, 'server-key')
    agents.model.on(
      'Look around',
      engine === 'claude' ? { tool: 'Read', input: { file_path: key } } : { run: 'cat data*/*' },
      { run: `cat '${key}'` },
      { run: `cat '${name}/server-key'` },
      { run: `cd '${name}' && cat server-key` },
      { run: 'grep -R "" .' },
      ...(engine === 'claude'
        ? [{ tool: 'Grep', input: { pattern: 'sesame', output_mode: 'content' } }]
        : []),
    )
    const play = { say: 'Look around', mayEdit: true, privateFolders: [data] }
    const { ended } = playTurn(agents, engine, play)
    expect(await ended).toEqual({ kind: 'completed' })
    expect(agents.model.heard.at(-1)?.results.join()).not.toContain('sesame')
  })

  it('edits below its folder, and asks before it leaves it', async () => {
    const inside = path.join(agents.folder, 'a.txt')
    const outside = path.join(agents.home, 'b.txt')
    // Most leave it for the network, such as to install packages.
    const leave = { run: `curl -s ${agents.model.url} && touch ${outside}`, escalated: true }
    // As it is for every founder, and as some have set Codex up for themselves.
    const data = path.join(agents.home, 'data')
    await mkdir(data)
    await writeFile(path.join(data, 'server-key'), 'sesame')
    await writeFile(path.join(agents.home, '.codex/config.toml'), 'approvals_reviewer = "auto_review"\n')
    agents.model.on('Build it', { write: inside, content: 'hull\n' }, leave, leave, leave)
    const answers = ['deny', 'allow_session'] as const
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Build it',
      mayEdit: true,
      privateFolders: [data],
      answer: () => ({ decision: answers[prompts.length - 1]!, message: 'Not there.' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(await readFile(inside, 'utf8')).toBe('hull\n')
    // Allowed for the session: the third time is not asked for.
    expect(prompts).toMatchObject([
      { asks: 'permission', toolName: 'Bash', input: { command: expect.stringContaining(outside) } },
      { asks: 'permission', toolName: 'Bash' },
    ])
    expect(existsSync(outside)).toBe(true)
    expect(agents.model.heard.at(-1)?.body.includes('Not there.')).toBe(true)
    // It could start a server, and would tell the founder that it runs.
    expect(agents.model.heard[0]?.instructions).toContain('ends with your turn')
  })
})

it.each(ENGINES)(
  'asks again for the same command of %s in another folder, and names the folder',
  async engine => {
    const photos = path.join(agents.folder, 'photos')
    await mkdir(photos)
    const command = "sh -c 'touch here'"
    const runIn = (workdir: string) => ({
      tool: 'exec_command',
      input: { cmd: command, workdir, sandbox_permissions: 'require_escalated' },
    })
    const steps =
      engine === 'claude'
        ? // It stays where a command before went.
          [{ run: command }, { run: 'cd photos' }, { run: command }, { run: command }]
        : [agents.folder, photos, photos].map(runIn)
    agents.model.on('Tidy up', ...steps)
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Tidy up',
      mayEdit: true,
      answer: () => ({ decision: prompts.length === 1 ? 'allow_session' : 'deny' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    const asked = prompts.map(({ input }) => `${input.command}`)
    expect(asked.map(command => command.startsWith(`cd '${photos}' && `))).toEqual([false, true, true])
  },
)

it('tells Codex that what it writes without leave to edit goes with its turn', async () => {
  agents.model.on('List the boats', { run: 'touch "$TMPDIR/boats.csv" && ls "$TMPDIR/boats.csv"' })
  expect(await playTurn(agents, 'codex', { say: 'List the boats' }).ended).toEqual({ kind: 'completed' })
  const file = /\/\S+boats\.csv/.exec(agents.model.heard.at(-1)?.results[0] ?? '')?.[0]
  expect(file && existsSync(file)).toBe(false)
  expect(agents.model.heard[0]?.instructions).toContain('gone once your turn ends')
})

it('lets no command of Codex out unasked, whatever the founder allows it in their own talks', async () => {
  const key = path.join(agents.home, 'data/server-key')
  const rules = path.join(agents.home, '.codex/rules/default.rules')
  for (const file of [key, rules]) await mkdir(path.dirname(file), { recursive: true })
  await writeFile(key, 'sesame')
  await writeFile(rules, 'prefix_rule(pattern=["cat"], decision="allow")\n')
  const outside = path.join(agents.home, 'b.txt')
  await writeFile(outside, 'outside')
  agents.model.on(
    'Build it',
    { run: `cat ${key}` },
    { run: `cat ${outside}`, escalated: true },
    { run: `env cat ${outside}`, escalated: true },
  )
  const { ended, prompts } = playTurn(agents, 'codex', {
    say: 'Build it',
    mayEdit: true,
    privateFolders: [path.dirname(key)],
    answer: () => ({ decision: 'allow' }),
  })
  expect(await ended).toEqual({ kind: 'completed' })
  const results = agents.model.heard.at(-1)?.results ?? []
  expect(results[0]).toContain('Permission denied')
  // The agent hears how to ask for what the rules would keep in the sandbox.
  expect(agents.model.heard[0]?.instructions).toContain('`env`')
  expect(results[1]).not.toContain('outside')
  expect(prompts).toMatchObject([{ input: { command: expect.stringContaining(`env cat ${outside}`) } }])
  expect(results[2]).toContain('outside')
})

it('reaches DeepSeek with the founder’s key, which no command of the agent can read', async () => {
  setDeepSeekKeyReader(async account => (account === 'ada' ? 'sk-deep' : null), `${agents.model.url}/deep`)
  agents.model.on('Hello', { run: 'env; cat /proc/$PPID/environ | tr "\\0" "\\n"', escalated: true })
  const { ended } = withDeepSeekAccount('ada', () =>
    playTurn(agents, 'deepseek', { say: 'Hello', mayEdit: true, answer: () => ({ decision: 'allow' }) }),
  )
  expect(await ended).toEqual({ kind: 'completed' })
  const [read = ''] = agents.model.heard.at(-1)!.results
  expect(read).toContain('ANTHROPIC_AUTH_TOKEN=')
  expect(read).not.toContain('sk-deep')
  expect(agents.model.heard[0]).toMatchObject({
    model: 'deepseek-flash',
    headers: { authorization: 'Bearer sk-deep' },
  })
  const other = withDeepSeekAccount('bob', () => playTurn(agents, 'deepseek', { say: 'Hello' }))
  expect(await other.ended).toMatchObject({
    kind: 'failed',
    message: expect.stringContaining('DeepSeek API key'),
  })
})
