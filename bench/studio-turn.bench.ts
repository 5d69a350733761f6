// Our own share of a design turn, everything but the author, in projects of different size; and the canvas after an edit.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import {
  createStudioHandlers,
  createThemeAuthority,
  executePreviewDocumentOn,
  rememberPreviews,
  StudioStore,
  type StudioWorkspace,
  WorkspaceStore,
} from '@quorvane/studio'
import { build } from 'esbuild'
import { openTestApplication } from '../packages/desktop-platform/testing.ts'
import { writeFiles } from '../packages/studio/workspace/testing/project.ts'
import { offscreenPreviewSurfaces } from '../src/main/studio/preview-surfaces.ts'

/**
 * Measures the studio's time for a design turn without the author's, in projects of 1, 8 and 40
 * screens, and the time to read the live page after an edit. One test application and one preview
 * executor serve all sizes. For each size, measureProject sets up handlers whose author merely
 * applies a prepared edit, then sets the turns against two renders and the page reads against a
 * plain esbuild build. The median turn that it returns lets measure compare the largest project
 * with the smallest.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void

const SIZES = [1, 8, 40]
const ROUNDS = 5
/**
 * Leaves its input in order; five values give index 2.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/**
 * The name becomes a function name in the source, so it has to be a valid identifier. Changing the
 * words is enough to give a screen new contents.
 */
const screen = (name: string, words: string) => `import { Check } from 'lucide-react'
import '../lib/theme.css'
export default function ${name}() {
  return <main><h1>${name}</h1><p>${words}</p><ul>{Array.from({ length: 12 }, (_, row) =>
    <li key={row}><Check size={16} /> Order {row}</li>)}</ul></main>
}`
const THEME = `main { font: 16px/1.5 system-ui; padding: 64px 16px; color: #222; background: #fff; min-height: 100vh }
[data-theme='dark'] main { color: #eee; background: #111 }`

const timed = async (work: () => Promise<unknown>) => {
  const started = performance.now()
  await work()
  return performance.now() - started
}

/** What the machine needs just now for one screen without us: esbuild alone. */
const plainBuild = (workspaceRoot: string, screen: string) =>
  build({
    stdin: {
      contents: `import { createRoot } from 'react-dom/client'
        import Screen from './screens/${screen}.tsx'
        createRoot(document.body).render(<Screen />)`,
      loader: 'tsx',
      resolveDir: workspaceRoot,
    },
    nodePaths: [path.resolve('node_modules')],
    outdir: '/out',
    bundle: true,
    write: false,
    minify: true,
    jsx: 'automatic',
  })

export default async function measure(report: Report) {
  const none = () => new Response('none', { status: 404 })
  const application = await openTestApplication({ app: none, studio: none })
  const surfaces = offscreenPreviewSurfaces(application.platform.offscreen)
  const execute = rememberPreviews(executePreviewDocumentOn(surfaces))
  const shares: number[] = []
  try {
    // The sizes run one after another, so they do not compete for the machine, and the shares keep
    // the order of SIZES: the first is for 1 screen, the last for 40.
    for (const size of SIZES) shares.push(await measureProject(size, execute, report))
  } finally {
    await application.close()
  }
  report({
    name: 'one changed screen of 40 / the only screen',
    value: `${(shares.at(-1)! / shares[0]!).toFixed(2)} ×`,
    aim: '≤ 1.5 ×',
  })
}

