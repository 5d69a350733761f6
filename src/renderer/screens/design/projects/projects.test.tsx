/*
 * Tests the project toolbar, partly through its pure functions and partly by driving the whole
 * design screen against a faked studio. The screen tests change the returned snapshot object to
 * play the machine's state, and some hold back an answer to act while a call is pending. Project
 * ids matter across tests: the record of imports already read lives in a module and outlasts each
 * unmount.
 */
import type { ImportResult } from '@shared/studio/generation.ts'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { pageEntry } from '../../../testing/records.ts'
import { openDesign, projectNamed } from '../testing.tsx'
import { afterReading, importNote, projectOptions } from './project-options.ts'

test('offers the designs that this machine does not hold', () => {
  const design = (jobId: string, projectId: string, checkpoint = 2) => ({
    jobId,
    title: jobId,
    projectId,
    checkpoint,
    initiativeId: null,
  })
  // Holds the design of 'far' at checkpoint 2 only. So 'held' is left out as this copy, 'own'
  // because its project is here, and 'newer' is offered because its checkpoint is 3.
  const copy = projectNamed('copy', { handoff: { projectId: 'far', checkpoint: 2 } })
  const designs = [design('own', 'set-a'), design('held', 'far'), design('newer', 'far', 3)]
  expect(projectOptions([projectNamed('set-a'), copy], designs).map(({ value }) => value)).toEqual([
    'set-a',
    'copy',
    'design:newer',
  ])
})

// Each row changes the project, then the delivered design, and says whether the notice is due. The
// original is compared with the delivered checkpoint, so head 2 is unchanged and head 3 is
// corrected. A copy is compared with 1, its first version, so head 1 is untouched and head 2 is
// corrected, although the design was delivered at 2.
test.each([
  ['as it was delivered', { headCheckpoint: 2 }, {}, false],
  ['corrected since', { headCheckpoint: 3 }, {}, true],
  ['of a closed initiative', { headCheckpoint: 3 }, { initiativeId: null }, false],
  ['of another project', { headCheckpoint: 3 }, { projectId: 'far' }, false],
  [
    'in an untouched copy',
    { headCheckpoint: 1, handoff: { projectId: 'far', checkpoint: 2 } },
    { projectId: 'far' },
    false,
  ],
  [
    'corrected in a copy',
    { headCheckpoint: 2, handoff: { projectId: 'far', checkpoint: 2 } },
    { projectId: 'far' },
    true,
  ],
])(
  'says when an initiative lacks the latest changes to its design: %s',
  async (_, project, design, lacks) => {
    const delivered = { jobId: 'j', title: 'Board', projectId: 'set-a', checkpoint: 2, initiativeId: 'm1' }
    const { called } = openDesign({
      snapshot: { projects: [projectNamed('set-a', project)] },
      answers: { listWorkspaceDesigns: [{ ...delivered, ...design }] },
    })
    await waitFor(() => expect(called('listWorkspaceDesigns')).toHaveLength(1))
    // Lets the answer reach the screen after the call was seen; otherwise the rows that expect no
    // link would pass before there was anything to show.
    await act(async () => {})
    expect(screen.queryByRole('link', { name: 'Open the initiative' }) !== null).toBe(lacks)
  },
)

// The theme part stands between the pages and the warnings, so its separator has to go with it
// when it is replaced later.
test('says what an import brought', () => {
  const brand = { ok: true as const, projectId: 'p', name: 'Brand', pages: 4 }
  expect(importNote({ ...brand, theme: 'reading', warnings: ['a', 'b', 'c'] })).toBe(
    'Brand: 4 pages · reading the theme · 3 warning(s)',
  )
})

// Only the middle part changes; the page count and the warnings on either side stay as they were.
test.each([
  [true, 'Brand: 4 pages · its look waits under “Theme” · 3 warning(s)'],
  [false, 'Brand: 4 pages · 3 warning(s)'],
])('says once the theme is read whether it waits for a yes: %s', (isProposed, note) => {
  expect(afterReading('Brand: 4 pages · reading the theme · 3 warning(s)', isProposed)).toBe(note)
})

