import { chmodSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ConversationMessage } from '@shared/studio/project.ts'
import { expect, test } from 'vitest'
import { newProject } from '../testing/project.ts'
import { isConversationMessage } from './records.ts'

const message: ConversationMessage = {
  id: 'm1',
  role: 'user',
  content: 'Make it blue',
  createdAt: '2026-01-01T00:00:00.000Z',
}
const receipt = { reviewStatus: 'passed', changedFiles: [], pageIds: [], costCents: 1, latencyMs: 0.5 }
const image = { name: 'a', mediaType: 'image/png', sha256: 'a'.repeat(64) }

test.each([
  [true, { contextCompacted: true, attachments: [image], receipt: { ...receipt, themeRevision: null } }],
  [true, { questions: { title: 'Style', questions: [{ id: 'a', label: 'Which?', kind: 'text' }] } }],
  [false, { questions: { title: 'Style', questions: [] } }],
  [false, { role: 'system' }],
  [false, { contextCompacted: false }],
  [false, { attachments: [{ ...image, mediaType: 'application/pdf' }] }],
  [false, { attachments: [{ ...image, sha256: 'A'.repeat(64) }] }],
  [false, { receipt: { ...receipt, costCents: 1.5 } }],
  [false, { receipt: { ...receipt, latencyMs: -1 } }],
  [false, { receipt: { ...receipt, timing: { authorMs: 1 } } }],
])('says %s to a message with %j', (valid, more) => {
  expect(isConversationMessage({ ...message, ...more })).toBe(valid)
})

test('keeps messages in order and starts anew when asked', () => {
  const { store, id } = newProject()
  expect(store.readConversation(id)).toEqual([])
  store.appendConversation(id, message)
  expect(store.appendConversation(id, { ...message, id: 'm2' }).map(({ id }) => id)).toEqual(['m1', 'm2'])
  expect(() => store.appendConversation(id, { ...message, role: 'x' } as never)).toThrow(
    'Invalid workspace conversation message',
  )
  expect(store.readConversation(id)).toHaveLength(2)
  store.clearConversation(id)
  expect(readFileSync(store.conversationPath(id), 'utf8')).toBe('[]\n')
})

const setAside = (folder: string) =>
  readdirSync(folder).filter(name => name.startsWith('conversation.unreadable-'))

test('sets a torn conversation aside before it writes', () => {
  const { store, id } = newProject()
  writeFileSync(store.conversationPath(id), '[{"id": "m0", ')
  expect(store.readConversation(id)).toEqual([])
  expect(store.appendConversation(id, message)).toEqual([message])
  const [kept] = setAside(store.setPath(id))
  expect(readFileSync(store.setPath(id, kept!), 'utf8')).toBe('[{"id": "m0", ')
})

test('refuses to build on a conversation that holds something else, and keeps it when a new one begins', () => {
  const { store, id } = newProject()
  writeFileSync(store.conversationPath(id), '{}')
  expect(() => store.readConversation(id)).toThrow('Invalid workspace conversation')
  expect(() => store.appendConversation(id, message)).toThrow('Invalid workspace conversation')
  store.clearConversation(id)
  expect(setAside(store.setPath(id))).toHaveLength(1)
  expect(store.readConversation(id)).toEqual([])
})

test('never overwrites what it could not read', () => {
  const { store, id } = newProject()
  mkdirSync(store.conversationPath(id))
  store.appendConversation(id, message)
  expect(setAside(store.setPath(id))).toHaveLength(1)
  expect(store.readConversation(id)).toEqual([message])
})

const picture = (bytes: number, mediaType = 'image/png') => ({
  name: 'a.png',
  mediaType: 'image/png',
  dataUrl: `data:${mediaType};base64,${Buffer.alloc(bytes, 1).toString('base64')}`,
})

test('stores an image once and shows it as long as it is whole', () => {
  const { store, id } = newProject()
  const [saved, again] = store.saveConversationImages(id, [picture(3, 'IMAGE/PNG'), picture(3)])
  expect(again).toEqual(saved)
  store.appendConversation(id, { ...message, attachments: [saved!] })
  const shown = () => store.readConversationImage(id, saved!.sha256)
  expect(shown()).toBe('data:image/png;base64,AQEB')
  const [name] = readdirSync(store.setPath(id, 'conversation-images'))
  const file = join(store.setPath(id, 'conversation-images'), name!)
  chmodSync(file, 0o644)
  writeFileSync(file, 'x')
  expect(shown()).toBeUndefined()
  rmSync(file)
  expect(shown()).toBeUndefined()
  expect(store.readConversation(id)[0]!.attachments).toEqual([saved])
})

test.each([
  ['Too many image attachments', Array.from({ length: 13 }, () => picture(1))],
  ['Invalid image attachment', [picture(0)]],
  ['Invalid image attachment', [picture(8 * 1024 * 1024 + 1)]],
  ['Invalid image attachment', [{ ...picture(1), mediaType: 'image/PNG' }]],
  ['Invalid image attachment', [{ ...picture(1, 'text/html'), mediaType: 'text/html' }]],
])('%s', (refusal, images) => {
  const { store, id } = newProject()
  expect(() => store.saveConversationImages(id, images)).toThrow(refusal)
  expect(readdirSync(store.setPath(id))).not.toContain('conversation-images')
})

test('takes an image of exactly 8 MiB', () => {
  const { store, id } = newProject()
  expect(store.saveConversationImages(id, [picture(8 * 1024 * 1024)])).toHaveLength(1)
  expect(() => store.conversationImagePath(id, '../set.json')).toThrow('Invalid image reference')
})