async function measureProject(
  size: number,
  execute: StudioWorkspace['host']['execute'],
  report: Report,
): Promise<number> {
  const folder = mkdtempSync(path.join(tmpdir(), 'bench-'))
  const store = new WorkspaceStore(folder)
  const studioStore = new StudioStore(folder)
  const names = Array.from({ length: size }, (_, index) => `Screen${index + 1}`)
  // The channel between turn and the author: turn puts the next edit here, and runAuthor applies
  // it to the tree and leaves its duration in authorMs. Only one turn may run at a time, since
  // both variables are shared.
  let edit = (_tree: string) => {}
  let authorMs = 0
  const studio = createStudioHandlers({
    workspace: {
      workspaceSlug: 'acme',
      isCurrent: () => true,
      workspaceStore: store,
      studioStore,
      themeAuthority: createThemeAuthority({
        store: studioStore,
        now: () => '',
        randomId: () => '',
        relyOnStoredTheme: () => false,
      }),
      // The parts that these turns are not meant to use throw or reject, so a call to one shows up
      // as an error instead of adding unnoticed work.
      compileTheme: () => {
        throw new Error('There is no theme.')
      },
      host: {
        execute,
        resources: {
          canvasHarnessPath: 'resources/studio/quorvane-canvas.js',
          designTemplatesPath: 'resources/tessaloom/templates',
        },
        codebases: () => {
          throw new Error('There are no codebases.')
        },
      },
    },
    extraction: {
      listReferences: () => [],
      extract: () => Promise.reject(),
      extractFromImportedDesign: () => Promise.reject(),
      change: () => Promise.reject(),
      stop: () => {},
    },
    readyModel: () => Promise.reject(),
    // Stands in for the model: it writes the prepared edit and reports no tokens, calls or cost.
    async runAuthor({ workspaceRoot }) {
      const started = performance.now()
      edit(workspaceRoot)
      authorMs = performance.now() - started
      const timing = { authorMs, apiCalls: 0, renders: 0, boards: 0, headMs: 0, midMs: 0, tailMs: 0 }
      return {
        message: 'Done.',
        changedPaths: [],
        inputTokens: 0,
        outputTokens: 0,
        costCents: 0,
        warnings: [],
        timing,
      }
    },
  })
  try {
    const { id } = store.createSet('Shop', 'acme')
    const tree = store.workspacePath(id)
    // Returns the whole duration less the author's part: 480 ms with an edit of 5 ms counts as
    // 475. A turn that fails throws, because a quick failure would otherwise pass for a quick
    // turn.
    const turn = async (change: (tree: string) => void) => {
      edit = change
      const started = performance.now()
      const result = await studio.generate({ requestId: `${size}`, projectId: id, instruction: 'Go on' })
      if (!result.ok) throw new Error(result.message)
      return performance.now() - started - authorMs
    }
    // The first turn writes the whole project, so it is reported by itself and stays out of the
    // median of the later turns.
    const first = await turn(tree =>
      writeFiles(tree, {
        'lib/theme.css': THEME,
        'pages.json': JSON.stringify({
          pages: [{ id: 'all', name: 'All', screens: names.map(name => `screens/${name}.tsx`) }],
        }),
        ...Object.fromEntries(names.map(name => [`screens/${name}.tsx`, screen(name, 'First')])),
      }),
    )
    // Writes to the tree directly, so it serves both as the author's edit within a turn and as an
    // edit made outside one.
    const editFirst = (words: string) =>
      writeFileSync(path.join(tree, 'screens/Screen1.tsx'), screen('Screen1', words))
    const turns: number[] = []
    const renders: number[] = []
    const documents: number[] = []
    const builds: number[] = []
    const readPage = () => studio.readPage(id, 'board:all')
    // An untimed first read, so that the rounds measure reading after an edit and not the first
    // read of the page.
    await readPage()
    for (let round = 0; round < ROUNDS; round++) {
      turns.push(await turn(() => editFirst(`Turn ${round}`)))
      // The comment at the end makes the text differ in each round and from the page as read, so
      // the executor does not meet a document that it has already rendered.
      const document = `${await studio.readPage(id, 'screen-screen1')}<!-- ${round} -->`
      const look = { document, sourcePath: '', workspaceRoot: tree, viewport: { width: 390, height: 844 } }
      // Two renders in a row, the second in dark mode, are the measure for a turn that changes one
      // screen.
      renders.push(
        await timed(async () => {
          await execute({ ...look, vision: true })
          await execute({ ...look, vision: true, colorMode: 'dark' })
        }),
      )
      // Edits the screen again so that the coming page read has something new to take in. The
      // plain build takes the last screen, which is the edited one only in a project of one.
      editFirst(`Edit ${round}`)
      builds.push(await timed(() => plainBuild(tree, names.at(-1)!)))
      documents.push(await timed(readPage))
    }
    const share = median(turns)
    // Divides one median by the other, so 130 ms of ours against 100 ms bare reads '1.30 ×'.
    const ratio = (ours: number[], bare: number[]) => `${(median(ours) / median(bare)).toFixed(2)} ×`
    const of = `${size} screen${size > 1 ? 's' : ''}`
    report({ name: `${of}: our share of the first turn`, value: `${first.toFixed(0)} ms` })
    report({
      name: `${of}: a turn that changes one / its two renders`,
      value: `${ratio(turns, renders)} (${share.toFixed(0)} ms)`,
      aim: '≤ 1.3 ×',
    })
    report({
      name: `${of}: the live page after an edit / esbuild alone`,
      value: `${ratio(documents, builds)} (${median(documents).toFixed(0)} ms)`,
      aim: '≤ 1.5 ×, 100 ms on an idle machine',
    })
    return share
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
