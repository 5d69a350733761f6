import { screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { openDesign, projectNamed } from '../testing.tsx'
import { canvasesNote, importNote, projectOptions } from './project-options.ts'

test('offers the designs that this machine does not hold', () => {
  const design = (jobId: string, projectId: string, checkpoint = 2) => ({
    jobId,
    title: jobId,
    projectId,
    checkpoint,
  })
  const copy = projectNamed('copy', { handoff: { projectId: 'far', checkpoint: 2 } })
  const designs = [design('own', 'set-a'), design('held', 'far'), design('newer', 'far', 3)]
  expect(projectOptions([projectNamed('set-a'), copy], designs).map(({ value }) => value)).toEqual([
    'set-a',
    'copy',
    'design:newer',
  ])
})

test('says what an import brought', () => {
  const brand = { ok: true as const, projectId: 'p', name: 'Brand', pages: 4 }
  expect(importNote({ ...brand, theme: 'reading', warnings: ['a', 'b', 'c'] })).toBe(
    'Brand: 4 pages · reading the theme · 3 warnings',
  )
  expect(canvasesNote({ ok: true, canvases: 1, warnings: ['a', 'b', 'c'] })).toBe('a (2 more)')
  expect(canvasesNote({ ok: true, canvases: 1, warnings: [] })).toBeNull()
})

test('creates a project and opens it; deletes one after a second press', async () => {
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
  expect(screen.queryByRole('button', { name: 'Delete project' })).toBeNull()
  await user.keyboard('  {Enter}')
  expect(createProject).not.toHaveBeenCalled()
  await user.keyboard('Shop{Enter}')
  await waitFor(() => expect(screen.getByRole('combobox', { name: 'Project' })).toHaveTextContent('Shop'))

  await user.click(screen.getByRole('button', { name: 'Delete project' }))
  expect(deleteProject).not.toHaveBeenCalled()
  await user.click(screen.getByRole('button', { name: 'Delete project?' }))
  await waitFor(() => expect(screen.getByRole('combobox', { name: 'Project' })).toHaveTextContent('set-a'))
  expect(deleteProject).toHaveBeenCalledWith('set-b')
})

test('reads an import’s canvases once, and again only after a failure', async () => {
  const decomposeImport = vi.fn(async () => ({ ok: false, canvases: 0, warnings: [], error: 'Busy.' }))
  const given = {
    snapshot: { projects: [projectNamed('import', { origin: 'import', canvasesPending: 2 })] },
    studio: { decomposeImport },
  }
  const first = openDesign(given)
  expect(await screen.findByText('Busy.')).toBeVisible()
  first.unmount()
  decomposeImport.mockResolvedValue({ ok: true, canvases: 2, warnings: [], error: '' })
  openDesign(given)
  await waitFor(() => expect(decomposeImport).toHaveBeenCalledTimes(2))
})
