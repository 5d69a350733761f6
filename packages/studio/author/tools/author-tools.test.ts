import { readFileSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { WorkspaceBundleError } from '../../bundle/bundle-error.ts'
import type { PreviewResult } from '../../preview/preview.ts'
import { temporaryFolder, writeFiles } from '../../workspace/testing/project.ts'
import { snapshotWorkspace } from '../../workspace/tree/snapshot.ts'
import type { CreatorEvent, CreatorInput, NativeCreatorDeps } from '../creator.ts'
import type { AuthorRuntime } from '../runtime.ts'
import { createAuthorTools } from './author-tools.ts'

const PNG = Buffer.from('\x89PNG\r\n\x1a\nrest', 'latin1')
const PICTURE = `data:image/png;base64,${PNG.toString('base64')}`
const MIB = 1024 * 1024

const rendered: PreviewResult = {
  ok: true,
  sourcePath: 'screens/Home.tsx',
  document: '<html>',
  tokenErrors: [],
  screenshot: PICTURE,
  domOutline: 'main',
  consoleErrors: [],
  assetErrors: [],
  metrics: { nodes: 1, width: 390, height: 844, loadMs: 1 },
}

const PAGES = {
  pages: [
    { id: 'shop', name: 'Shop', screens: ['screens/Home.tsx', 'screens/Cart.tsx'] },
    { id: 'help', name: 'Help', screens: ['screens/Help.tsx'] },
    { id: 'blank', name: 'Blank', screens: [] },
  ],
}
const TREE = {
  'pages.json': JSON.stringify(PAGES),
  'screens/Home.tsx': '1',
  'screens/Cart.tsx': '1',
  'screens/Help.tsx': '1',
  'lib/theme.css': '1',
}

function offer(input: Partial<CreatorInput> = {}, deps: Partial<NativeCreatorDeps> = {}) {
  const root = temporaryFolder()
  writeFiles(root, TREE)
  const events: CreatorEvent[] = []
  const author = createAuthorTools(
    input as CreatorInput,
    {
      runtime: {} as AuthorRuntime,
      onEvent: event => events.push(event),
      preview: async () => rendered,
      previewBoard: async ({ pageId }) => ({
        ok: true,
        errors: [],
        pageId,
        width: 1,
        height: 1,
        scale: 1,
        screenIds: [],
        screenshot: PICTURE,
      }),
      ...deps,
    },
    root,
    snapshotWorkspace(root, 'editable'),
  )
  return {
    ...author,
    root,
    events,
    names: author.tools.map(({ name }) => name),
    write: (files: Record<string, string | Buffer>) => writeFiles(root, files),
    // biome-ignore lint/suspicious/noExplicitAny: tests look into each tool's own answer.
    call: (name: string, given: unknown = {}): Promise<any> =>
      author.tools.find(tool => tool.name === name)!.invoke(given),
  }
}

test('offers tools by what the run is', () => {
  const design = [
    'copy_repository_asset',
    'delete_workspace',
    'render_workspace',
    'render_board',
    'list_reference_images',
    'read_attached_image',
    'submit_review',
    'read_reference_image',
  ]
  expect(offer().names).toEqual(design)
  const attended = design.filter(name => name !== 'submit_review')
  expect(offer({ attended: true, allowQuestions: true }).names).toEqual([...attended, 'ask_founder'])
  expect(offer({}, { task: { prompt: '', guidance: '' } }).names).toEqual([])
})

test('shows a render with its evidence', async () => {
  const { call, events } = offer()
  const actions = [{ type: 'fill', selector: 'input', value: 'a', extra: 1 }]
  const { content } = await call('render_workspace', { path: './screens//Home.tsx', actions })
  expect(content[0]).toEqual({ type: 'image', data: PNG.toString('base64'), mimeType: 'image/png' })
  expect(JSON.parse(content[1].text)).toMatchObject({ ok: true, domOutline: 'main' })
  expect(content[1].text).not.toContain('<html>')
  expect(events).toEqual([{ type: 'preview', sourcePath: 'screens/Home.tsx' }])
})

test.each([
  [{ path: 'a', width: 0 }, 'render dimensions must be positive numbers'],
  [{ path: 'a', height: -1 }, 'render dimensions must be positive numbers'],
  [{ path: 'a', width: '390' }, 'render dimensions must be positive numbers'],
  [{ path: '../a' }, 'path must remain inside the design workspace'],
  [{ path: 'C:\\a' }, 'path must remain inside the design workspace'],
  [{}, 'path must be a string'],
  [{ path: 'a', actions: {} }, 'actions must be an array'],
  [{ path: 'a', actions: [{ type: 'hover', selector: 'a' }] }, 'invalid preview action'],
  [{ path: 'a', actions: [{ type: 'scroll', selector: 'a', y: '3' }] }, 'invalid preview action fields'],
  [{ path: 'a', colorMode: 'auto' }, 'Invalid colorMode'],
])('refuses to render %j', async (given, message) => {
  await expect(offer().call('render_workspace', given)).rejects.toThrow(message)
})

test('names what kept a screen from being rendered', async () => {
  const error = {
    file: 'a.css',
    line: 2,
    column: 3,
    message: 'No.',
    snippet: '',
    rule: 'literal-color',
  } as const
  const { screenshot: _, ...blank } = rendered
  const preview = async () => ({ ...blank, ok: false, reason: '6 errors', tokenErrors: Array(6).fill(error) })
  const message = ['render did not produce a screenshot: 6 errors', ...Array(5).fill('a.css:2:3 No.')].join(
    '\n',
  )
  await expect(offer({}, { preview }).call('render_workspace', { path: 'a' })).rejects.toThrow(
    expect.objectContaining({ message }),
  )
  const missed = { level: 'error', message: 'Load failed: No element matches "a"' } as const
  const silent = async () => ({ ...blank, ok: false, consoleErrors: [missed] })
  await expect(offer({}, { preview: silent }).call('render_workspace', { path: 'a' })).rejects.toThrow(
    missed.message,
  )
  const unbuilt = async () => {
    throw new WorkspaceBundleError('It failed', [{ ...error, file: 'lib/b.tsx' }])
  }
  await expect(offer({}, { preview: unbuilt }).call('render_workspace', { path: 'a' })).rejects.toThrow(
    'lib/b.tsx:2:3 No.',
  )
})

test('takes the founder’s own photo into the design, no larger than screens can carry', async () => {
  const photo = (width: number) =>
    sharp({ create: { width, height: 30, channels: 3, background: 'teal' } })
      .jpeg()
      .toBuffer()
  const [small, large] = [await photo(40), await photo(4000)]
  const attachments = [small, large].map((bytes, index) => ({
    path: `inline/image-${index}`,
    name: 'shop.jpg',
    mediaType: 'image/jpeg',
    imageDataUrl: `data:image/jpeg;base64,${bytes.toString('base64')}`,
  }))
  const { call, root, events } = offer({ attachments })
  const copy = (index: number, destination: string) =>
    call('copy_repository_asset', { path: `inline/image-${index}`, destination })
  await copy(0, 'assets/small.jpg')
  expect(readFileSync(path.join(root, 'assets/small.jpg'))).toEqual(small)
  await copy(1, 'assets/large.jpg')
  expect(await sharp(path.join(root, 'assets/large.jpg')).metadata()).toMatchObject({ width: 2000 })
  expect(events).toHaveLength(2)
  for (const destination of ['assets/small.png', 'screens/small.jpg'])
    await expect(copy(0, destination)).rejects.toThrow('Copy this image under assets/ as a .jpg file')
})

const review = { status: 'pass', summary: 'Good.', findings: [] }

test('takes a review only of what was looked at', async () => {
  const { call, write, root, reviewOf } = offer()
  const submit = () => call('submit_review', { review })
  const unseen = 'Submit review only after a successful screenshot render in this turn.'
  const owed = (pages: string) =>
    `Use render_board without sectionId after the final edits to review these complete pages: ${pages}`
  await expect(submit()).rejects.toThrow(unseen)

  write({ 'screens/Home.tsx': 'changed' })
  await call('render_workspace', { path: 'screens/Home.tsx' })
  await expect(submit()).rejects.toThrow(owed('shop'))
  await call('render_board', { pageId: 'shop', sectionId: 'main' })
  await expect(submit()).rejects.toThrow(owed('shop'))
  await call('render_board', { pageId: 'shop' })
  await expect(call('submit_review', { review: { ...review, score: 1 } })).rejects.toThrow(
    'Review must match the submit_review schema',
  )
  expect(await submit()).toMatchObject({ accepted: true, status: 'pass' })
  expect(reviewOf(snapshotWorkspace(root, 'editable'))).toEqual(review)

  write({ 'lib/theme.css': 'changed' })
  expect(reviewOf(snapshotWorkspace(root, 'editable'))).toBeUndefined()
  await expect(submit()).rejects.toThrow(unseen)
  await call('render_workspace', { path: 'screens/Home.tsx' })
  await expect(submit()).rejects.toThrow(owed('shop, help'))
})

test('owes no look at pages for a note', async () => {
  const { call, write } = offer()
  write({ 'DESIGN.md': 'Direction' })
  await call('render_workspace', { path: 'screens/Home.tsx' })
  expect(await call('submit_review', { review })).toMatchObject({ accepted: true })
})

test('asks before editing or not at all', async () => {
  const { call, write } = offer({ allowQuestions: true })
  write({ 'screens/New.tsx': '' })
  const form = { title: 'Tone', questions: [{ id: 'tone', label: 'Tone?', kind: 'text' }] }
  await expect(call('ask_founder', form)).rejects.toThrow('Questions come before edits')
})

test('deletes retired sources, never the context', async () => {
  const { call, events } = offer({}, { deleteFile: async path => ({ path }) })
  expect(await call('delete_workspace', { path: 'screens/Old.tsx' })).toEqual({ path: 'screens/Old.tsx' })
  expect(events).toEqual([{ type: 'workspace_changed', paths: ['screens/Old.tsx'] }])
  for (const path of ['.', './.quorvane/context/TOKENS.md', 'references'])
    await expect(call('delete_workspace', { path })).rejects.toThrow('read-only Studio context path')
})

test('shows the founder’s images', async () => {
  const image = (path: string, mediaType: string, bytes: Buffer) => ({
    path,
    name: path,
    mediaType,
    imageDataUrl: `data:${mediaType};base64,${bytes.toString('base64')}`,
  })
  const attachments = [
    image('inline/image-1', 'image/png', PNG),
    image('inline/image-2', 'image/gif', PNG),
    image('inline/image-3', 'image/png', Buffer.alloc(8 * MIB + 1)),
  ]
  const { call } = offer({ attachments })
  expect((await call('list_reference_images')).images).toEqual([
    { path: 'inline/image-1', name: 'inline/image-1', note: null, mediaType: 'image/png' },
  ])
  const { content } = await call('read_attached_image', { path: 'inline/image-1' })
  expect(content[0].data).toBe(PNG.toString('base64'))
  for (const path of ['inline/image-3', undefined])
    await expect(call('read_attached_image', { path })).rejects.toThrow('attached image not found or invalid')
})

test.each([
  ['a long page', 1440, 12_000, [1440, 2000, 6]],
  ['a wide board', 9000, 1000, [2000, 1000, 5]],
  ['a photo', 4032, 3024, [4032, 3024, 1]],
  ['the screen of a phone', 1170, 2532, [1170, 2532, 1]],
])('shows %s so that it can be read', async (_, width, height, expected) => {
  const png = await sharp({ create: { width, height, channels: 3, background: '#fff' } })
    .png()
    .toBuffer()
  const imageDataUrl = `data:image/png;base64,${png.toString('base64')}`
  const { call } = offer({ attachments: [{ path: 'a', name: 'a', mediaType: 'image/png', imageDataUrl }] })
  const { content } = await call('read_attached_image', { path: 'a' })
  const images = content.filter(({ type }: { type: string }) => type === 'image')
  const first = await sharp(Buffer.from(images[0].data, 'base64')).metadata()
  expect([first.width, first.height, images.length]).toEqual(expected)
})

test('shows copied references and nothing else', async () => {
  const { call, write, root } = offer()
  write({
    'references/a.png': PNG,
    'references/b.jpg': Buffer.from([0xff, 0xd8, 0xff, 0]),
    'references/text.png': 'text',
    'references/empty.png': '',
    'assets/a.png': PNG,
  })
  symlinkSync(path.join(root, 'references/a.png'), path.join(root, 'references/link.png'))
  const show = (path: string) => call('read_reference_image', { path })
  expect((await show('references/b.jpg')).content[0].mimeType).toBe('image/jpeg')
  await expect(show('assets/a.png')).rejects.toThrow('reference images must be under references/')
  await expect(show('references/link.png')).rejects.toThrow('reference image may not use symlinks')
  await expect(show('references/text.png')).rejects.toThrow('must be a PNG, JPEG, or WebP file')
  await expect(show('references/empty.png')).rejects.toThrow('must be between 1 byte and 8 MiB')
})
