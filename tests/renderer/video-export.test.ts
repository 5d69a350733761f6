// Only a real browser plays, mixes and records.
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { goTo, type Sample, startSample } from './sample-window.ts'

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

test('a storyboard becomes one video with its subtitles', async () => {
  const founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  const [workspace] = await founder.listWorkspaces()
  const workspaceSlug = workspace!.slug
  const [project] = await founder.listVideoProjects({ workspaceSlug })
  const projectId = project!.id
  const { document } = await founder.getVideoProject({ workspaceSlug, projectId })
  // Two scenes cut from 0.5 to 1.5 seconds last one second each, so the video should last about
  // two. The title holds a colon and a slash on purpose, for the file names below. The revision
  // just read is sent along as the one this change builds on.
  await founder.saveVideoProject({
    workspaceSlug,
    projectId,
    expectedRevision: document.revision,
    document: {
      ...document,
      title: 'Spring: 1/2',
      scenes: document.scenes
        .slice(0, 2)
        .map(scene => ({ ...scene, trimStartSeconds: 0.5, trimEndSeconds: 1.5 })),
    },
  })

  const { page, failures } = await sample.open()
  await goTo(page, `/video/${projectId}`)
  const ready = page.getByRole('heading', { name: /^Export ready/ })
  // Either text ends a try without a finished file.
  const interrupted = page.getByText(/Keep the studio open while exporting\.$|Playback stalled/)
  // On a busy machine an export refuses to record an uneven cut, and is started again.
  for (let tries = 0; tries < 8 && !(await ready.isVisible()); tries++) {
    // At most eight tries are made; if none succeeds, the download below finds no button and the
    // test fails.
    await page.getByRole('button', { name: 'Export cut' }).click()
    await ready.or(interrupted).waitFor()
  }
  // The wait for the download starts together with the click, as the event could otherwise pass
  // unheard.
  const saved = async (name: string) => {
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('button', { name }).click(),
    ])
    return { name: download.suggestedFilename(), bytes: await readFile(await download.path()) }
  }
  const video = await saved('Download video')
  // Colon and slash each become a hyphen: 'Spring: 1/2' gives 'Spring- 1-2'. The ending depends on
  // the format the browser records.
  expect(video.name).toMatch(/^Spring- 1-2\.(webm|mp4)$/)
  expect(video.bytes.length).toBeGreaterThan(10_000)
  const subtitles = await saved('Download subtitles')
  expect(subtitles).toMatchObject({ name: 'Spring- 1-2.srt' })
  // The second subtitle begins at the very moment the first one ends, counted in the cut video and
  // not in the source clips.
  expect(subtitles.bytes.toString()).toBe(
    '1\n00:00:00,000 --> 00:00:01,000\nThe first boats are back.\n\n2\n00:00:01,000 --> 00:00:02,000\nYour berths fill themselves.\n',
  )
  // The file tells its length, and holds no gap between the scenes.
  const seconds = await page
    .getByRole('region', { name: /^Export ready/ })
    .locator('video')
    .evaluate(async (element: HTMLVideoElement) => {
      // The length can be NaN before the data is read, or Infinity. Both fail the comparison with
      // 1e6, so the negated form goes on waiting, where 'duration >= 1e6' would let NaN through.
      while (!(element.duration < 1e6)) await new Promise(done => setTimeout(done, 50))
      return element.duration
    })
  // Around the expected two seconds there is room for uneven recording, but not for a lost scene.
  expect(seconds).toBeGreaterThan(1.5)
  expect(seconds).toBeLessThan(3)
  expect(failures).toEqual([])
})
