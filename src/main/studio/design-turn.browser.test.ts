// Whole turns from the window's own calls: the founder's agent tool works for real, its model follows a script, and
// every screen is rendered.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import type { GenerationResult, StudioSnapshot, StudioStreamEvent } from '@shared/studio/generation.ts'
import type { ConversationMessage } from '@shared/studio/project.ts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { calls } from '../../../packages/api-server/sample/sample-agent.ts'
import { founderAtWork } from '../../../packages/api-server/testing/founder-at-work.ts'
import { startTestAgents, type TestAgents } from '../../../packages/native-runtime/testing/test-agents.ts'
import { exampleTheme } from '../../../packages/studio/theme/testing/example-theme.ts'
import { ADA } from '../testing/fake-api.ts'
import { startApplication } from '../testing/start-application.ts'

/**
 * The h1 stands on the third line of this source, which the picked element below names as
 * screens/Home.tsx:3. A line added above it would shift that number.
 */
const screen = (text: string, more = '') => `import '../lib/theme.css'
export default function Home() {
  return <main><h1>${text}</h1>${more}</main>
}
`
/**
 * Has colours for dark as well, since a page without a dark mode is listed among the faults, as
 * the imported page below shows.
 */
const THEME = `main { font: 16px/1.5 system-ui; padding: 80px 24px; min-height: 100vh; color: #222; background: #fff }
[data-theme='dark'] main { color: #eee; background: #111 }
`

/**
 * Opened once for the whole file, while agents and founder are made anew for each test, so
 * scripts, conversations and request numbers don't carry over.
 */
let browser: TestApplication
beforeAll(async () => {
  const none = () => new Response('none', { status: 404 })
  browser = await openTestApplication({ app: none, studio: none })
})
afterAll(() => browser.close())

let agents: TestAgents
let founder: Awaited<ReturnType<typeof openDesigner>>
beforeEach(async () => {
  agents = await startTestAgents()
  // PATH and HOME are set before the application starts, so that it meets the test's agents and
  // home folder and not those of the machine.
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  founder = await openDesigner()
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await agents.close()
})

/**
 * Starts the application, signs in and takes the first project of the northwind snapshot as the
 * one to work on. The returned calls go through the same studio: channels as the window's and ask
 * the application again each time, so a test sees the current state.
 */
async function openDesigner() {
  const application = await startApplication({ offscreen: browser.platform.offscreen })
  await application.signIn(ADA)
  const invoke = <T>(name: string, ...args: unknown[]) =>
    application.invoke(`studio:${name}`, ...args) as Promise<T>
  const snapshot = () => invoke<StudioSnapshot>('snapshot', 'northwind')
  const { id } = (await snapshot()).projects[0]!
  const accounts = path.join(application.userData, 'accounts')
  // readdirSync throws if the folder doesn't exist, so this has to come after the sign-in.
  const [server] = readdirSync(accounts)
  const tree = path.join(accounts, server!, 'user_ada/workspaces/ws_north/studio/sets', id, 'workspace')
  // Counts for one opened designer, so its first ask is request-1, the id that the test of
  // stopping relies on.
  let requests = 0
  return {
    application,
    id,
    tree,
    invoke,
    project: async () => (await snapshot()).projects[0]!,
    conversation: () => invoke<ConversationMessage[]>('conversation', id),
    stream: () =>
      application.windows[0]!.pushed.flatMap(({ channel, payload }) =>
        channel === 'studio:onStream' ? [payload as StudioStreamEvent] : [],
      ),
    // more is spread last, so a test can replace the defaults, as the imported page does with its
    // own projectId.
    ask: (instruction: string, more: object = {}) =>
      invoke<GenerationResult>('generate', {
        requestId: `request-${++requests}`,
        projectId: id,
        instruction,
        ...more,
      }),
  }
}