test('says in whole sentences what an import left out, or why there is none', async () => {
  const refusal = 'src/main.jsx has to be built first: import the folder that the build makes, often “dist”.'
  const warnings = ['Removed remote script: https://example.com/all.js', 'Skipped film.gif.']
  // The first import is refused and the later one succeeds, which lets one test see the refusal
  // give way to the warnings.
  const importDesign = vi
    .fn<() => Promise<ImportResult>>()
    .mockResolvedValueOnce({ ok: false, error: refusal })
    .mockResolvedValue({ ok: true, projectId: 'set-b', name: 'Brand', pages: 4, warnings, theme: 'none' })
  const { user } = openDesign({ snapshot: THREE, studio: { importDesign } })
  const button = await screen.findByRole('button', { name: 'Import' })
  await user.click(button)
  expect(await screen.findByText(refusal)).toBeVisible()
  await user.click(button)
  for (const warning of warnings) expect(await screen.findByText(warning)).toBeVisible()
  // A new import clears the old note before it asks the bridge.
  expect(screen.queryByText(refusal)).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Close' }))
  expect(screen.queryByText(warnings[0]!)).toBeNull()
  // Closing empties the remarks only; the short text in the toolbar is kept.
  expect(screen.getByText('Brand: 4 pages · 2 warning(s)')).toBeVisible()
})

test('creates a project and opens it; deletes one after a second press', async () => {
  // Adds the project to the snapshot that the screen reads again, so the refresh after creating
  // finds it.
  const createProject = vi.fn(async (name: string) => {
    snapshot.projects.push(projectNamed('set-b', { name }))
    return snapshot.projects.at(-1)!
  })
  const deleteProject = vi.fn(async (id: string) => {
    snapshot.projects = snapshot.projects.filter(project => project.id !== id)
    return true
  })
  const { user, snapshot } = openDesign({ studio: { createProject, deleteProject } })
  await user.click(await screen.findByRole('button', { name: '+ Project' }))
  // With a single project there is nothing to open in its place, so no delete button is offered.
  expect(screen.queryByRole('button', { name: 'Delete project' })).toBeNull()
  // Two spaces trim to an empty name, which a new project doesn't accept. The field stays open,
  // and the next keys follow the spaces: '  Shop' is saved as 'Shop'.
  await user.keyboard('  {Enter}')
  expect(createProject).not.toHaveBeenCalled()
  await user.keyboard('Shop{Enter}')
  await waitFor(() => expect(screen.getByRole('combobox', { name: 'Project' })).toHaveTextContent('Shop'))

  // The first click arms the button and the second is ignored as part of a double click, so a
  // separate press is still needed to delete.
  await user.dblClick(screen.getByRole('button', { name: 'Delete project' }))
  expect(deleteProject).not.toHaveBeenCalled()
  await user.click(screen.getByRole('button', { name: 'Delete project?' }))
  await waitFor(() => expect(screen.getByRole('combobox', { name: 'Project' })).toHaveTextContent('set-a'))
  expect(deleteProject).toHaveBeenCalledWith('set-b')
})

test('another project opens once its pages are read, and only they are asked for', async () => {
  const pages = { 'set-a': [pageEntry('Home')], 'set-b': [pageEntry('Cart'), pageEntry('Pay')] }
  let answer = () => {}
  const read = vi.fn(async (_: string, id?: string | null) => {
    // Only a read that names a project is held back; the first one, without an id, answers at
    // once. `answer` then releases the pending read.
    if (id) await new Promise<void>(resolve => (answer = resolve))
    const open = id === 'set-b' ? id : 'set-a'
    return { ...structuredClone(snapshot), pages: { [open]: pages[open] } }
  })
  const { user, snapshot } = openDesign({
    snapshot: { projects: [projectNamed('set-a'), projectNamed('set-b')] },
    studio: { snapshot: read },
  })
  expect(await screen.findByText('Feature canvas · 1 screen')).toBeVisible()
  await user.click(await projectSelect())
  await user.click(await screen.findByRole('option', { name: 'set-b' }))
  await waitFor(() => expect(read).toHaveBeenLastCalledWith('northwind', 'set-b'))
  // Until the pages of 'set-b' arrive, the old project stays selected with its own canvas, so the
  // two never mix.
  expect(await projectSelect()).toHaveTextContent('set-a')
  expect(screen.getByText('Feature canvas · 1 screen')).toBeVisible()
  await act(async () => answer())
  expect(await screen.findByText('Feature canvas · 2 screens')).toBeVisible()
  expect(await projectSelect()).toHaveTextContent('set-b')
  // One read at the start and one for the chosen project: opening it needs no further refresh.
  expect(read).toHaveBeenCalledTimes(2)
})

