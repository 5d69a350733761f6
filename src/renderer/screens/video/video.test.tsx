import { newVideoDocument, newVideoScene, type VideoDocument } from '@quorvane/operating-contracts'
import { screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { forgetDrafts } from '../../data/drafts/draft.ts'
import type { ApiInputs } from '../../lib/api.ts'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { VideoStudio } from './VideoStudio.tsx'

const clip = (id: string, mimeType = 'video/mp4') => ({
  id,
  title: `${id}.mp4`,
  description: null,
  mimeType,
  createdAt: '2026-01-01T00:00:00.000Z',
})

function open(fields: Partial<VideoDocument> = {}, uploads: ReturnType<typeof clip>[] = []) {
  const assets = [clip('sail'), clip('pier')]
  const server = {
    document: {
      ...newVideoDocument('Opening', '16:9'),
      scenes: [newVideoScene('a', 1), newVideoScene('b', 2)],
      ...fields,
    } as VideoDocument,
  }
  const view = renderScreen(
    <VideoStudio />,
    {
      getVideoProject: () => ({
        id: 'v',
        document: server.document,
        updatedAt: '2026-01-01T00:00:00.000Z',
        assets,
        generations: [],
      }),
      uploadMedia: () => {
        const uploaded = uploads.shift()!
        assets.unshift(uploaded)
        return uploaded
      },
      saveVideoProject: ({ document, expectedRevision }: ApiInputs['saveVideoProject']) => {
        if (expectedRevision !== server.document.revision) throw refusal('CONFLICT', 'This changed.')
        server.document = { ...document, revision: expectedRevision + 1 } as VideoDocument
        return { document: server.document }
      },
    },
    { route: '/video/v', path: '/video/:projectId' },
  )
  return { ...view, server }
}
const keptDrafts = () => Object.keys(localStorage).filter(key => key.startsWith('qv-video-draft'))
const nameField = () => screen.findByRole('textbox', { name: 'Scene name' })
const save = () => screen.getByRole('button', { name: 'Save' })
const button = (name: string | RegExp) => screen.getByRole('button', { name })
const scenes = () =>
  within(screen.getByRole('region', { name: 'Storyboard' }))
    .getAllByRole('listitem')
    .map(item => item.textContent)

test('scenes are added, copied, moved and removed, and saved as one storyboard', async () => {
  const { user, server, address } = open()
  await nameField()
  await user.click(button('Duplicate scene'))
  expect(scenes()).toEqual(['01Scene 1No take yet', '02Scene 1 copyNo take yet', '03Scene 2No take yet'])
  await user.click(button('Move scene later'))
  expect(button('Move scene later')).toHaveAttribute('aria-disabled', 'true')
  await user.click(button('Add scene'))
  expect(await nameField()).toHaveValue('Scene 4')
  await user.click(button('Remove scene'))
  expect(address()).toBe('/video/v?scene=a')
  await user.click(save())
  await expect
    .poll(() => server.document.scenes.map(scene => scene.title))
    .toEqual(['Scene 1', 'Scene 2', 'Scene 1 copy'])
  expect(await screen.findByText('Saved')).toBeVisible()
  expect(keptDrafts()).toEqual([])
})

test('choosing a take resets the trims, and typing everything back leaves nothing to save', async () => {
  const { user } = open()
  await user.type(await screen.findByLabelText('Trim start (s)'), '2')
  expect(save()).toBeEnabled()
  await user.clear(screen.getByLabelText('Trim start (s)'))
  expect(save()).toBeDisabled()
  await user.type(screen.getByLabelText('Trim end (s)'), '3')
  await user.click(screen.getByRole('combobox', { name: 'Use existing video' }))
  await user.click(await screen.findByRole('option', { name: 'pier.mp4' }))
  expect(screen.getByLabelText('Trim end (s)')).toHaveValue(null)
  expect(button(/pier.mp4\s*Selected take/)).toHaveAttribute('aria-pressed', 'true')
  expect(button('Play preview')).toBeDisabled()
})

test('edits outlive the window’s reload; a refused save offers the newer version and keeps them till then', async () => {
  const first = open()
  await first.user.type(await nameField(), '!')
  first.unmount()
  const { user, server } = open()
  expect(await nameField()).toHaveValue('Scene 1!')
  server.document = { ...server.document, title: 'Elsewhere', revision: 2 }
  await user.click(save())
  expect(await screen.findByText('This changed.')).toBeVisible()
  const load = await screen.findByRole('button', { name: 'Discard draft and load saved version' })
  expect(save()).toHaveAttribute('aria-disabled', 'true')
  expect(await nameField()).toHaveValue('Scene 1!')
  await user.click(load)
  expect(screen.getByRole('heading', { level: 1, name: 'Elsewhere' })).toBeVisible()
  expect(await nameField()).toHaveValue('Scene 1')
  expect(keptDrafts()).toEqual([])
})

test('a storyboard kept without what stood before it waits beside a newer version', async () => {
  const first = open()
  await first.user.type(await nameField(), '!')
  const [key] = keptDrafts()
  first.unmount()
  forgetDrafts()
  const kept = { ...newVideoDocument('Kept', '16:9'), scenes: [newVideoScene('a', 1)] }
  localStorage.setItem(key!, JSON.stringify(kept))
  const { user } = open({ revision: 2 })
  await user.click(await screen.findByRole('button', { name: 'Discard draft and load saved version' }))
  expect(screen.getByRole('heading', { level: 1, name: 'Opening' })).toBeVisible()
})

test('edits that were taken back don’t stand against a newer version', async () => {
  const { user, server, queryClient } = open()
  await user.type(await nameField(), '!{Backspace}')
  server.document = { ...server.document, title: 'Elsewhere', revision: 2 }
  await queryClient.invalidateQueries()
  expect(await screen.findByRole('heading', { level: 1, name: 'Elsewhere' })).toBeVisible()
  expect(screen.getByText('Saved')).toBeVisible()
})

test('a save that was answered after the editor closed is no conflict', async () => {
  const first = open()
  await first.user.type(await nameField(), '!')
  const sent = JSON.parse(localStorage.getItem(keptDrafts()[0]!)!)
  first.unmount()
  open({ ...sent, revision: 2 })
  expect(await nameField()).toHaveValue('Scene 1!')
  expect(screen.getByText('Saved')).toBeVisible()
  expect(keptDrafts()).toEqual([])
})

test('an imported clip becomes the take once there is a scene, a recording the soundtrack, and nothing else is sent', async () => {
  const sent = vi.fn()
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: FormData }) => {
    const { type } = body.get('file') as File
    sent(type)
    return Response.json({ key: 'k', mimeType: type })
  })
  const { user } = open({ scenes: [] }, [clip('loose'), clip('new'), clip('song', 'audio/mpeg')])
  await screen.findByText('No scenes yet.')
  const importing = async (type: string, size = 1) => {
    const file = new File(['x'], 'file', { type })
    Object.defineProperty(file, 'size', { value: size })
    // Hidden behind its button, and the chooser's own filter is no protection.
    const input = document.querySelector<HTMLInputElement>('input[type=file]')!
    input.accept = ''
    await user.upload(input, file)
  }
  await importing('video/quicktime')
  expect(await screen.findByText('Choose an MP4, WebM, MP3, WAV, or M4A file.')).toBeVisible()
  await importing('video/mp4', 52_428_801)
  expect(await screen.findByText('Choose a file no larger than 50 MB.')).toBeVisible()
  expect(sent).not.toHaveBeenCalled()
  await importing('video/mp4')
  expect(await screen.findByText(/^The clip is in Assets/)).toBeVisible()
  await user.click(button('Add scene'))
  await importing('video/mp4')
  expect(await screen.findByRole('button', { name: /new.mp4\s*Selected take/ })).toBeVisible()
  await importing('audio/mpeg')
  expect(await screen.findByLabelText('Soundtrack')).toHaveTextContent('song.mp4')
})