/**
 * Needs founder, so it can be called only once beforeEach has run. DESIGN is built earlier and
 * therefore keeps relative names, which designs turns into full paths.
 */
const file = (name: string) => path.join(founder.tree, name)
const DESIGN = [
  { write: 'lib/theme.css', content: THEME },
  { write: 'screens/Home.tsx', content: screen('Tea') },
]
/** The author writes these files, looks at its screen and answers. */
const designs = (words: string, say: string, files = DESIGN) =>
  agents.model.on(
    words,
    ...files.map(({ write, content }) => ({ write: file(write), content })),
    { host: 'render_workspace', input: { path: 'screens/Home.tsx' } },
    { say },
  )

test.each(['claude-code:claude-opus-5-5', 'codex:gpt-6.2-sol'])(
  'a first design and a change to a picked element, by %s',
  async model => {
    // The script has to be in place before the ask, because the model answers from it while the
    // turn runs.
    designs('Design a tea shop', 'A calm tea shop.')
    expect(await founder.ask('Design a tea shop', { model })).toEqual({ ok: true })
    // A finished first design becomes checkpoint 1 and leaves no draft behind.
    expect(await founder.project()).toMatchObject({ headCheckpoint: 1, draft: null })
    const page = await founder.invoke<string>('readPage', founder.id, 'board:canvas')
    expect(page).toContain('"Tea"')

    const change = [{ write: 'screens/Home.tsx', content: screen('Fine tea') }]
    // The script waits for words that the instruction below doesn't contain. They can only come
    // from the selection, so a match also shows that the picked element reached the model.
    designs('<h1> "Tea" on Home', 'Finer now.', change)
    const selections = [{ screenId: 'screen-home', src: 'screens/Home.tsx:3', tag: 'h1', label: 'Tea' }]
    expect(await founder.ask('Say that it is fine', { model, selections })).toEqual({ ok: true })
    const [, , question, answer] = await founder.conversation()
    expect(question).toMatchObject({ content: 'Say that it is fine', selections: ['Home · Tea'] })
    // The script calls render_workspace once in this turn, and the receipt counts one render.
    expect(answer).toMatchObject({ content: 'Finer now.', receipt: { timing: { renders: 1 } } })
    expect((await founder.project()).headCheckpoint).toBe(2)
    const kinds = founder.stream().map(({ type }) => type)
    // Status events are left out, so the check is on the order alone: each turn is accepted and
    // then done, without overlap.
    expect(kinds.filter(type => type !== 'workspace-status')).toEqual([
      'workspace-accepted',
      'workspace-done',
      'workspace-accepted',
      'workspace-done',
    ])
  },
)

test('the designer asks first, and builds with the answer', async () => {
  const form = { title: 'Tone', questions: [{ id: 'tone', label: 'Which tone?', kind: 'text' }] }
  // This script writes no file. The turn still counts as ok, but it ends in questions and so
  // leaves neither checkpoint nor draft.
  agents.model.on('Design a tea shop', { host: 'ask_founder', input: form }, { say: 'One question.' })
  expect(await founder.ask('Design a tea shop')).toEqual({ ok: true, questions: true })
  expect((await founder.conversation()).at(-1)).toMatchObject({ content: 'One question.', questions: form })
  expect(await founder.project()).toMatchObject({ headCheckpoint: null, draft: null })
  // The founder's answer is an ordinary second ask, and its text is what sets off this script.
  designs('Calm', 'Calm it is.')
  expect(await founder.ask('Calm')).toEqual({ ok: true })
})

