import type { WorkItem } from '@quorvane/api-server'
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { ApiInputs } from '../../lib/api.ts'
import { type Answers, refusal } from '../../testing/api-stub.ts'
import { missionRecord, missionSummary, workItem } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Product } from './Product.tsx'

function open(route: string, items: WorkItem[], more: Answers = {}) {
  const stored = new Map(items.map(item => [item.id, item]))
  const view = renderScreen(
    <Product />,
    {
      listWorkItems: () => [...stored.values()],
      getWorkItem: (given: unknown) => stored.get((given as { recordId: string }).recordId) ?? null,
      saveWorkItem: (given: unknown) => {
        const { recordId = 'new-1', expectedRevision = 0, document } = given as ApiInputs['saveWorkItem']
        const known = stored.get(recordId)
        if (known && known.document.revision !== expectedRevision) throw refusal('CONFLICT', 'This changed.')
        const saved = {
          ...workItem({ id: recordId }),
          document: { ...document, revision: expectedRevision + 1 },
        }
        stored.set(recordId, saved)
        return saved
      },
      listMissionBoard: [missionSummary({ id: 'mission-1', title: 'Season opening' })],
      listBuildSessions: [],
      listDecisionQueue: [],
      getMission: missionRecord(),
      ...more,
    },
    { route, path: '/product/*' },
  )
  return { ...view, stored }
}
const keptDrafts = () => Object.keys(localStorage).filter(key => key.startsWith('qv:work-draft'))
const titleField = () => screen.findByRole('textbox', { name: 'Title' })
const save = () => screen.getByRole('button', { name: /^(Save changes|Create task)$/ })

test('new work belongs to its initiative and goes on under its own address, without a draft left behind', async () => {
  const { user, stored, address } = open('/product/new?missionId=mission-1&kind=task', [])
  expect(screen.queryByRole('combobox', { name: 'Initiative' })).toBeNull()
  await user.type(await titleField(), 'Call the harbour masters')
  expect(screen.getByRole('combobox', { name: 'Initiative' })).toHaveTextContent('Season opening')
  expect(keptDrafts()).toEqual(['qv:work-draft:v2:["account-1","workspace-1","new:task:mission-1:root"]'])
  await user.type(screen.getByRole('textbox', { name: 'Evidence label' }), 'Call list')
  await user.click(save())
  await expect.poll(address).toBe('/product/new-1')
  expect(await screen.findByRole('heading', { level: 1, name: 'Call the harbour masters' })).toBeVisible()
  expect(stored.get('new-1')?.document).toMatchObject({ kind: 'task', missionId: 'mission-1' })
  expect(keptDrafts()).toEqual([])
  expect(screen.getByRole('textbox', { name: 'Evidence label' })).toHaveValue('Call list')
})

test('edits outlive the editor; a newer version is compared, and keeping mine overwrites only what I changed', async () => {
  const first = open('/product/work-1', [workItem({ title: 'Map' })])
  await first.user.type(await titleField(), ' of berths')
  first.unmount()

  const newer = workItem({ title: 'Chart', status: 'blocked', revision: 2, checklist: ['a'] })
  const { user, stored } = open('/product/work-1', [newer])
  expect(await titleField()).toHaveValue('Map of berths')
  await user.click(screen.getByRole('button', { name: 'Compare' }))
  const comparison = screen.getByRole('region', { name: 'Comparison' })
  expect(comparison).toHaveTextContent('− Chart')
  expect(comparison).toHaveTextContent('+ Map of berths')
  // It is no part of the edits, so keeping them leaves it alone.
  expect(comparison).not.toHaveTextContent('Backlog')
  await user.click(screen.getByRole('button', { name: 'Keep mine' }))
  await user.click(save())
  await screen.findByRole('heading', { level: 1, name: 'Map of berths' })
  expect(stored.get('work-1')?.document).toMatchObject({
    title: 'Map of berths',
    status: 'blocked',
    revision: 3,
    checklist: ['a'],
  })
})

