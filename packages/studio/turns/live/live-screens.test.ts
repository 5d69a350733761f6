import { expect, test } from 'vitest'
import { newProject } from '../../workspace/testing/project.ts'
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
