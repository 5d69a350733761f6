import { expect, it } from 'vitest'
import { founderAtWork } from '../../testing/founder-at-work.ts'
import { tellAgent } from '../../turns/tell-agent.ts'

const config = {
  version: 2 as const,
  kind: 'scheduled' as const,
  cronExpression: '0 8 * * *',
  name: 'Rules',
  guidance: 'Improve them.',
  engine: 'claude' as const,
  model: 'claude-opus-5-5',
}

it('tells every later run what the founder said to one, and other agents what it found', async () => {
  const { founder, workspaceSlug, close } = await founderAtWork()
  const { id } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const takes = async (executionId: string) =>
    (await founder.claimRunnerWork({ executionId, deviceId: 'sample' })).turn!.situation
  const ends = async (executionId: string, content: string) => {
    await founder.reportRunnerTurn({ executionId, entries: [{ kind: 'message', id: executionId, content }] })
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  }
  const first = await founder.runAutomation({ workspaceSlug, id })
  await takes(first.runId)
  await ends(first.runId, 'Nothing to change.')
  const talk = await founder.replyToAutomation({ workspaceSlug, ...first, message: 'Never on Mondays.' })
  await takes(talk.runId)
  await ends(talk.runId, 'Understood.')
  for (const said of ['Nothing to change.', 'Nothing again.']) {
    const { runId } = await founder.runAutomation({ workspaceSlug, id })
    expect(await takes(runId)).toContain(': Never on Mondays.')
    await ends(runId, said)
  }
  // Another one, such as the brief, hears what it found.
  const other = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const { runId } = await founder.runAutomation({ workspaceSlug, id: other.id })
  expect(await takes(runId)).toMatch(/\[Rules\]\(\/automations\/runs\/\S+\), .*: Nothing again\./)
  await ends(runId, 'Noted.')
  // All that came since it last looked, as on a night with several events.
  for (const said of ['Berth 4 is paid.', 'Berth 7 is paid.']) {
    const paid = await founder.runAutomation({ workspaceSlug, id })
    await takes(paid.runId)
    await ends(paid.runId, said)
  }
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const library = automations.find(one => one.config.name === 'Library')!
  const kept = await founder.runAutomation({ workspaceSlug, id: library.id })
  await takes(kept.runId)
  await ends(kept.runId, 'Two price lists disagree.')
  // What it then answers the founder takes nothing of its report away.
  const answer = await founder.replyToAutomation({ workspaceSlug, ...kept, message: 'Thanks. Is it late?' })
  await takes(answer.runId)
  await ends(answer.runId, 'It is nine.')
  // Those whose work is told elsewhere run often, and push nothing out.
  const brief = automations.find(one => one.config.name.includes('rief'))!
  for (let count = 0; count < 40; count++) {
    const written = await founder.runAutomation({ workspaceSlug, id: brief.id })
    await takes(written.runId)
    await ends(written.runId, 'All is well.')
  }
  // A first try in vain has told nobody anything.
  const { runId: executionId } = await founder.runAutomation({ workspaceSlug, id: other.id })
  const outcome = { kind: 'failed', message: 'It can’t reach its service.', reason: 'tool-away' } as const
  await founder.answerRunnerWork({ executionId, outcome })
  const next = await founder.runAutomation({ workspaceSlug, id: other.id })
  const situation = await takes(next.runId)
  for (const said of ['Berth 4 is paid.', 'Berth 7 is paid.', 'Two price lists disagree.'])
    expect(situation).toContain(`: ${said}`)
  expect(situation).not.toContain(': Nothing again.')
  // An earlier run that goes on would otherwise do again what a later one has done meanwhile.
  const late = await founder.replyToAutomation({ workspaceSlug, ...first, message: 'And now?' })
  expect(await takes(late.runId)).toMatch(/, a later run of yours, .*: Berth 7 is paid\./)
  await close()
})

it('tells an automation once which Builds the founder accepted', async () => {
  const { founder, agent, workspaceSlug, close } = await founderAtWork()
  const { sessionId } = await founder.startBuildSession({ workspaceSlug, objective: 'Mend the postage' })
  await agent.reports(sessionId, { kind: 'message', id: 'm', content: 'Bees pay the courier.' })
  await agent.ends(sessionId)
  await founder.updateBuildSession({ sessionId, completed: true })
  const { id } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  for (const said of [
    /- Mend the postage, .*; last said: Bees pay the courier\./,
    'since your last run: nothing',
  ]) {
    const { runId: executionId } = await founder.runAutomation({ workspaceSlug, id })
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    expect(turn!.situation).toMatch(said)
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  }
  await close()
})