test('keeping my evidence drops none that was added meanwhile', async () => {
  const evidence = (ref: string) => ({ kind: 'case' as const, label: ref, ref })
  const first = open('/product/work-1', [workItem({ evidence: [evidence('Åsa')] })])
  await titleField()
  await first.user.type(screen.getByRole('textbox', { name: 'Evidence label' }), 'Photo')
  await first.user.type(screen.getByRole('textbox', { name: 'Evidence reference' }), 'https://photo.example')
  await first.user.click(screen.getByRole('button', { name: '+ Add evidence' }))
  first.unmount()

  const newer = workItem({ revision: 2, evidence: [evidence('Åsa'), evidence('Bo')] })
  const { user, stored } = open('/product/work-1', [newer])
  await user.click(await screen.findByRole('button', { name: 'Keep mine' }))
  await user.click(save())
  await expect.poll(() => stored.get('work-1')?.document.revision).toBe(3)
  const refs = stored.get('work-1')?.document.evidence.map(({ ref }) => ref)
  expect(refs).toEqual(['Åsa', 'https://photo.example', 'Bo'])
})

test('a refused save keeps the words and offers the newer version', async () => {
  const { user, stored } = open('/product/work-1', [workItem({ title: 'Map' })])
  await user.type(await titleField(), '!')
  stored.set('work-1', workItem({ title: 'Chart', revision: 2 }))
  await user.click(save())
  await user.click(await screen.findByRole('button', { name: 'Load server version' }))
  expect(await titleField()).toHaveValue('Chart')
  expect(keptDrafts()).toEqual([])
})

test('leads from a task of no initiative to where agents take it up', async () => {
  const way = () => screen.queryByRole('link', { name: 'Start an Initiative' })
  for (const status of ['backlog', 'in_progress'] as const) {
    const { unmount } = open('/product/work-1', [workItem({ status })])
    await titleField()
    expect(way()).toHaveAttribute('href', '/initiatives/new')
    unmount()
  }
  const evidence = [{ kind: 'case' as const, label: 'Berth 14', ref: 'c1' }]
  for (const taken of [{ missionId: 'mission-1' }, { status: 'in_progress' as const, evidence }]) {
    const { unmount } = open('/product/work-1', [workItem(taken)])
    await titleField()
    expect(way()).toBeNull()
    unmount()
  }
})

test('done asks for what was delivered', async () => {
  const { user, stored } = open('/product/work-1?status=done', [workItem()])
  await titleField()
  expect(save()).toBeDisabled()
  expect(keptDrafts()).toEqual([])
  await user.type(screen.getByRole('textbox', { name: 'Completion summary' }), 'Shipped')
  await user.click(save())
  await expect.poll(() => stored.get('work-1')?.document.status).toBe('done')
})

test('an approved task is locked but for its progress, and its Build starts here', async () => {
  const task = workItem({ locked: true, missionId: 'mission-1', title: 'Map', description: 'Fixed' })
  const { user, called, address } = open('/product/work-1', [task], {
    startBuildSession: { sessionId: 'build-1' },
  })
  expect(await titleField()).toHaveAttribute('readonly')
  expect(screen.queryByRole('button', { name: 'Edit Description' })).toBeNull()
  expect(screen.queryByRole('link', { name: '+ Add subtask' })).toBeNull()
  expect(screen.getByRole('combobox', { name: 'Priority' })).toBeDisabled()
  expect(screen.getByRole('combobox', { name: 'Status' })).toBeEnabled()
  await user.click(screen.getByRole('button', { name: 'Start build' }))
  await expect.poll(address).toBe('/build/build-1')
  expect(called('startBuildSession')[0]?.input).toMatchObject({
    missionId: 'mission-1',
    taskId: 'work-1',
    objective: 'Map',
  })
})

test('a task that the plan leaves to the founder is marked as done by them, and no Build starts for it', async () => {
  const task = workItem({ locked: true, missionId: 'mission-1', title: 'Call', executor: 'founder' })
  const { user, stored } = open('/product/work-1', [task])
  await user.click(await screen.findByRole('button', { name: 'Mark as done' }))
  expect(screen.queryByRole('button', { name: 'Start build' })).toBeNull()
  expect(screen.getByRole('textbox', { name: 'Completion summary' })).toHaveFocus()
  await user.keyboard('All called')
  await user.click(screen.getByRole('button', { name: 'Mark as done' }))
  await expect
    .poll(() => stored.get('work-1')?.document)
    .toMatchObject({
      status: 'done',
      completionSummary: 'All called',
    })
})

