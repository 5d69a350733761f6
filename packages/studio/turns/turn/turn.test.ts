import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { CUT_OFF, type GenerationRequest, type StudioStreamEvent } from '@shared/studio/generation.ts'
import { describe, expect, test, vi } from 'vitest'
import { type AuthorStep, scriptedAuthor } from '../testing/author.ts'
import { openStudio, PIXEL, themeProposal } from '../testing/studio.ts'

const screen = (text: string) => `export default () => <h1>${text}</h1>`
const HOME = { 'screens/Home.tsx': screen('Home') }
const NEW = { 'screens/Home.tsx': screen('New') }
const FAILS = {
  ok: false,
  reason: '1 console/load errors; 0 blocked assets',
  consoleErrors: [{ level: 'error' as const, message: 'Uncaught Error: new' }],
}
const newFails = ({ document }: { document: string }) => (document.includes('"New"') ? FAILS : {})

function openTurns(steps: AuthorStep[], options: Parameters<typeof openStudio>[0] = {}) {
  const { asked, runAuthor } = scriptedAuthor(...steps)
  const opened = openStudio({ ...options, runAuthor })
  const events: StudioStreamEvent[] = []
  let requests = 0
  const ask = (projectId: string, more: Partial<GenerationRequest> = {}) =>
    opened.studio.generate(
      { requestId: `request-${++requests}`, projectId, instruction: 'Design a shop', ...more },
      event => void events.push(event),
    )
  /** The course of a turn in short: kinds, phases and stages. */
  const course = () =>
    events.flatMap(event => {
      if (event.type === 'workspace-status') return event.phase
      return 'stage' in event ? `error ${event.stage}` : event.type.replace('workspace-', '')
    })
  return { ...opened, asked, ask, events, course }
}

