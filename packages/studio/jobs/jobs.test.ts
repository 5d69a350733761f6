/*
 * Runs design jobs from request to delivery against a studio whose author is scripted, then checks
 * what was delivered, what the author was asked and what the store holds. The steps handed to
 * studioWithAuthor or scriptedAuthor are used up in order, one for each time the author is asked,
 * and a founder's own turn takes a step from the same list as a job does. The order of steps
 * therefore has to match the order of calls in the test. The hand-off from one run usually goes
 * back in as the previous one of the next, which is how continuing, copying and rebuilding are
 * told apart. The last tests leave jobs aside and move a theme between separate studios.
 */
import { readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { designRequestId } from '@shared/studio/generation.ts'
import { describe, expect, test, vi } from 'vitest'
import { StudioStore } from '../theme/studio-store.ts'
import { type AuthorStep, scriptedAuthor } from '../turns/testing/author.ts'
import { openStudio, themeProposal } from '../turns/testing/studio.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { PAGES_FILE } from '../workspace/pages/page-manifest.ts'
import { temporaryFolder, writeFiles } from '../workspace/testing/project.ts'
import { packet, run, studioWithAuthor, TEA } from './testing/design-job.ts'
import { adoptVisualLanguage, collectVisualLanguage, followVisualLanguage } from './visual-language.ts'
import { openHandoff } from './working-copy.ts'

// Three jobs use up three steps: version 1 is handed off, the second job moves that project on to
// version 2, and the third needs version 1 back. The last run has no step, because it has to fail
// before an author is asked.
test('a design goes on where its hand-off stands, and is rebuilt where that is gone', async () => {
  const tea = (version: number) => ({
    files: { 'screens/Tea.tsx': `export default () => <h1>Tea ${version}</h1>` },
  })
  const studio = studioWithAuthor(tea(1), tea(2), tea(3))
  const first = await run(studio, { initiativeContext: packet({}) })
  expect(first.outcome).toEqual({ kind: 'completed' })
  const [delivery] = first.delivered
  if (!delivery?.success) throw new Error('Not delivered')
  expect(delivery.summary).toBe('The designer did not review these screens itself.')
  const previous = delivery.handoff

  const again = await run(studio, { previous, initiativeContext: packet({}) })
  expect(again.delivered[0]).toMatchObject({ success: true, projectId: delivery.projectId })
  // That project has moved on, so the first version has to be made anew.
  const damaged = await studio.project(TEA.files)
  // A project without its checkpoints lies among those that are searched for a holder of the
  // design. filesOf and acceptedDesign turn whatever is thrown there into undefined, so one
  // damaged project must not end the search for the others.
  rmSync(studio.store.setPath(damaged.id, 'checkpoints'), { recursive: true })
  const rebuilt = await run(studio, { previous })
  const copy = studio.store.requireSet(rebuilt.delivered[0]!.projectId!)
  // The record comes from rebuild, which stores the project and checkpoint that the files were
  // taken from. It names the source, so its projectId differs from the id of the copy itself.
  expect(copy).toMatchObject({ name: 'Tea shop', handoff: { projectId: delivery.projectId, checkpoint: 1 } })
  expect(copy.id).not.toBe(delivery.projectId)

  // bundledFiles checks every path before it decodes any content, and rebuild calls read before it
  // creates a set. A path that climbs out thus stops the job with nothing written and no
  // half-filled project left.
  const sourceBundle = JSON.stringify({ '../x': '' })
  const hostile = await run(studio, { previous: { ...previous, sourceBundle } })
  expect(hostile.outcome).toEqual({
    kind: 'failed',
    message: 'Handoff source path is outside the workspace: ../x',
  })
})

test('a design is made by whoever is ready for it', async () => {
  const studio = studioWithAuthor(TEA)
  await run(studio, { model: 'codex:gpt-6.2-sol' })
  // The model that the job names has to reach the author unchanged.
  expect(studio.asked[0]?.modelId).toBe('codex:gpt-6.2-sol')
})

// Two heights are kept apart here: that of the window a screen is rendered in, and that of its
// whole content. With a window of 900, say, the content is reported as 1900; the hand-off has to
// carry 1900 while each render still gets a window of 900.
test('a long screen is pictured whole in its own window: for the hand-off, rebuilt from it, and as a PNG', async () => {
  const { runAuthor, asked } = scriptedAuthor(TEA, {
    files: { 'screens/Tea.tsx': 'export default () => <p />' },
  })
  const studio = openStudio({
    runAuthor,
    // Reports content 1000 taller than whatever window was asked for, so that a mix-up of the two
    // heights shows in the numbers.
    execute: ({ viewport: { width, height } }) => ({
      metrics: { nodes: 1, width, height: height + 1000, loadMs: 1 },
    }),
  })
  const [delivery] = (await run({ ...studio, asked })).delivered
  if (!delivery?.success) throw new Error('Not delivered')
  const { handoff, projectId } = delivery
  const { height } = studio.renders[0]!.viewport
  expect(handoff.screens).toMatchObject([{ height: height + 1000 }])

  await studio.studio.exportArtboard(projectId, 'screen-tea', 2)
  // Least and most are the same, so the picture has to come out at exactly the height that was
  // measured before.
  expect(studio.renders.at(-1)?.whole).toEqual({ least: height + 1000, most: height + 1000 })
  // With its checkpoints gone, the project can't be gone on with, and the next run has to rebuild
  // from the hand-off.
  rmSync(studio.store.setPath(projectId, 'checkpoints'), { recursive: true })
  const rebuilt = await run({ ...studio, asked }, { previous: handoff })
  // Holds because placeScreens puts each screen's own height back after applyWorkspacePages. The
  // rebuilt project would otherwise hand off other sizes than the ones it was given.
  expect(rebuilt.delivered).toMatchObject([{ handoff: { screens: handoff.screens } }])
  // Collects the renders that break the rule, so a failure shows the very renders that had another
  // window height or weren't asked for whole.
  expect(studio.renders.filter(({ viewport, whole }) => viewport.height !== height || !whole)).toEqual([])
})

test('a lost answer is sent again with the same bytes, and a saved design is named when all is lost', async () => {
  // Fakes setTimeout alone and lets its clock move on by itself in steps of 50 ms, so that waits
  // between tries end without the test having to drive them.
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true, advanceTimeDelta: 50 })
  const studio = studioWithAuthor(TEA, TEA)
  let tries = 0
  // Throws on tries 1 and 2 and lets try 3 through. The list of deliveries also holds the tries
  // that threw, so the first and the third can be compared.
  const once = await run(studio, {}, async () => {
    if (++tries < 3) throw new Error('Connection lost')
  })
  expect(once.outcome.kind).toBe('completed')
  expect(once.delivered[0]).toEqual(once.delivered[2])
  // Refuses each successful delivery but accepts a failed one. The job can then still report that
  // the checkpoint was saved and in which project, so the work can be picked up again.
  const never = await run(studio, {}, async delivery => {
    if (delivery.success) throw new Error('Connection lost')
  })
  expect(never.delivered.at(-1)).toMatchObject({
    success: false,
    summary: expect.stringMatching(
      /^Studio checkpoint 1 was saved; handoff delivery failed\. Reuse project set-/,
    ),
  })
  vi.useRealTimers()
})