test('what an agent did is marked as done where Home sends the founder to review it', async () => {
  const given = { missionId: 'mission-1', status: 'in_review' as const, completionSummary: 'Sent' }
  const { user, stored } = open('/product/work-1', [workItem({ locked: true, ...given })])
  await user.click(await screen.findByRole('button', { name: 'Mark as done' }))
  await expect.poll(() => stored.get('work-1')?.document.status).toBe('done')
})

test('what a Build made is accepted there', async () => {
  const given = { missionId: 'mission-1', status: 'in_review' as const, completionSummary: 'Built' }
  const tasksInReview = [{ id: 'work-1', title: 'Page', buildId: 'build-1' }]
  open('/product/work-1', [workItem({ locked: true, ...given })], {
    listMissionBoard: [missionSummary({ id: 'mission-1', tasksInReview })],
  })
  expect(await screen.findByRole('link', { name: /Open Build/ })).toHaveAttribute('href', '/build/build-1')
  expect(screen.queryByRole('button', { name: 'Mark as done' })).toBeNull()
})

test('evidence leads only where it is safe, and is removed one by one', async () => {
  const evidence = [
    { kind: 'url' as const, label: 'Bad', ref: 'javascript:alert(1)' },
    { kind: 'session' as const, label: 'Talk', ref: 'mission-1' },
  ]
  const { user, stored } = open('/product/work-1', [workItem({ evidence })])
  expect(await screen.findByRole('link', { name: 'Talk' })).toHaveAttribute('href', '/initiatives/mission-1')
  expect(screen.getByText(/Bad Invalid link/)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Remove Bad' }))
  await user.type(screen.getByRole('textbox', { name: 'Evidence label' }), ' Run ')
  expect(screen.getByRole('button', { name: '+ Add evidence' })).toBeDisabled()
  await user.type(screen.getByRole('textbox', { name: 'Evidence reference' }), 'https://ci.example/1')
  await user.click(screen.getByRole('button', { name: '+ Add evidence' }))
  await user.click(save())
  await expect
    .poll(() => stored.get('work-1')?.document.evidence)
    .toEqual([evidence[1], { kind: 'url', label: 'Run', ref: 'https://ci.example/1' }])
})

test('evidence that was kept without a label can still be followed', async () => {
  open('/product/work-1', [workItem({ evidence: [{ kind: 'case', label: '', ref: 'case-1' }] })])
  expect(await screen.findByRole('link', { name: 'Customer case' })).toHaveAttribute(
    'href',
    '/operations?case=case-1',
  )
})

test('only what can be linked without a circle is offered as a dependency', async () => {
  const goal = { state: 'planned' as const, nextStep: '' }
  open('/product/work-1', [
    workItem(),
    workItem({ id: 'sub', title: 'Below', parentId: 'work-1' }),
    workItem({ id: 'old', title: 'Archived one', archived: true }),
    workItem({ id: 'goal', title: 'A goal', goal }),
    workItem({ id: 'other', title: 'Other' }),
  ])
  await screen.findByRole('link', { name: 'Below' })
  const names = screen.getAllByRole('checkbox').map(box => box.closest('label')?.textContent)
  expect(names).toEqual(['Other', 'Archive this work'])
})

test.each([
  ['gone', [], 'This work item was not found.'],
  [
    'work-1',
    [workItem({ missionId: 'mission-1', goal: { state: 'planned', nextStep: '' } })],
    'This goal belongs to a conversation. Edit it in Goals.',
  ],
])('says why %s has no editor', async (id, items, words) => {
  open(`/product/${id}`, items)
  expect(await screen.findByText(words)).toBeVisible()
  expect(screen.queryByRole('textbox', { name: 'Title' })).toBeNull()
})