describe('a founder’s turn', () => {
  test('ends with a checkpoint, an answer and its receipt', async () => {
    const { ask, asked, course, store, studio } = openTurns([
      {
        files: {
          ...HOME,
          'pages.json': '{"pages":[{"id":"shop","name":"Shop","screens":["screens/Home.tsx"]}]}',
        },
      },
    ])
    const { id } = store.createSet('Shop')
    expect(await ask(id)).toEqual({ ok: true, pageId: 'screen-home' })
    expect(course()).toEqual([
      'accepted',
      'planning',
      'editing',
      'planning',
      'previewing',
      'checkpointing',
      'done',
    ])
    expect(store.requireSet(id)).toMatchObject({ headCheckpoint: 1, draft: null, reviewStatus: 'unreviewed' })
    expect(studio.conversation(id)).toMatchObject([
      { role: 'user', content: 'Design a shop' },
      {
        role: 'assistant',
        content: 'Done.',
        receipt: {
          changedFiles: ['pages.json', 'screens/Home.tsx'],
          pageIds: ['screen-home'],
          timing: { authorMs: 5 },
        },
      },
    ])
    expect(asked[0]).toMatchObject({ attended: true, allowQuestions: true, reasoningEffort: 'high' })
    expect(asked[0]?.instruction).toMatch(/^Design a shop\n\nStudio fallback .*: mobile, 390 × 844\./)
    const handoff = await studio.prepareBuildHandoff(id, 1)
    expect([handoff.screenshots.length, handoff.screenshotsDark?.length]).toEqual([1, 1])
  })

  test('opens the page that it drew for whoever comes back, and leaves the other projects theirs', async () => {
    const pages = '{"pages":[{"id":"shop","name":"Shop","screens":["screens/Home.tsx"]}]}'
    const { ask, store, studio } = openTurns([{ files: { ...HOME, 'pages.json': pages } }])
    const { id } = store.createSet('Shop')
    studio.setSetting({ activePages: { other: 'screen-menu' } })
    await ask(id)
    const { settings } = await studio.snapshot(id)
    expect(settings.activePages).toEqual({ other: 'screen-menu', [id]: 'screen-home' })
  })

  test('gives the next one what happened since, and the page and elements that the founder means', async () => {
    const { ask, asked, project, store } = openTurns([{ files: HOME }, {}])
    const { id, write } = await project()
    await ask(id)
    write({ 'screens/Cart.tsx': screen('Cart') })
    const selections = [{ screenId: 'screen-home', src: 'screens/Home.tsx:1', tag: 'h1', label: 'Home' }]
    await ask(id, { instruction: 'Larger', pageId: 'screen-home', selections })
    const [, next] = asked
    expect(next?.turnSeed).toMatchObject({ pageIds: ['screen-home'], changedOnDisk: ['screens/Cart.tsx'] })
    expect(next?.history.map(({ content }) => content)).toEqual(['Design a shop', 'Done.'])
    expect(next?.instruction).toContain('- screens/Home.tsx:1 <h1> "Home" on Home')
    expect(next?.instruction).toContain(
      'Quorvane edit scope: the current legacy page contains screens/Home.tsx.',
    )
    expect(store.readConversation(id)[2]?.selections).toEqual(['Home · Home'])
  })

  test('tells the next one what a restored version took back, and nothing where all is as it was left', async () => {
    const pages = (...names: string[]) => ({
      'pages.json': JSON.stringify({
        pages: [{ id: 'a', name: 'A', screens: names.map(name => `screens/${name}.tsx`) }],
      }),
    })
    const { ask, asked, store, studio } = openTurns([
      { files: { ...HOME, ...pages('Home') } },
      { files: { ...NEW, 'screens/Cart.tsx': screen('Cart'), ...pages('Home', 'Cart') } },
      {},
      {},
    ])
    const { id } = store.createSet('Shop')
    await ask(id)
    await ask(id)
    expect(studio.restoreProject(id, 1)).toEqual({ ok: true })
    await ask(id)
    await ask(id)
    const undone = ['pages.json', 'screens/Cart.tsx (removed)', 'screens/Home.tsx']
    expect(asked[2]?.turnSeed).toEqual({
      changedPaths: undone,
      changedOnDisk: undone,
      pageIds: ['screen-home'],
      lastReviewStatus: 'unreviewed',
      lastReviewSummary: null,
    })
    expect(asked[3]?.turnSeed).not.toHaveProperty('changedOnDisk')
  })

  test('tells each designer all that others changed since its own last turn', async () => {
    const cart = { 'screens/Cart.tsx': screen('Cart') }
    const { ask, asked, store } = openTurns([{ files: HOME }, { files: NEW }, { files: cart }, {}, {}])
    const { id } = store.createSet('Shop')
    const other = { model: 'codex:gpt-6.2-sol' }
    for (const more of [{}, other, other, {}, other]) await ask(id, more)
    expect(asked.map(({ turnSeed }) => turnSeed?.changedOnDisk)).toEqual([
      undefined,
      undefined,
      undefined,
      ['screens/Cart.tsx', 'screens/Home.tsx'],
      undefined,
    ])
  })

  test('tells a designer that the founder changed what the company says of its designs', async () => {
    const { ask, asked, store } = openTurns([{ files: HOME }, {}, {}])
    const { id } = store.createSet('Shop')
    const company = (markdown: string) => ({
      companyDesignContext: { workspaceSlug: 'acme', documentId: 'design', revision: markdown, markdown },
    })
    await ask(id, company('Round buttons'))
    await ask(id, company('Square buttons'))
    await ask(id, company('Square buttons'))
    expect(asked.map(({ turnSeed }) => turnSeed?.changedOnDisk)).toEqual([
      undefined,
      ['.quorvane/context/DESIGN.md'],
      undefined,
    ])
  })

  test('tells of no change where an earlier version didn’t note what the company said', async () => {
    const { ask, asked, store } = openTurns([{ files: HOME }, {}])
    const { id } = store.createSet('Shop')
    await ask(id)
    const noted = store.contextPath(id, 'last-turns.json')
    const isText = (path: string) => path.startsWith('.quorvane/context/')
    const older = JSON.parse(readFileSync(noted, 'utf8'), (key, value) => (isText(key) ? undefined : value))
    writeFileSync(noted, JSON.stringify(older))
    await ask(id)
    expect(asked[1]!.turnSeed).not.toHaveProperty('changedOnDisk')
  })

  test('that is tried again is given what the founder sent with the words', async () => {
    const { ask, asked, project, store } = openTurns([{}, {}])
    const { id } = await project({ ...HOME, 'screens/Cart.tsx': screen('Cart') })
    const pick = (name: string) => ({ screenId: `screen-${name}`, src: null, tag: 'screen', label: name })
    const attachments = [
      { name: 'tea.png', mediaType: 'image/png', dataUrl: PIXEL },
      { name: 'rules.md', mediaType: 'text/markdown', dataUrl: `data:text/markdown;base64,${btoa('Calm')}` },
    ]
    await ask(id, { attachments, selections: [pick('home'), pick('cart')] })
    rmSync(store.workspacePath(id, 'screens/Cart.tsx'))
    expect(await ask(id, { again: store.readConversation(id)[0]!.id })).toEqual({ ok: true })
    const given = ({ attachments, documents }: (typeof asked)[number]) => ({
      images: attachments?.map(({ name, imageDataUrl }) => [name, imageDataUrl]),
      documents: documents?.map(({ name, bytes }) => [name, `${Buffer.from(bytes)}`]),
    })
    expect(given(asked[1]!)).toEqual({ images: [['tea.png', PIXEL]], documents: [['rules.md', 'Calm']] })
    expect(given(asked[0]!)).toEqual(given(asked[1]!))
    expect(asked[1]!.instruction).toMatch(/screens\/Home\.tsx, the whole Home screen\n\n/)
  })

  test('hears on which screen the founder said it, also when it is tried again from another one', async () => {
    const { ask, asked, project, store } = openTurns([{}, {}])
    const { id } = await project({ ...HOME, 'screens/Cart.tsx': screen('Cart') })
    await ask(id, { activeScreenId: 'screen-cart' })
    await ask(id, { activeScreenId: 'screen-home', again: store.readConversation(id)[0]!.id })
    const heard = asked.map(({ instruction }) => /clicked (\S+)/.exec(instruction)?.[1])
    expect(heard).toEqual(['screens/Cart.tsx', 'screens/Cart.tsx'])
  })

  test('keeps what came with the words until they are carried out', async () => {
    const questions = { title: 'Tone', questions: [{ id: 'a', label: 'Which?', kind: 'text' as const }] }
    const { ask, asked, project, store } = openTurns([
      { questions },
      {
        during() {
          throw new Error('The connection broke.')
        },
      },
      { message: 'Shall I?' },
      { files: NEW },
      {},
    ])
    const { id } = await project(HOME)
    const rules = (text: string) => ({
      name: 'rules.md',
      mediaType: 'text/markdown',
      dataUrl: `data:text/markdown;base64,${btoa(text)}`,
    })
    const tea = { name: 'tea.png', mediaType: 'image/png', dataUrl: PIXEL }
    await ask(id, { attachments: [tea, rules('Calm')] })
    await ask(id, { instruction: 'The first', attachments: [rules('Bold')] })
    await ask(id, { instruction: 'The first', again: store.readConversation(id)[2]!.id })
    await ask(id, { instruction: 'Yes' })
    await ask(id, { instruction: 'Now a cart' })
    const given = asked.map(({ attachments, documents }) => [
      ...(attachments ?? []).map(({ name }) => name),
      ...(documents ?? []).map(({ name, bytes }) => `${name}: ${Buffer.from(bytes)}`),
    ])
    expect(given).toEqual([
      ['tea.png', 'rules.md: Calm'],
      ['tea.png', 'rules.md: Bold', 'rules-2.md: Calm'],
      ['tea.png', 'rules.md: Bold', 'rules-2.md: Calm'],
      ['tea.png', 'rules.md: Bold', 'rules-2.md: Calm'],
      [],
    ])
    // Which of them counts, their names don't tell.
    expect(asked.map(({ documents }) => documents?.map(({ isEarlier = false }) => isEarlier))).toEqual([
      [false],
      [false, true],
      [false, true],
      [true, true],
      [],
    ])
    const notes = asked.slice(0, 2).map(({ attachments }) => attachments![0]!.note)
    expect(notes).toEqual([
      expect.stringContaining('this design turn'),
      expect.stringContaining('earlier message'),
    ])
    // Each stands where it was sent.
    const founders = store.readConversation(id).filter(({ role }) => role === 'user')
    expect(founders.map(({ attachments = [] }) => attachments.length)).toEqual([1, 0, 0, 0, 0])
  })

  test('is given a file once that the founder attaches again', async () => {
    const { ask, asked, project } = openTurns([{ message: 'Which?' }, {}])
    const { id } = await project(HOME)
    const attachments = [
      { name: 'tea.png', mediaType: 'image/png', dataUrl: PIXEL },
      { name: 'rules.md', mediaType: 'text/markdown', dataUrl: `data:text/markdown;base64,${btoa('Calm')}` },
    ]
    for (const instruction of ['A shop', 'As these say']) await ask(id, { instruction, attachments })
    expect(asked[1]!.documents?.map(({ name }) => name)).toEqual(['rules.md'])
    expect(asked[1]!.attachments?.map(({ name }) => name)).toEqual(['tea.png'])
  })

  test('leaves a screen the name that the founder gives it meanwhile, and its versions theirs', async () => {
    const { ask, id, studio, set } = await openProject([
      { files: NEW, during: () => studio.renamePage(id, 'screen-home', 'Welcome') },
      { files: { 'screens/Cart.tsx': screen('Cart') } },
    ])
    await ask(id, { instruction: 'Newer' })
    await ask(id, { instruction: 'And a cart' })
    expect(set().screens.map(({ name }) => name)).toEqual(['Cart', 'Welcome'])
    const home = studio.versions(id, 'screen-home')
    expect(home.map(({ instruction }) => instruction)).toEqual(['Design a shop', 'Newer'])
  })

  test('may end in questions, which leave the project as it was', async () => {
    const questions = { title: 'Tone', questions: [{ id: 'a', label: 'Which?', kind: 'text' as const }] }
    const { ask, asked, course, set, id } = await openProject([{ questions, message: '' }, {}])
    const before = set().draft
    expect(await ask(id)).toEqual({ ok: true, questions: true })
    expect(course().at(-1)).toBe('questions')
    expect([set().draft, set().headCheckpoint]).toEqual([before, 1])
    await ask(id, { instruction: 'Calm' })
    expect(asked[1]?.history.at(-1)?.content).toContain('Questions sent: "Tone"')
  })

  test('mends what does not render, once', async () => {
    const { ask, asked, course, id, set } = await openProject([{ files: NEW }, { files: HOME }], {
      execute: newFails,
    })
    expect(await ask(id)).toEqual({ ok: true })
    expect(course()).toEqual(expect.arrayContaining(['repairing', 'done']))
    expect(asked[1]?.instruction).toContain(`1. screen-home: ${FAILS.reason}`)
    expect(asked[1]).not.toHaveProperty('allowQuestions')
    expect(set().headCheckpoint).toBe(2)
  })

  test('has the author mend every file that doesn’t build at once', async () => {
    const broken = 'export default () => <p>'
    const { ask, asked, store } = openTurns([
      { files: { 'screens/Home.tsx': broken, 'screens/Cart.tsx': broken, 'screens/Tea.tsx': screen('Tea') } },
      { files: { ...HOME, 'screens/Cart.tsx': screen('Cart') } },
    ])
    expect(await ask(store.createSet('Shop').id)).toEqual({ ok: true })
    expect(asked[1]!.instruction).toMatch(/\n2\. screens\/Cart\.tsx:1:\d+ .*\n3\. screens\/Home\.tsx:1:\d+ /)
  })

  test('keeps its work as a draft when it stays broken', async () => {
    const { ask, id, set, studio, asked } = await openProject([{ files: NEW }], { execute: newFails })
    expect(await ask(id)).toEqual({
      ok: false,
      error: 'mechanical_validation',
      message: `screen-home: ${FAILS.reason}\nscreen-home: console error: Uncaught Error: new`,
    })
    expect(asked).toHaveLength(2)
    expect(set()).toMatchObject({
      headCheckpoint: 1,
      draft: { status: 'recoverable', lastErrorStage: 'mechanical_validation' },
    })
    expect(studio.conversation(id).at(-1)).toMatchObject({
      content: 'I couldn’t finish updating the design. Your work is saved as a draft. Retry to continue.',
      failure: { stage: 'mechanical_validation' },
    })
    await ask(id)
    expect(asked[2]?.history.at(-1)?.content).toContain('Uncaught Error: new')
  })

  test('can be tried again later where the disk was too full to note how it ended', async () => {
    const fillDisk = () => {
      const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
      for (const write of ['appendConversation', 'withProjectManifestLock'] as const)
        vi.spyOn(store, write).mockImplementation(() => {
          throw full
        })
    }
    const { ask, id, store, studio } = await openProject([{ files: NEW, during: fillDisk }])
    expect(await ask(id)).toMatchObject({ message: expect.stringMatching(/^The disk is full/) })
    vi.restoreAllMocks()
    const draft = { status: 'recoverable', instruction: 'Design a shop' }
    expect((await studio.snapshot()).projects).toMatchObject([{ draft }])
  })

  test('is not taken with a usage that can’t be', async () => {
    const { ask, id } = await openProject([{ files: NEW, inputTokens: -1 }])
    expect(await ask(id)).toEqual({
      ok: false,
      error: 'creator',
      message: 'Workspace loop received invalid usage',
    })
  })

  test('calls a new screen by its own name, whatever the founder called a deleted one', async () => {
    const cart = { 'screens/Cart.tsx': screen('Cart') }
    const names = () => set().screens.map(({ name }) => name)
    const { ask, id, set, studio } = await openProject([
      { files: cart },
      { files: NEW, during: () => studio.renamePage(id, 'screen-cart', 'Basket') },
      {
        during: ({ workspaceRoot }) => rmSync(`${workspaceRoot}/screens/Cart.tsx`),
        changedPaths: ['screens/Cart.tsx'],
      },
      { files: cart },
      { files: HOME },
    ])
    await ask(id)
    await ask(id)
    expect(names()).toEqual(['Basket', 'Home'])
    await ask(id)
    expect(names()).toEqual(['Home'])
    await ask(id)
    await ask(id)
    expect(names()).toEqual(['Cart', 'Home'])
    studio.restoreProject(id, 3)
    expect(names()).toEqual(['Basket', 'Home'])
  })

  test.each([
    ['an empty project', {}],
    ['a project whose screens are broken', HOME],
  ])('in words alone is an answer, also in %s', async (_, files) => {
    const { ask, asked, project, studio } = openTurns([{ message: 'Thanks to you.' }], {
      execute: () => FAILS,
    })
    const { id, set } = await project(files)
    const before = set()
    expect(await ask(id, { instruction: 'Thanks a lot' })).toEqual({ ok: true })
    expect(studio.conversation(id).at(-1)).toMatchObject({ content: 'Thanks to you.' })
    expect([asked.length, set().headCheckpoint, set().draft]).toEqual([1, before.headCheckpoint, null])
  })

  test('is held to a theme only for what it changes', async () => {
    const old = (text: string, more = '', color = '#123456') =>
      `export default () => <h1 style={{ color: '${color}', fontSize: 20 }}>${text}${more}</h1>`
    const { ask, asked, id, studio, write, workspace } = await openProject([
      { files: { 'screens/Home.tsx': old('Tea', '', '#0a7a3c') } },
      { files: { 'screens/Home.tsx': old('Tea', "<b style={{ color: '#654321' }}>New</b>") } },
      { files: { 'screens/Home.tsx': old('Tea', "<b style={{ color: 'var(--color-accent)' }}>New</b>") } },
    ])
    write({ 'screens/Home.tsx': old('Home'), 'screens/Cart.tsx': old('Cart') })
    workspace.workspaceStore.beginDraft(id, 'Own looks')
    workspace.workspaceStore.markDraftRecoverable(id, 'test')
    await studio.keepDraft(id)
    workspace.themeAuthority.stageProposal(themeProposal('a'))
    studio.applyProposed('a')
    expect(await studio.screensOffTheme(id)).toEqual(['Cart', 'Home'])
    expect(await ask(id)).toEqual({ ok: true })
    expect(asked).toHaveLength(1)
    expect(asked[0]?.tokenContextPacket).toContain('unless it replaces a literal one')
    expect(await ask(id)).toEqual({ ok: true })
    expect(asked).toHaveLength(3)
    expect(asked[2]?.instruction.match(/\[literal-[a-z-]+\]/g)).toEqual(['[literal-color]'])
  })

  test('that breaks a screen makes it none that never followed the theme', async () => {
    const home = (color: string) => `export default () => <h1 style={{ color: '${color}' }}>Home</h1>`
    const { project, studio, workspace } = openTurns([])
    const { id, write } = await project({ 'screens/Home.tsx': home('var(--color-accent)') })
    workspace.themeAuthority.stageProposal(themeProposal('a'))
    studio.applyProposed('a')
    write({ 'screens/Home.tsx': home('#123456'), 'screens/Cart.tsx': home('#123456') })
    expect(await studio.screensOffTheme(id)).toEqual([])
  })

  test('carries pictures under the type that was decided, and documents by their names', async () => {
    const { ask, asked, id, studio } = await openProject([{}, {}])
    const photo = { name: 'a/photo.png', mediaType: '', dataUrl: PIXEL.replace('image/png', 'text/html') }
    const brief = { name: 'notes.md', mediaType: '', dataUrl: `data:text/plain;base64,${btoa('# Notes')}` }
    expect(await ask(id, { instruction: ' ', attachments: [photo, brief] })).toEqual({ ok: true })
    expect(asked[0]?.instruction).toContain('Use the attached image references to improve this design.')
    expect(asked[0]?.attachments).toMatchObject([
      { name: 'photo.png', path: 'inline/image-1', mediaType: 'image/png', imageDataUrl: PIXEL },
    ])
    expect(asked[0]?.documents?.map(({ name }) => name)).toEqual(['notes.md'])
    const [image] = studio.conversation(id)[0]!.attachments!
    expect(studio.conversationImage(id, image!.sha256)).toBe(PIXEL)
  })
})