it('tells other agents on which day “today” was said', async () => {
  let time = new Date('2026-03-09T09:00:00Z')
  const { founder, workspaceSlug, close } = await founderAtWork({ now: () => time })
  const { id } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const runs = async ({ runId: executionId }: { runId: string }, content: string) => {
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await founder.reportRunnerTurn({ executionId, entries: [{ kind: 'message', id: executionId, content }] })
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    return turn!.situation
  }
  const run = await founder.runAutomation({ workspaceSlug, id })
  await runs(run, 'Berth 4 is free today.')
  time = new Date('2026-03-10T08:00:00Z')
  await runs(await founder.replyToAutomation({ workspaceSlug, ...run, message: 'Whose is it?' }), 'Ada’s.')
  const other = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const situation = await runs(await founder.runAutomation({ workspaceSlug, id: other.id }), 'Noted.')
  expect(situation).toContain(
    ', Mon 9 Mar, 09:00: Berth 4 is free today. Afterwards, Tue 10 Mar, 08:00: Ada’s.',
  )
  await close()
})

it('tells a run which words of the founder are older than its prompt', async () => {
  let time = new Date('2026-03-09T08:00:00Z')
  const { founder, workspaceSlug, close } = await founderAtWork({ now: () => time })
  const { id, revision } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const runs = async (executionId: string) => {
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    return turn!.situation
  }
  const first = await founder.runAutomation({ workspaceSlug, id })
  await runs(first.runId)
  const says = async (message: string) => {
    await runs((await founder.replyToAutomation({ workspaceSlug, ...first, message })).runId)
    time = new Date(time.getTime() + 60_000)
  }
  await says('Leave out the prices.')
  const changed = { ...config, guidance: 'Improve them all.' }
  await founder.saveAutomation({
    workspaceSlug,
    id,
    expectedRevision: revision,
    config: changed,
    enabled: true,
  })
  time = new Date(time.getTime() + 60_000)
  await says('Be brief.')
  const situation = await runs((await founder.runAutomation({ workspaceSlug, id })).runId)
  expect(situation).toContain(': (before your prompt was changed) Leave out the prices.')
  expect(situation).toContain(': Be brief.')
  await close()
})

it('still tells a run what the founder said for good after a month of daily numbers', async () => {
  const { founder, workspaceSlug, close } = await founderAtWork()
  const { id } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const takes = async ({ runId: executionId }: { runId: string }) => {
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    return turn!.situation
  }
  for (const message of ['Never ask on Mondays.', ...Array.from({ length: 30 }, () => '4 came.')]) {
    const run = await founder.runAutomation({ workspaceSlug, id })
    await takes(run)
    await takes(await founder.replyToAutomation({ workspaceSlug, ...run, message }))
  }
  const situation = await takes(await founder.runAutomation({ workspaceSlug, id }))
  expect(situation).toContain(': Never ask on Mondays.')
  await close()
})

it('tells a run what became of its proposals since the last one that ended well, also after a try in vain', async () => {
  // No two things happen in one moment.
  let clock = Date.now()
  const { founder, services, workspaceSlug, close } = await founderAtWork({ now: () => new Date(clock++) })
  const { id } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const runs = async (outcome: Parameters<typeof founder.answerRunnerWork>[0]['outcome']) => {
    const { runId: executionId } = await founder.runAutomation({ workspaceSlug, id })
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await founder.answerRunnerWork({ executionId, outcome })
    return turn!.situation
  }
  await runs({ kind: 'completed' })
  const { store } = services
  const { id: run } = store.get<{ id: string }>('SELECT id FROM conversations WHERE subject_id = ?', id)!
  const about = { kind: 'proposal', id: 'post', name: 'a post' } as const
  store.write(touch => tellAgent(store, touch, run, { what: 'Published', about }, { goesOn: false }))
  const vain = { kind: 'failed', message: 'It can’t reach its service.', reason: 'tool-away' } as const
  for (const outcome of [vain, vain, { kind: 'completed' } as const])
    expect(await runs(outcome)).toContain('Published: ')
  expect(await runs(vain)).not.toContain('Published: ')
  await close()
})

it('tells the brief what the founder wrote under Discussions, where it sends them to answer', async () => {
  // No two things happen in one moment.
  let clock = Date.now()
  const { agent, founder, workspaceSlug, close } = await founderAtWork({ now: () => new Date(clock++) })
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const { id: brief } = automations.find(({ config }) => config.name === 'Brief')!
  const { id: other } = await founder.saveAutomation({ workspaceSlug, config, enabled: true })
  const begins = async (id = brief) => {
    const { runId: executionId } = await founder.runAutomation({ workspaceSlug, id })
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    return turn!.situation
  }
  await begins()
  await begins(other)
  const said = { title: 'Lunches', openingMessage: 'Yesterday it was 31.', requestId: 'lunches' }
  const { sessionId } = await founder.startWorkspaceDiscussion({ workspaceSlug, ...said })
  await agent.reports(sessionId, { kind: 'message', id: 'thanks', content: 'Thank you.' })
  await agent.ends(sessionId)
  expect(await begins()).toMatch(/:\d\d: \[Lunches\]\(\/initiatives\/\S+\): Yesterday it was 31\./)
  expect(await begins()).not.toContain('Yesterday it was')
  expect(await begins(other)).not.toContain('Yesterday it was')
  await close()
})