const THREE = { projects: ['set-a', 'set-b', 'set-c'].map(id => projectNamed(id)) }
const projectSelect = () => screen.findByRole('combobox', { name: 'Project' })

test('a project chosen while another is being deleted stays open', async () => {
  // Replaced by the promise's resolver once deletion is asked for; until then it does nothing.
  let answer = (_: boolean) => {}
  const deleteProject = () => new Promise<boolean>(resolve => (answer = resolve))
  const { user, snapshot } = openDesign({ snapshot: THREE, studio: { deleteProject } })
  await user.click(await screen.findByRole('button', { name: 'Delete project' }))
  await user.click(screen.getByRole('button', { name: 'Delete project?' }))
  await user.click(await projectSelect())
  await user.click(await screen.findByRole('option', { name: 'set-c' }))
  // Drops 'set-a' before the deletion is answered, so that the refresh that follows no longer
  // lists it.
  snapshot.projects = snapshot.projects.slice(1)
  await act(async () => answer(true))
  await user.click(await projectSelect())
  // Its disappearance shows that the refresh has arrived; only then does the selection of 'set-c'
  // prove anything.
  await waitFor(() => expect(screen.queryByRole('option', { name: 'set-a' })).toBeNull())
  expect(screen.getByRole('option', { name: 'set-c' })).toHaveAttribute('aria-selected', 'true')
})

test('a name that is being typed doesn’t go to the import that opens meanwhile', async () => {
  let answer = (_: ImportResult) => {}
  const importDesign = () => new Promise<ImportResult>(resolve => (answer = resolve))
  const renameProject = vi.fn(async () => null)
  const { user } = openDesign({ snapshot: THREE, studio: { importDesign, renameProject } })
  await user.click(await screen.findByRole('button', { name: 'Import' }))
  // Starts renaming 'set-a' while the import is still pending.
  await user.dblClick(await projectSelect())
  await user.type(await screen.findByRole('textbox', { name: 'Project name' }), 'Shop')
  await act(async () =>
    answer({ ok: true, projectId: 'set-b', name: 'set-b', pages: 1, warnings: [], theme: 'none' }),
  )
  // The import has opened 'set-b', which ends the renaming of 'set-a', so Enter finds no field
  // that could save 'Shop' under either project.
  expect(await projectSelect()).toHaveTextContent('set-b')
  await user.keyboard('{Enter}')
  expect(renameProject).not.toHaveBeenCalled()
})

test('reads an import’s canvases once, and again only after a failure', async () => {
  // Fails without throwing at first, which is enough for the project to be forgotten and read
  // again later.
  const decomposeImport = vi.fn(async () => ({ ok: false, canvases: 0, warnings: [], error: 'Busy.' }))
  const given = {
    snapshot: { projects: [projectNamed('import', { origin: 'import', canvasesPending: 2 })] },
    studio: { decomposeImport },
  }
  const first = openDesign(given)
  expect(await screen.findByText('Busy.')).toBeVisible()
  // The same project has to be mounted anew for another try, as the effect doesn't repeat by
  // itself after a failure.
  first.unmount()
  decomposeImport.mockResolvedValue({ ok: true, canvases: 2, warnings: [], error: '' })
  openDesign(given)
  await waitFor(() => expect(decomposeImport).toHaveBeenCalledTimes(2))
})

test('leaves an import’s canvases to the turn that holds them', async () => {
  const decomposeImport = vi.fn()
  // A draft alone makes the project count as held, whatever its canvases still pending.
  const draft = { id: 'd', instruction: 'Blue', createdAt: '', updatedAt: '', stage: 'author' } as never
  const held = projectNamed('held', { origin: 'import', canvasesPending: 1, draft })
  openDesign({ snapshot: { projects: [held] }, studio: { decomposeImport } })
  // Waits until the project is on screen, so that the missing call isn't merely one that hasn't
  // come yet.
  expect(await projectSelect()).toHaveTextContent('held')
  expect(decomposeImport).not.toHaveBeenCalled()
})