test('whoever scrolled down to the last scene sees that the export began', async () => {
  const show = vi.spyOn(Element.prototype, 'scrollIntoView')
  const { user } = open({ scenes: [{ ...newVideoScene('a', 1), selectedMediaId: 'sail' }] })
  await user.click(await screen.findByRole('button', { name: 'Export cut' }))
  const shown = show.mock.contexts.map(element => (element as Element).textContent)
  expect(shown).toContainEqual(expect.stringContaining('Loading clips…'))
})

test('the shelf opens what it creates, and keeps the name when that is refused', async () => {
  let isFull = true
  const { user, address } = renderScreen(
    <VideoStudio />,
    {
      listVideoProjects: [],
      listCreativeRuns: [],
      listCreativeLibrary: { connected: false, models: [], assets: [], generations: [] },
      createVideoProject: () => {
        if (isFull) throw refusal('BAD_REQUEST', 'No room.')
        return { id: 'new' }
      },
    },
    { route: '/video', path: '/video' },
  )
  await user.click(await screen.findByRole('button', { name: 'Manual project' }))
  const create = within(screen.getByRole('dialog')).getByRole('button', { name: 'Create project' })
  await user.type(screen.getByRole('textbox', { name: 'Project name' }), ' ')
  expect(create).toBeDisabled()
  await user.type(screen.getByRole('textbox', { name: 'Project name' }), 'Opening')
  await user.click(create)
  expect(await screen.findByText('No room.')).toBeVisible()
  isFull = false
  await user.click(create)
  await expect.poll(address).toBe('/video/new')
})