test('a design that is cancelled while its working copy is made never runs', async () => {
  const studio = studioWithAuthor(TEA)
  const cancel = new AbortController()
  // Taken and bound before the spy replaces the method. Looked up inside the mock, createSet would
  // be the mock itself and call itself without end.
  const createSet = studio.store.createSet.bind(studio.store)
  vi.spyOn(studio.store, 'createSet').mockImplementation((...wanted) => {
    // The cancel comes just before the real call, so the project is still made, and the job has to
    // notice the signal afterwards and before it asks the author.
    cancel.abort()
    return createSet(...wanted)
  })
  const { outcome, delivered } = await run(studio, {}, undefined, cancel.signal)
  expect(studio.asked).toEqual([])
  expect(delivered).toEqual([])
  expect(outcome).toEqual({ kind: 'failed', message: expect.stringMatching(/^Quorvane was closed/) })
})

test('a hand-off opens whole and once, whatever an earlier opening left behind', async () => {
  const studio = studioWithAuthor(TEA)
  const [delivery] = (await run(studio, { initiativeContext: packet({}) })).delivered
  if (!delivery?.success) throw new Error('Not delivered')
  const { store } = openStudio()
  const { handoff } = delivery
  // Bears the same hand-off record as a real opening would, but nobody filled it with files. The
  // record alone must not be enough for a project to be taken as the opened design.
  const remnant = store.createSet('Tea shop', 'acme', { handoff })
  const open = () => openHandoff(store, { workspaceSlug: 'acme', title: 'Tea shop', previous: handoff })
  // Both openings start before either has finished. rebuildOnce keeps a running rebuild under
  // root, workspace, project and checkpoint, and gives later callers the same promise.
  const opened = await Promise.all([open(), open()])
  expect(opened).toEqual([opened[0], opened[0]])
  expect(opened).not.toContain(remnant.id)
  // A running rebuild leaves that map once it has settled, so this later opening has to recognise
  // the finished project instead of making another.
  expect(await open()).toBe(opened[0])
})