test('a screen that fails to run goes back to the designer once', async () => {
  // missing isn't declared anywhere, so the source parses but throws a ReferenceError once the
  // screen runs.
  const broken = screen('Tea', '{missing.name}')
  agents.model.on(
    'Design a tea shop',
    { write: file('lib/theme.css'), content: THEME },
    { write: file('screens/Home.tsx'), content: broken },
    { say: 'Done.' },
  )
  // The automatic repair request is recognised by this heading. Its script rewrites the screen
  // alone, since the theme from the first attempt is still in the tree.
  agents.model.on(
    'MECHANICAL VALIDATION FAILED',
    { write: file('screens/Home.tsx'), content: screen('Tea') },
    { say: 'Mended.' },
  )
  expect(await founder.ask('Design a tea shop')).toEqual({ ok: true })
  // The error from the render has to reach the model word for word, or it couldn't tell what to
  // mend.
  expect(agents.model.heard.at(-1)?.said.join()).toContain('missing is not defined')
  // The founder's conversation ends with the answer to their own request; the repair's 'Mended.'
  // isn't its last message.
  expect((await founder.conversation()).at(-1)?.content).toBe('Done.')
})

test('a founder stops the designer, keeps the draft and goes on', async () => {
  agents.model.on(
    'Design a tea shop',
    ...DESIGN.map(({ write, content }) => ({ write: file(write), content })),
    async () => {
      // A window that comes back hears at once that a turn is at work.
      const before = founder.stream().length
      // Only events after the count taken above are looked at, so the status must come from this
      // call and not from the start of the turn.
      await founder.invoke('watchProject', founder.id)
      expect(founder.stream().slice(before)).toContainEqual(
        expect.objectContaining({ type: 'workspace-status', requestId: 'request-1' }),
      )
      // Not awaited, because this step is itself part of the turn that is being cancelled.
      void founder.invoke('cancelGeneration', 'request-1')
      return { silent: true as const }
    },
  )
  expect(await founder.ask('Design a tea shop')).toMatchObject({ ok: false, error: 'cancelled' })
  // The files written before the stop survive as a draft that can be recovered, but no checkpoint
  // is made from them until keepDraft is called.
  expect(await founder.project()).toMatchObject({
    headCheckpoint: null,
    draft: { status: 'recoverable', lastErrorStage: 'cancelled' },
  })
  expect(await founder.invoke('keepDraft', founder.id)).toEqual({ ok: true })
  expect((await founder.project()).headCheckpoint).toBe(1)
  // With no files to write, this script only renders Home and answers, so it depends on the screen
  // that the kept draft brought along.
  designs('Go on', 'Finished.', [])
  expect(await founder.ask('Go on')).toEqual({ ok: true })
})