async function openProject(steps: AuthorStep[], options: Parameters<typeof openStudio>[0] = {}) {
  const opened = openTurns(steps, options)
  return { ...opened, ...(await opened.project(HOME)) }
}

test.each<[string, Partial<GenerationRequest>, string]>([
  ['a model that is no more', { model: 'claude-code:claude-sonnet-5' }, 'model_not_native'],
  ['an effort that it lacks', { reasoningEffort: 'ultra' }, 'invalid_reasoning_effort'],
  ['no words', { instruction: ' ' }, 'instruction_required'],
  ['a page that is gone', { pageId: 'screen-none' }, 'page_not_found'],
  [
    'an element of a screen that is gone',
    { selections: [{ screenId: 'screen-none', src: null, tag: 'screen', label: 'x' }] },
    'invalid_selection',
  ],
  [
    'a file that nobody reads',
    { attachments: [{ name: 'a.zip', mediaType: 'application/zip', dataUrl: 'data:a/b;base64,AAAA' }] },
    'attachment_unsupported',
  ],
  ['another project', { projectId: 'set-none' }, 'project_not_found'],
])('%s is refused before anything is stored', async (_, more, error) => {
  const { ask, events, id, studio } = await openProject([])
  expect(await ask(id, more)).toMatchObject({ ok: false, error })
  expect([events, studio.conversation(id)]).toEqual([[], []])
})