test.each([
  ['now', false],
  ['by an earlier release', true],
])('the named pages of a hand-off that was opened %s are renamed and deleted', async (_, isOlder) => {
  const viewport = { platform: 'web', width: 1440, height: 900 }
  const pages = [{ id: 'shop', name: 'Shop', screens: ['screens/Tea.tsx'], viewport }]
  const maker = studioWithAuthor({ files: { ...TEA.files, 'pages.json': JSON.stringify({ pages }) } })
  const [delivery] = (await run(maker, { initiativeContext: packet({}) })).delivered
  if (!delivery?.success) throw new Error('Not delivered')
  // Unlike the page's window of 900, so it shows whether a screen keeps its measured height once
  // the page has set its viewport.
  const screens = delivery.handoff.screens.map(screen => ({ ...screen, height: 2000 }))
  const { store, studio } = openStudio()
  const previous = { ...delivery.handoff, screens }
  const id = await openHandoff(store, { workspaceSlug: 'acme', title: 'Tea shop', previous })
  const set = store.requireSet(id)
  expect(set.screens).toMatchObject([{ page: { id: 'shop' }, viewport, height: 2000 }])
  // Writes the screens back as the hand-off lists them, at the origin and with no page of their
  // own. Renaming and deleting then have to find the page through the design's files.
  if (isOlder) store.writeSet({ ...set, screens: screens.map(screen => ({ ...screen, x: 0, y: 0 })) })

  expect(studio.renamePage(id, 'screen-tea', 'Store')).toBe(true)
  expect((await studio.snapshot()).pages[id]).toMatchObject([{ name: 'Tea', page: { name: 'Store' } }])
  // The page held a single screen, so no screens are left in the snapshot.
  expect(await studio.deletePage(id, 'screen-tea')).toEqual({ ok: true })
  expect((await studio.snapshot()).pages[id]).toEqual([])
})

// The second run either repeats the job id, or has a new one and names the failed job as its
// predecessor. Both ways have to lead to the project that the stopped run left.
test.each([
  ['is tried again', 'tea', null],
  ['is asked for anew', 'more tea', 'tea'],
])('a failed design that %s goes on in its project, with what was drawn', async (_, jobId, previousJobId) => {
  const stopped = new AbortController()
  const studio = studioWithAuthor(
    { ...TEA, during: () => setTimeout(() => stopped.abort()) },
    { files: { 'screens/Cup.tsx': 'export default () => <h1>Cup</h1>' } },
  )
  const initiativeContext = packet({})
  const first = await run(studio, { initiativeContext }, undefined, stopped.signal, 'tea')
  expect(first.outcome.kind).toBe('failed')
  const again = await run(studio, { initiativeContext, previousJobId }, undefined, undefined, jobId)
  expect(again.outcome).toEqual({ kind: 'completed' })
  const [project, ...others] = studio.store.listSets('acme')
  // One project in all: the screen drawn before the stop and the one drawn after it stand side by
  // side.
  expect(others).toEqual([])
  expect(project!.screens.map(screen => screen.name).toSorted()).toEqual(['Cup', 'Tea'])
})

// The failed job draws Cup either on top of the hand-off or in a design begun from nothing. In the
// second case its work lacks what was handed off, so going on from it would lose Tea; the
// follow-up drops Cup and begins at the hand-off.
test.each([
  ['what the failed one drew', true, ['Cup', 'Pot', 'Tea']],
  ['the hand-off, where the failed one began without it', false, ['Pot', 'Tea']],
])('a follow-up to a failed follow-up goes on from %s', async (_, hadHandoff, screens) => {
  const stopped = new AbortController()
  const drawn = (name: string) => ({
    files: { [`screens/${name}.tsx`]: `export default () => <h1>${name}</h1>` },
  })
  const cup = { ...drawn('Cup'), during: () => setTimeout(() => stopped.abort()) }
  const studio = studioWithAuthor(TEA, cup, drawn('Pot'))
  const initiativeContext = packet({})
  const [first] = (await run(studio, { initiativeContext }, undefined, undefined, 'tea')).delivered
  if (!first?.success) throw new Error('Not delivered')
  const previous = first.handoff
  await run(
    studio,
    { initiativeContext, previous: hadHandoff ? previous : null },
    undefined,
    stopped.signal,
    'cup',
  )
  // Names both the hand-off and the failed job, so the job itself has to choose which of the two
  // to go on from.
  const following = { initiativeContext, previous, previousJobId: 'cup', previousFailed: true }
  const [last] = (await run(studio, following, undefined, undefined, 'pot')).delivered
  expect(last?.success && last.handoff.screens.map(screen => screen.name).toSorted()).toEqual(screens)
})

