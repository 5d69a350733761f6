// The founder accepts what Builds have made while agents begin others.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { goTo, type Sample, startSample } from './sample-window.ts'
import { pressWhatSlidesThere } from './slides-there.ts'

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

test('a press that was meant for one Build accepts no other that has just slid there', async () => {
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  const begin = (objective: string) =>
    founder.startBuildSession({ workspaceSlug: workspace!.slug, objective })
  for (const objective of ['Mend the map', 'Mend the harbour'])
    await founder.stopMission(await begin(objective))
  const { page } = await sample.open()
  await goTo(page, '/build')
  const accept = (title: string) => page.getByRole('button', { name: `Mark complete: ${title}` })
  await pressWhatSlidesThere(accept('Mend the map'))
  await begin('Mend the pier')
  await accept('Mend the pier').waitFor()
  await accept('Mend the map').press('Enter')
  await accept('Mend the map').waitFor({ state: 'detached' })
  expect(await accept('Mend the harbour').count()).toBe(1)
})