describe('a cancelled turn', () => {
  test.each(['author', 'render'])('in the %s ends as stopped, with its work kept', async place => {
    let cancel = () => {}
    const { ask, asked, course, id, set, studio } = await openProject(
      [{ files: { 'screens/New.tsx': screen('New') }, during: () => place === 'author' && cancel() }, {}],
      {
        execute() {
          if (place === 'render') cancel()
          return {}
        },
      },
    )
    cancel = () => void studio.cancelGeneration('request-1')
    expect(await ask(id)).toEqual({
      ok: false,
      error: 'cancelled',
      message: 'Generation cancelled by user.',
    })
    expect(course().at(-1)).toBe('error cancelled')
    expect(set()).toMatchObject({
      headCheckpoint: 1,
      draft: { status: 'recoverable', lastErrorStage: 'cancelled' },
    })
    expect(studio.conversation(id).at(-1)?.content).toBe('The update was stopped. Retry to continue.')
    expect(studio.cancelGeneration('request-1')).toBe(false)
    cancel = () => {}
    await ask(id)
    expect(asked.at(-1)?.turnSeed?.pageIds).toContain('screen-home')
  })

  test.each([true, false])('holds on only for a founder who steers: %s', async steers => {
    let cancel = () => {}
    const { ask, asked, id, studio } = await openProject([{ during: () => cancel() }, {}])
    cancel = () => void studio.cancelGeneration('request-1')
    await ask(id)
    await ask(id, { steers })
    const told = asked.at(-1)!.history.at(-1)!.content
    expect(told.includes('asked for until then still holds')).toBe(steers)
  })

  test('waits for the one before it, and one that waits leaves no trace', async () => {
    let finish = () => {}
    const working = new Promise<void>(done => {
      finish = done
    })
    const { ask, asked, events, id, studio } = await openProject([{ during: () => working }, {}])
    const first = ask(id)
    await expect.poll(() => asked).toHaveLength(1)
    const second = ask(id, { instruction: 'Second' })
    const third = ask(id, { instruction: 'Third' })
    studio.cancelGeneration('request-2')
    expect(await second).toMatchObject({ ok: false, error: 'cancelled' })
    expect(events.filter(event => 'requestId' in event && event.requestId === 'request-2')).toMatchObject([
      { type: 'workspace-status', note: 'Waiting for the design work already under way in this project' },
      { type: 'workspace-error', stage: 'cancelled' },
    ])
    expect([asked.length, studio.conversation(id).length]).toEqual([1, 1])
    finish()
    expect(await first).toEqual({ ok: true })
    expect(await third).toEqual({ ok: true })
    expect(studio.conversation(id).map(({ content }) => content)).toEqual([
      'Design a shop',
      'Done.',
      'Third',
      'Done.',
    ])
  })

  test('comes with the end of the application, which waits until it has settled and tells why', async () => {
    const { ask, asked, events, id, studio } = await openProject([
      {
        during: ({ signal }) =>
          new Promise(done => signal?.addEventListener('abort', () => setTimeout(done, 20))),
      },
    ])
    const turn = ask(id)
    await expect.poll(() => asked).toHaveLength(1)
    expect(studio.isBusy()).toBe(true)
    await studio.stop()
    expect(studio.isBusy()).toBe(false)
    expect(await turn).toMatchObject({ error: 'cancelled' })
    expect(events.at(-1)).toMatchObject({ stage: 'cancelled', message: CUT_OFF })
  })
})