/**
 * Gives a map of files, to be wrapped as { files: tea('x') } to become a step, whereas cup below
 * is already a whole step.
 */
const tea = (text: string) => ({ 'screens/Tea.tsx': `export default () => <h1>${text}</h1>` })
const cup = { files: { 'screens/Cup.tsx': 'export default () => <h1>Cup</h1>' } }

test('a follow-up goes on from a saved design whose hand-off got lost, also where that took a screen out', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true, advanceTimeDelta: 50 })
  // Deletes a screen that an earlier job drew, so that the saved design has fewer screens than the
  // hand-off the next job is given.
  const removeTea: AuthorStep['during'] = at => rmSync(join(at.workspaceRoot, 'screens/Tea.tsx'))
  const studio = studioWithAuthor(TEA, { ...cup, during: removeTea }, {})
  const initiativeContext = packet({})
  const [first] = (await run(studio, { initiativeContext })).delivered
  if (!first?.success) throw new Error('Not delivered')
  const context = { initiativeContext, previous: first.handoff }
  // Loses the good delivery but lets the failure report through, so the job ends as failed
  // although its design was saved.
  const lose = async ({ success }: { success: boolean }) => {
    if (success) throw new Error('Connection lost')
  }
  expect((await run(studio, context, lose, undefined, 'cup')).outcome.kind).toBe('failed')
  const [next] = (await run(studio, { ...context, previousJobId: 'cup', previousFailed: true })).delivered
  // The last step draws nothing, so this is the saved design as it stood. Tea would be back if the
  // job had begun from the older hand-off or had merged the two.
  expect(next?.success && next.handoff.screens.map(({ name }) => name)).toEqual(['Cup'])
  vi.useRealTimers()
})