test('an imported page takes changes with all its old faults, and none that is new', async () => {
  // Stands in for the system's folder dialog. The path is resolved from the working directory, so
  // the test has to run from the repository's root.
  founder.application.platform.dialogs.open = async () => [
    path.resolve('packages/studio/fixtures/imports/old-shop'),
  ]
  const { projectId } = await founder.invoke<{ projectId: string }>('importDesign', 'northwind')
  // Takes a new snapshot on each call, so the readings before and after the changes can be
  // compared.
  const height = async () =>
    (await founder.invoke<StudioSnapshot>('snapshot', 'northwind')).pages[projectId]![0]!.height
  const before = await height()
  expect(before).toBeGreaterThan(1800)
  // founder.tree ends in the project's id and workspace, so two steps up lead to the folder of all
  // projects, and from there down into the imported one.
  const page = path.join(founder.tree, '../..', projectId, 'workspace/index.html')
  // The page is read when the model reaches this step, not when the script is set up, so each
  // change builds on the one before. Every pair replaces the first match only, and a text that
  // isn't found changes nothing.
  const change = (words: string, ...places: [from: string, to: string][]) =>
    agents.model.on(
      words,
      () => {
        const html = readFileSync(page, 'utf8')
        return { write: page, content: places.reduce((text, [from, to]) => text.replace(from, to), html) }
      },
      { say: `Done: ${words}.` },
    )
  const button = '<button class="buy">Buy tea</button>'
  // The pairs apply in order: the button is taken out first and then put back after the first
  // </h2>. The other way round, the removal could hit the new copy.
  change(
    'A new headline, the button below, another colour',
    ['Tea from the hills', 'Fresh tea, picked on Monday'],
    [button, ''],
    ['</h2>', `</h2>${button}`],
    ['color: #222', 'color: #123a5c'],
  )
  // Brings in a fault that the page didn't have: on white, #aaa has a contrast of about 2.3 to 1,
  // below the usual 4.5 for normal text.
  change('Add a note', ['</h1>', '</h1><p style="color: #aaa">Only today</p>'])
  // The repair's turn: #555 has about 7.5 to 1 on white. The match includes the start of the
  // note's text, so another #aaa on the page would be left alone.
  change('VALIDATION FAILED', ['color: #aaa">Only', 'color: #555">Only'])
  for (const words of ['A new headline, the button below, another colour', 'Add a note'])
    expect(await founder.ask(words, { projectId })).toEqual({ ok: true })
  expect(await height()).toBe(before)
  const messages = await founder.invoke<ConversationMessage[]>('conversation', projectId)
  // One entry for each of the two asks; the repair in between adds no third.
  expect(messages.flatMap(({ receipt }) => receipt?.changedFiles ?? [])).toEqual(['index.html', 'index.html'])
  // Two turns ran but the list has a single text, so the old faults are told once and not with
  // every change.
  expect(messages.flatMap(({ earlierFaults }) => earlierFaults?.text ?? [])).toEqual([
    'Left as before on index: 15 texts that are hard to read, 14 controls that are small to press, 1 file that is missing or on the web, 1 script error, and no dark mode.',
  ])
  // The same words can be heard in more than one request, so the set keeps each text once before
  // the repairs are counted.
  const said = new Set(agents.model.heard.flatMap(heard => heard.said))
  const repairs = [...said].filter(words => words.includes('VALIDATION FAILED'))
  // The pattern picks the numbered lines of a repair request. There is one request with one line,
  // about the new note, so none of the 15 old texts that are hard to read was sent back for
  // repair.
  expect(repairs.map(words => words.match(/^\d+\. .*$/gm))).toEqual([
    [expect.stringContaining('[text-contrast] p "Only today"')],
  ])
})