describe('a turn that nobody attends', () => {
  const review = (status: 'pass' | 'needs_changes') => ({
    status,
    summary: `It is ${status}.`,
    findings:
      status === 'pass'
        ? []
        : [
            {
              severity: 'blocking' as const,
              dimension: 'hierarchy' as const,
              screenId: null,
              evidence: 'Flat',
              repair: 'Lift it',
            },
          ],
  })
  const unattended = { initiativeVisualRefinement: true } as Partial<GenerationRequest>

  test.each([
    ['passes', [{ nativeReview: review('pass') }], 'passed', 1],
    [
      'is repaired once',
      [{ nativeReview: review('needs_changes') }, { nativeReview: review('pass') }],
      'passed',
      2,
    ],
    [
      'still needs changes after its repair',
      [{ nativeReview: review('needs_changes') }, { nativeReview: review('needs_changes') }],
      'needs_review',
      2,
    ],
    [
      'is not reviewed after its repair',
      [{ nativeReview: review('needs_changes') }, {}],
      'review_unavailable',
      2,
    ],
  ])('%s', async (_, steps: AuthorStep[], reviewStatus, turns) => {
    const { ask, asked, id, set } = await openProject(steps)
    expect(await ask(id, unattended)).toEqual({ ok: true })
    expect(set()).toMatchObject({ headCheckpoint: 2, reviewStatus })
    expect(asked).toHaveLength(turns)
    expect(asked[0]).not.toHaveProperty('allowQuestions')
    if (turns > 1) expect(asked[1]?.instruction).toContain('1. [hierarchy] whole set\nEvidence: Flat')
  })

  test('has failed when it ends in questions', async () => {
    const questions = { title: 'Tone', questions: [{ id: 'a', label: 'Which?', kind: 'text' as const }] }
    const { ask, id, set } = await openProject([{ questions }])
    expect(await ask(id, unattended)).toMatchObject({ ok: false, error: 'creator' })
    expect(set().draft).toMatchObject({ status: 'recoverable' })
  })
})