describe('a follow-up to a design that the founder changed in the studio', () => {
  // Delivers a first design with the text Old, then offers two ways to go on: ask is a turn by the
  // founder in the studio, next is a follow-up job. Both draw on the given steps in the order in
  // which they are called.
  async function delivered(...steps: AuthorStep[]) {
    const at = studioWithAuthor({ files: tea('Old') }, ...steps)
    const context = { initiativeContext: packet({}) }
    const [first] = (await run(at, context)).delivered
    if (!first?.success) throw new Error('Not delivered')
    const { handoff: previous, projectId } = first
    const ask = (requestId: string) => at.studio.generate({ requestId, projectId, instruction: 'Change it' })
    return {
      ...at,
      projectId,
      previous,
      ask,
      // Unless told otherwise, each follow-up is given the very first hand-off, not the latest
      // one. A test that wants to go on from a later delivery has to pass its hand-off as
      // previous.
      async next(more: object = {}) {
        const [next] = (await run(at, { ...context, previous, ...more })).delivered
        if (!next?.success) throw new Error(next?.failure)
        const bundle = JSON.parse(next.handoff.sourceBundle) as Record<string, string>
        // The bundle holds Base64, so the text is decoded before it can be compared with what a
        // step wrote.
        return { ...next, tea: atob(bundle['screens/Tea.tsx']!), files: Object.keys(bundle) }
      },
    }
  }

  test('goes on from the corrections, also from one that is still under way', async () => {
    const at = await delivered({ files: tea('Right') }, cup, { files: tea('Right again') }, cup)
    await at.ask('a')
    const second = await at.next()
    expect(second).toMatchObject({ projectId: at.projectId, tea: tea('Right')['screens/Tea.tsx'] })
    // Not awaited yet on purpose: the follow-up starts while this turn is running and has to wait
    // for its result. Starting early would give it the text Right instead of Right again.
    const correcting = at.ask('b')
    const third = at.next({ previous: second.handoff })
    await correcting
    expect(await third).toMatchObject({ projectId: at.projectId, tea: tea('Right again')['screens/Tea.tsx'] })
  })

  test('leaves the founder’s stopped experiment alone, and loses no correction over it', async () => {
    // Refers to at before it is assigned, which works because the callback runs during the
    // founder's second turn, when delivered has long returned.
    const stopped: AuthorStep = { ...cup, during: () => setTimeout(() => at.studio.cancelGeneration('b')) }
    const at = await delivered({ files: tea('Right') }, stopped, {})
    await at.ask('a')
    expect(await at.ask('b')).toMatchObject({ error: 'cancelled' })
    const next = await at.next()
    // The unfinished draft stays where it is, so the follow-up works in a copy. That copy has the
    // accepted correction but not the Cup screen of the stopped turn.
    expect(next.projectId).not.toBe(at.projectId)
    expect([next.tea, next.files]).toEqual([
      tea('Right')['screens/Tea.tsx'],
      expect.not.arrayContaining(['screens/Cup.tsx']),
    ])
    // Checkpoint 1 is the delivery and 2 is the founder's correction; the follow-up has added none
    // here, and the draft can still be taken up.
    expect(at.store.requireSet(at.projectId)).toMatchObject({
      headCheckpoint: 2,
      draft: { status: 'recoverable' },
    })
    // The correction is part of the copy, so there is no notice about changes left behind.
    expect(next.summary).not.toContain('not in it')
  })

  test('goes on in a copy also where a kept draft’s page names a screen that nobody had drawn', async () => {
    // Writes its files first and then throws, which leaves a half-done draft as a turn does that
    // is cut off by a limit.
    const cutOff = (files: Record<string, string>): AuthorStep => ({
      during({ workspaceRoot }) {
        writeFiles(workspaceRoot, files)
        throw new Error('Usage limit reached.')
      },
    })
    // Later.tsx is named here but not drawn until the last step. When the copy is made,
    // placeScreens cuts this list down to Tea.tsx, as the page would otherwise name a screen that
    // isn't among those being placed.
    const pages = [{ id: 'shop', name: 'Shop', screens: ['screens/Tea.tsx', 'screens/Later.tsx'] }]
    const half = cutOff({ ...tea('Right'), [PAGES_FILE]: JSON.stringify({ pages }) })
    const later = { files: { 'screens/Later.tsx': 'export default () => <h1>Later</h1>' } }
    const at = await delivered(half, cutOff(cup.files), later)
    await at.ask('a')
    expect(await at.studio.keepDraft(at.projectId)).toEqual({ ok: true })
    // Leaves a second draft that nobody keeps. It is what forces the follow-up into a copy, and
    // its Cup screen must not turn up there.
    await at.ask('b')
    const next = await at.next()
    expect(next.projectId).not.toBe(at.projectId)
    expect(next.handoff.screens.map(({ name }) => name)).toEqual(['Tea', 'Later'])
  })

  test('tells founder and designer what stays behind where it goes back to an earlier design', async () => {
    const at = await delivered({ files: tea('Right') }, {}, {})
    await at.ask('a')
    await at.next()
    // Asks with the first hand-off again, after another follow-up has already gone on from it.
    // This one begins at Old, so the founder's Right is left out and both the summary and the
    // instruction to the author have to say so.
    const again = await at.next()
    const told = 'Later changes in the Studio project “Tea shop” are not in it.'
    expect(again).toMatchObject({
      tea: tea('Old')['screens/Tea.tsx'],
      summary: expect.stringContaining(told),
    })
    expect(at.asked.at(-1)!.instruction).toContain(told)
  })

  // Going back to version 1 takes Cup out of the project but is no change to the design by itself,
  // nor is a turn that fails afterwards. The follow-up therefore keeps to the hand-off, which has
  // Cup.
  test.each([
    ['made an older version current', []],
    ['made an older version current and had a turn fail there', ['fails']],
  ])('keeps the screens that were handed off where the founder %s', async (_, turns) => {
    const fails: AuthorStep = {
      during() {
        throw new Error('Usage limit reached.')
      },
    }
    // Adds one failing step for each founder's turn, so that the step with the text Right is left
    // for the follow-up in both cases.
    const at = await delivered(cup, ...turns.map(() => fails), { files: tea('Right') })
    const second = await at.next()
    expect(at.studio.restoreProject(at.projectId, 1)).toEqual({ ok: true })
    for (const turn of turns) await at.ask(turn)
    const third = await at.next({ previous: second.handoff })
    expect(third.handoff.screens.map(({ name }) => name)).toEqual(['Cup', 'Tea'])
    expect(third.tea).toBe(tea('Right')['screens/Tea.tsx'])
    expect(third.summary).not.toContain('No longer')
  })

  // Differs from the case above in that a turn succeeds after the older version was restored. The
  // project without Cup is then what the founder wants, so the job goes on there and reports the
  // missing screen.
  test('names the screens that the founder took out since', async () => {
    const at = await delivered(cup, { files: tea('Right') }, {})
    const second = await at.next()
    at.studio.restoreProject(at.projectId, 1)
    await at.ask('a')
    const third = await at.next({ previous: second.handoff })
    expect(third).toMatchObject({
      projectId: at.projectId,
      summary: expect.stringContaining('No longer in the design: Cup.'),
    })
  })

  test('opens again for the founder as it was changed', async () => {
    const at = await delivered({ files: tea('Right') })
    await at.ask('a')
    const { previous } = at
    // The project's files no longer equal those of the hand-off, so a search by equal files as in
    // holdersOf would pass it over. Opening still has to lead to it, or the founder would see the
    // design without the change.
    expect(await openHandoff(at.store, { workspaceSlug: 'acme', title: 'Tea', previous })).toBe(at.projectId)
  })
})