test('a theme is read from the founder’s code, and applied when they say so', async () => {
  const shop = path.join(agents.folder, 'shop')
  mkdirSync(shop)
  writeFileSync(path.join(shop, 'theme.css'), ':root { --brand: #3355cc }')
  const { platform, invoke } = founder.application
  // Sets what the next file dialog will answer, so it has to be called before the call that opens
  // the dialog.
  const choose = (place: string) => {
    platform.dialogs.open = async () => [place]
  }
  choose(shop)
  const { refs } = (await invoke('company:addCodebase', 'northwind')) as { refs: { id: string }[] }
  choose(path.join(shop, 'theme.css'))
  await invoke('company:addThemeFiles', 'northwind', refs[0]!.id)

  agents.model.on('The company’s own theme files', ({ body }) => {
    // The folder of the run is made while the theme is read, so its path is taken from the
    // request's own text. The class stops at quotes, backslashes and white space, which end a path
    // inside JSON.
    const [run] = /[^"\\\s]*theme-runs\/run-\w{6}/.exec(body)!
    return { write: `${run}/theme.css`, content: exampleTheme().css }
  })
  const proposal = await founder.invoke<{ id: string; metadata: object }>('extract', refs[0]!.id, 'northwind')
  // The file is named relative to the codebase that was added, not by its full path on the device.
  expect(proposal.metadata).toMatchObject({
    source: { kind: 'codebase', codebaseName: 'shop', files: [{ path: 'theme.css' }] },
  })
  // Applying gives the theme a revision of 64 hex digits and clears the proposal, so it no longer
  // waits for a decision.
  expect(await founder.invoke('applyProposed', proposal.id, 'northwind')).toMatchObject({
    revision: expect.stringMatching(/^[0-9a-f]{64}$/),
    proposal: null,
  })
})

test('an initiative’s design is made from the product’s code on this device, and handed in', async () => {
  const { api, runner } = founder.application
  // The founder's folder is where this test put it.
  runner.runtime.staleFolderNotice = () => null
  // Lies in the folder that the mission below gets as its working directory; the word Pour is
  // looked for at the end, to show that this file was read.
  writeFileSync(path.join(agents.folder, 'Button.tsx'), 'export const Button = () => <button>Pour</button>')
  const company = await founderAtWork()
  // Registered right after opening, so the company is closed even if a later expectation fails.
  onTestFinished(company.close)
  const { sessionId } = await company.founder.startMission({
    workspaceSlug: company.workspaceSlug,
    objective: 'Sell tea',
    workingDirectory: agents.folder,
  })
  const asked = calls('request_design', { title: 'Tea shop', prompt: 'Design the counter' })
  const [{ jobId }] = (await company.agent.reports(sessionId, asked)) as [{ jobId: string }]
  await company.agent.begins(jobId)
  const job = { jobId, executionId: jobId }
  const answer = (data: unknown) => Response.json({ result: { data } })
  // The application still talks to its fake API, but these two routes pass on to the company's
  // side, wrapped in the result envelope that tRPC clients expect.
  api.instead.set('/trpc/getRunnerDesignJob', async () =>
    answer(await company.founder.getRunnerDesignJob(job)),
  )
  // JSON drops a field that is undefined, so an empty answer is sent as null to keep data in the
  // envelope.
  api.instead.set('/trpc/deliverRunnerDesign', async request =>
    answer((await company.founder.deliverRunnerDesign((await request.json()) as never)) ?? null),
  )
  // The job makes its own project, whose id isn't known beforehand, so the script finds the
  // workspace path in the body of each request.
  const treeIn = (body: string) => /[^"\\\s]*\/sets\/set-[\w-]+\/workspace/.exec(body)![0]
  agents.model.on(
    'Design the counter',
    ({ body }) => ({
      tool: 'Read',
      input: { file_path: `${treeIn(body)}/references/repositories/work/Button.tsx` },
    }),
    ...DESIGN.map(({ write, content }) => ({ body }: { body: string }) => ({
      write: `${treeIn(body)}/${write}`,
      content,
    })),
    { say: 'A counter.' },
  )
  // Takes the studio lane from the newest runner's options and calls it directly, so the job
  // doesn't have to be picked up from a queue.
  const lane = runner.runners.at(-1)!.options.studio
  // The job runs in the application's northwind workspace, while the company's side is asked with
  // its own slug; the jobId links the two.
  const events = lane(
    { jobId, workspaceSlug: 'northwind' },
    { executionId: jobId, signal: new AbortController().signal },
  )
  for await (const event of events) expect(event.outcome).toEqual({ kind: 'completed' })
  // The tool's results contain the button's source, so the copy under references/repositories/work
  // really shows the product's code.
  expect(agents.model.heard.flatMap(({ results }) => results).join()).toContain('<button>Pour</button>')
  const shown = { workspaceSlug: company.workspaceSlug, jobId }
  expect(await company.founder.getInitiativeDesignScreens(shown)).toHaveLength(1)

  // Whoever opens its project meanwhile sees how it goes, and reads what was asked for.
  const [status] = founder.stream().filter(event => event.type === 'workspace-status')
  // The request id is built from the job's id, so the window can tell a job's turn from one that
  // the founder asked for.
  expect(status).toMatchObject({ requestId: `initiative-design-${jobId}` })
  const { projectId } = status as { projectId: string }
  expect((await founder.invoke<ConversationMessage[]>('conversation', projectId))[0]).toMatchObject({
    content: 'Design the counter',
    fromInitiative: true,
  })
  expect(agents.model.heard[0]?.said.join()).toContain('Don’t bring the branding of Quorvane')
})