describe('the author is told', () => {
  test('the theme by its names, and the company’s own documents', async () => {
    const { ask, asked, id, workspace, studio } = await openProject([{}, {}])
    await ask(id)
    expect(asked[0]?.tokenContextPacket).toMatch(/^# No theme yet\n/)
    expect(asked[0]?.contextPacket).toMatch(/^# Design\n/)
    workspace.themeAuthority.stageProposal(themeProposal('a'))
    studio.applyProposed('a')
    const company = { workspaceSlug: 'acme', markdown: '# Company', documentId: 'd', revision: 'r' }
    await ask(id, { companyDesignContext: company, companyContext: { ...company, markdown: 'We sell tea.' } })
    expect(asked[1]?.tokenContextPacket).toContain('- `--color-accent`\n')
    expect(asked[1]?.tokenContextPacket).toContain('- `.text-body`\n')
    expect(asked[1]?.tokenContextPacket).toContain('not even at the founder’s wish')
    expect(asked[1]?.contextPacket).toBe('We sell tea.\n\n# Company')
  })

  test('nothing of another workspace', async () => {
    const { ask, asked, course, id, set } = await openProject([])
    const foreign = { workspaceSlug: 'other', markdown: '', documentId: 'd', revision: 'r' }
    expect(await ask(id, { companyDesignContext: foreign })).toEqual({
      ok: false,
      error: 'context_unavailable',
      message: 'The Company design document does not match this workspace.',
    })
    expect(course()).toEqual(['accepted', 'planning', 'error context'])
    expect([asked, set().draft]).toEqual([[], null])
  })

  test('to keep a product’s own styles when it recreates the product, whose theme is then read', async () => {
    const { ask, asked, id, runs, set } = await openProject([{ files: { 'lib/theme.css': ':root{}' } }], {
      execute: () => ({
        checks: {
          findings: [{ rule: 'hit-target', severity: 'blocking', selector: 'a', text: '', detail: 'small' }],
          inventory: {} as never,
          counts: {} as never,
          truncated: false,
        },
      }),
    })
    expect(await ask(id, { mode: 'code-import' })).toEqual({ ok: true })
    expect(asked[0]).toMatchObject({ codeImport: true })
    expect(asked[0]?.tokenContextPacket).toMatch(/^# The product's own styles\n/)
    expect(set().origin).toBe('code')
    await expect.poll(() => runs[0]?.asked).toMatchObject({ setId: id, files: [{ rel: 'lib/theme.css' }] })
  })
})

test('the context receipt stands beside the project', async () => {
  const { ask, id, store } = await openProject([])
  await ask(id)
  expect(existsSync(store.contextPath(id, 'receipt.json'))).toBe(true)
})