test('a design that the founder steers goes on after the founder’s own turn, and one that is stopped has failed', async () => {
  const asks: Promise<unknown>[] = []
  const steer = () => {
    const { id } = at.store.listSets('acme')[0]!
    // The promise is kept and not awaited, because the founder's turn is asked for from within the
    // job's own step and is checked once the job is done.
    asks.push(at.studio.generate({ requestId: 'founder', projectId: id, instruction: 'In green' }))
  }
  // designRequestId gives the id under which the job's own turn runs, so this stops that turn as
  // the founder would in the studio.
  const stop = () => void at.studio.cancelGeneration(designRequestId('cup'))
  const at = studioWithAuthor({ during: steer }, { files: tea('Green') }, cup, { during: stop })
  const context = { initiativeContext: packet({}) }
  const [steered] = (await run(at, context, undefined, undefined, 'tea')).delivered
  expect(await asks[0]).toEqual({ ok: true })
  // The job's instruction comes twice, as the job takes another turn after the founder's. Only
  // first lines are compared, since more text may follow them.
  expect(at.asked.map(({ instruction }) => instruction.split('\n')[0])).toEqual([
    'Sell tea',
    'In green',
    'Sell tea',
  ])
  expect(steered?.success && steered.handoff.screens.map(({ name }) => name)).toEqual(['Cup', 'Tea'])
  expect((await run(at, context, undefined, undefined, 'cup')).outcome.kind).toBe('failed')
})

test('questions that nobody can answer are a failure', async () => {
  const asking = studioWithAuthor({
    questions: { title: 'Tea', questions: [{ id: 'a', label: 'Which?', kind: 'text' }] },
  })
  const { delivered } = await run(asking, { initiativeContext: packet({}) })
  expect(delivered).toEqual([expect.objectContaining({ success: false })])
})

test('an initiative freezes what it designs against, and only adds to it later', async () => {
  const studio = studioWithAuthor(TEA, TEA)
  const source = { 'repositories/shop/Button.tsx': 'export const Button = 1' }
  const first = await run(studio, { initiativeContext: packet(source) })
  const projectId = first.delivered[0]!.projectId!
  const at = (path: string) => readFileSync(studio.store.workspacePath(projectId, path), 'utf8')
  expect(at('references/repositories/shop/Button.tsx')).toBe('export const Button = 1')
  expect(studio.asked[0]!.tokenContextPacket).toContain('# Product design authority')
  expect(at('REFERENCE_INDEX.md')).toContain('We sell tea.')

  const delivery = first.delivered[0]!
  const previous = delivery.success ? delivery.handoff : null
  // Keeps Button.tsx as it was, adds Card.tsx and changes the text of the packet. The same project
  // takes up the new text and the added file.
  const changed = packet(
    { ...source, 'repositories/shop/Card.tsx': 'export const Card = 1' },
    'We sell coffee.',
  )
  await run(studio, { previous, initiativeContext: changed })
  expect(at('REFERENCE_INDEX.md')).toContain('We sell coffee.')
  const frozen = studio.store.contextPath(projectId, 'native-source.json')
  // The mask drops the file type bits and leaves the permissions: 0o100600 & 0o777 is 0o600, so
  // the owner can read and write and nobody else can do either.
  expect(statSync(frozen).mode & 0o777).toBe(0o600)
  // Card.tsx has to come directly after the line with the revision, so Button.tsx isn't listed
  // there as if it were new.
  expect(at('REFERENCE_INDEX.md')).toMatch(
    /revision [0-9a-f]{64}\n- references\/repositories\/shop\/Card\.tsx\n/,
  )

  const { outcome } = await run(studio, {
    initiativeContext: {
      ...packet({}),
      files: [{ path: 'repositories/../x', content: '', sha256: sha256('') }],
    },
  })
  expect(outcome).toEqual({ kind: 'failed', message: 'Invalid or changed frozen Initiative source' })
})

