import { expect, test } from 'vitest'
import { newProject } from '../../workspace/testing/project.ts'
import { createLiveDocuments } from './live-documents.ts'
import { liveScreens } from './live-screens.ts'

test('a website is shown as one from its first file on, also after the designer’s questions', () => {
  const { store, id } = newProject({ 'screens/Home.tsx': 'export default () => <p />' })
  const say = (content: string) =>
    store.appendConversation(id, {
      ...{ id: content, role: 'user', content },
      createdAt: '2026-01-01T00:00:00.000Z',
    })
  say('A page for our website')
  expect(liveScreens(store, id)).toMatchObject([{ width: 1440, viewport: { platform: 'web' } }])
  say('Answers: Yes')
  expect(liveScreens(store, id)).toMatchObject([{ width: 1440 }])
})

test('a screen that lacks a part stays as it was until the designer is done, and the others go on', async () => {
  const { store, id, write, commit } = newProject({ 'screens/Home.tsx': 'export default () => <p>Home</p>' })
  const [home] = liveScreens(store, id)
  await commit([home!], { projectionDocuments: { [home!.id]: '<p>Home as it was</p>' } })
  const live = createLiveDocuments(store)
  const page = () => live.page(id, 'board:canvas')
  const needsMap = 'import { Map } from "../lib/Map"; export default () => <Map />'
  store.beginDraft(id, 'A flyer with a map')
  write({ 'screens/Home.tsx': needsMap, 'screens/Flyer.tsx': needsMap })
  expect(await page()).toContain('Home as it was')
  write({ 'screens/About.tsx': 'export default () => <p>About us</p>' })
  const whole = await page()
  expect(whole).toContain('About us')
  expect(whole).not.toContain('Cannot resolve')
  store.markDraftRecoverable(id, 'cancelled')
  expect(await page()).toContain('Cannot resolve')
})