test('an initiative designs in the company’s theme where no design of it is here', async () => {
  const studio = studioWithAuthor(TEA)
  const { themeAuthority } = studio.workspace
  themeAuthority.applyProposal(themeAuthority.stageProposal(themeProposal('p')).id)
  const { delivered } = await run(studio, { initiativeContext: packet({}) })
  const theme = studio.store.workspacePath(delivered[0]!.projectId!, 'references/theme.css')
  expect(readFileSync(theme, 'utf8')).toBe(themeAuthority.active()!.css)
  expect(studio.asked[0]!.tokenContextPacket).toContain('`references/theme.css`')
  const projectId = delivered[0]!.projectId!
  const { revision: themeRevision } = themeAuthority.active()!.metadata
  // The receipt records the theme's revision, which ties the turn to the theme it was designed in.
  expect(studio.store.readConversation(projectId).at(-1)!.receipt).toMatchObject({ themeRevision })
  const receipt = readFileSync(studio.store.contextPath(projectId, 'receipt.json'), 'utf8')
  expect(JSON.parse(receipt).sources[0].kind).toBe('token_authority')
  // What the design changes in its copy is seen, in dark too, and on another computer.
  const page = await studio.studio.readPage(projectId, 'screen-tea')
  // Captures what stands in the theme's cascade layer; the s flag lets the match run over line
  // breaks. Styles outside a layer win over those inside one, so the design's own copy can
  // override the theme.
  const underneath = /<style data-quorvane-theme[^>]*>@layer \{(.*?)<\/style>/s
  const [, layer] = underneath.exec(page!)!
  expect(layer).toMatch(/^:root\[data-theme="dark"\] \{/m)
  expect(layer).not.toMatch(/^\[data-theme/m)
  // A second studio with its own store and the same theme applied. Both the page that is read
  // there and the document that is rendered for a turn need the same layer.
  const other = studioWithAuthor(TEA)
  other.workspace.themeAuthority.applyProposal(
    other.workspace.themeAuthority.stageProposal(themeProposal('p')).id,
  )
  const delivery = delivered[0]!
  const previous = delivery.success ? delivery.handoff : null
  const opened = await openHandoff(other.store, { workspaceSlug: 'acme', title: 'Tea', previous: previous! })
  expect(await other.studio.readPage(opened, 'screen-tea')).toMatch(underneath)
  await other.studio.generate({ requestId: 'founder', projectId: opened, instruction: 'Sell more' })
  expect(other.renders.at(-1)?.document).toMatch(underneath)
})

test('the company’s new theme reaches a design that began in the old one', async () => {
  const fails = () => {
    throw new Error('Not signed in')
  }
  const at = studioWithAuthor(TEA, { during: fails }, {})
  const { themeAuthority } = at.workspace
  const apply = (accent: string) => {
    // Each proposal names the revision that it builds on: null for the first theme and the active
    // one's revision for the second.
    const baseRevision = themeAuthority.active()?.metadata.revision ?? null
    const proposal = { ...themeProposal(accent, accent), baseRevision }
    themeAuthority.applyProposal(themeAuthority.stageProposal(proposal).id)
  }
  apply('#8a5722')
  const { projectId = '' } = (await run(at, { initiativeContext: packet({}) })).delivered[0]!
  apply('#2f5d40')
  const ask = () =>
    at.studio.generate({ requestId: crypto.randomUUID(), projectId, instruction: 'Is it green?' })
  // This turn fails after the theme has changed. The next one still has to be told of the new
  // theme file, so a failed turn must not count as having passed the news on.
  await ask()
  expect(at.store.requireSet(projectId).draft).toMatchObject({ status: 'recoverable' })
  await ask()
  const theme = at.store.workspacePath(projectId, 'references/theme.css')
  expect(readFileSync(theme, 'utf8')).toBe(themeAuthority.active()!.css)
  expect(at.asked.at(-1)?.turnSeed?.changedOnDisk).toEqual(['references/theme.css'])
  // That alone is no new version, and no unfinished work.
  expect(at.store.requireSet(projectId)).toMatchObject({ headCheckpoint: 1, draft: null })
})

test('a design that fails says so in the founder’s words', async () => {
  const { runAuthor } = scriptedAuthor(TEA, TEA, TEA, TEA)
  const fault = { level: 'error' as const, message: 'Uncaught ReferenceError: tea is not defined' }
  // Put together by hand because execute has to be replaced as well; each render reports the same
  // console error, whatever the author draws.
  const studio = {
    ...openStudio({
      runAuthor,
      execute: () => ({
        ok: false,
        reason: '1 console/load errors; 0 blocked assets',
        consoleErrors: [fault],
      }),
    }),
    asked: [],
  }
  const { delivered } = await run(studio, { initiativeContext: packet({}) })
  // The founder reads the screen's name and the error without its Uncaught prefix, while the
  // failure text keeps the screen's id and the technical wording.
  expect(delivered[0]).toMatchObject({
    summary: 'Tea: ReferenceError: tea is not defined',
    failure: expect.stringContaining('screen-tea: console error'),
  })
})

test('a published language installs whole on another device, once, and not when it was changed', async () => {
  const { store, workspace } = studioWithAuthor()
  const { studioStore, themeAuthority } = workspace
  const input = { store, studioStore, workspaceSlug: 'acme', execute: workspace.host.execute }
  expect(await collectVisualLanguage({ ...input, activeTheme: null })).toBeNull()
  themeAuthority.applyProposal(themeAuthority.stageProposal(themeProposal('p')).id)
  const language = (await collectVisualLanguage({ ...input, activeTheme: themeAuthority.active() }))!

  const folder = temporaryFolder()
  const other = new StudioStore(folder)
  // The hash was made from other bytes than the ones given, so the language has to be refused.
  const fonts = [{ sha256: sha256('font'), extension: '.woff2' as const, dataBase64: 'eA==' }]
  expect(() => adoptVisualLanguage(other, { ...language, fonts })).toThrow(
    'Font bytes do not match their hash',
  )
  // Nothing of the refused language may stay behind, so the fonts have to be checked before the
  // theme is stored.
  expect(other.readThemeState()).toBeNull()
  // True means that the language was installed, false that it was there already.
  expect([adoptVisualLanguage(other, language), adoptVisualLanguage(other, language)]).toEqual([true, false])
  expect(readFileSync(join(folder, 'theme.css'), 'utf8')).toBe(language.theme.document.css)
})

test('a device follows the published language until it has a look of its own, and never publishes it', async () => {
  // Reads the active theme anew at each call. A kept result would go on showing the old theme
  // after another one was applied.
  const at = ({
    store,
    workspace: { host, studioStore, themeAuthority },
  }: ReturnType<typeof openStudio>) => ({
    ...{ store, studioStore, workspaceSlug: 'acme', execute: host.execute },
    activeTheme: themeAuthority.active(),
  })
  const apply = ({ workspace: { themeAuthority } }: ReturnType<typeof openStudio>, accent: string) =>
    themeAuthority.applyProposal(themeAuthority.stageProposal(themeProposal(accent, accent)).id)
  const publish = async (accent: string) => {
    const author = openStudio()
    apply(author, accent)
    const references = [{ name: 'Home', sourcePath: 'Home.html', dataBase64: '', sha256: '', bytes: 0 }]
    // The accent takes the place of the revision, so the two published languages differ in it, and
    // the references are made up here to see whether following hands them back.
    return { ...(await collectVisualLanguage(at(author)))!, revision: accent, references }
  }
  const [first, second] = [await publish('#112233'), await publish('#332211')]
  const device = openStudio()
  for (const language of [first, second]) {
    expect(followVisualLanguage(at(device), language)).toEqual(language.references)
    expect(at(device).activeTheme?.css).toBe(language.theme.document.css)
    // A language that was merely followed isn't the device's own, so there is nothing to publish.
    // Otherwise a device could send an older language back over a newer one.
    expect(await collectVisualLanguage(at(device))).toBeNull()
  }
  const changed = themeProposal('own', '#445566')
  const { themeAuthority } = device.workspace
  const baseRevision = themeAuthority.active()!.metadata.revision
  themeAuthority.applyProposal(themeAuthority.stageProposal({ ...changed, baseRevision }).id)
  // Once the device has changed the theme itself, the published one is left alone and gives no
  // references, and the device has a language of its own to publish.
  expect(followVisualLanguage(at(device), first)).toEqual([])
  expect(await collectVisualLanguage(at(device))).not.toBeNull()

  const known = openStudio()
  await known.project(TEA.files)
  // A device that already has designs but no theme isn't given the published one, as its designs
  // were made without it.
  expect([followVisualLanguage(at(known), first), at(known).activeTheme]).toEqual([[], null])
})
