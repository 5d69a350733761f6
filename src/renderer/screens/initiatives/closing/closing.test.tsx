/*
 * Tests the closing parts of an initiative through what a founder sees and presses, with API
 * procedures answered by stubs given to each render. The release card gets its data as props,
 * while the panels read theirs through the stubs. `review`, `automation`, `observation`, `task`
 * and `ad` are base records from which the tests vary single fields.
 */
import type { ClosingReview, InitiativeAd, SetupItem, WorkItem } from '@quorvane/api-server'
import { emptyWorkDocument } from '@quorvane/operating-contracts'
import { screen, within } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { refusal } from '../../../testing/api-stub.ts'
import { READY_RUNTIMES } from '../../../testing/records.ts'
import { renderAccessor, renderScreen } from '../../../testing/render-screen.tsx'
import { ClosingReviewCard } from './ClosingReviewCard.tsx'
import { useInitiativeCloseout } from './closeout.data.ts'
import { InitiativeAds } from './InitiativeAds.tsx'
import { InitiativeObservations } from './InitiativeObservations.tsx'
import { InitiativeWork } from './InitiativeWork.tsx'
import { SetupItemCard } from './SetupItemCard.tsx'
import { connectRoute, setupBuildStatus } from './setup-builds.ts'
import { WorkspaceSetupPanel } from './WorkspaceSetupPanel.tsx'

/**
 * Releasable and without founder steps, so a test names only the field it is about.
 */
const review: ClosingReview & { releasable: boolean } = {
  artifactId: 'r1',
  summary: 'Five times faster.',
  answers: [{ question: 'followups', status: 'unclear', evidence: 'None yet.' }],
  founderSteps: [],
  releasable: true,
}
const automation: SetupItem = { id: 'a', kind: 'automation', name: 'Weekly check', enabled: false }
/**
 * 'paused' is neither planned nor active, so the chip shows the status as it comes.
 */
const observation: SetupItem = { id: 'o', kind: 'observation', name: 'Load times', status: 'paused' }
const WARNING = /^No observation is linked yet/

/**
 * Returns the `onRelease` spy and `busy` together with the render's own helpers, so a test can
 * press and then look at the spy.
 */
const card = (fields: Partial<typeof review>, setup: SetupItem[] = [], busy = false) => {
  const done = { busy, onRelease: vi.fn() }
  return {
    ...done,
    ...renderScreen(<ClosingReviewCard review={{ ...review, ...fields }} setup={setup} {...done} />),
  }
}

it('releases, and warns while nothing would measure the outcome', async () => {
  // An automation alone doesn't measure anything, so the warning has to be there.
  const { user, onRelease, unmount } = card({}, [automation])
  expect(screen.getByText('Follow-ups')).toHaveTextContent('Unclear')
  expect(screen.getByText(WARNING)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Mark released' }))
  expect(onRelease).toHaveBeenCalledOnce()
  // The first card must go, or its warning would still be found after the second render.
  unmount()
  card({}, [automation, observation])
  expect(screen.queryByText(WARNING)).toBeNull()
  expect(screen.getByText('paused')).toBeVisible()
})

it('turns on what was prepared, and tells of a failure beside it alone, until it is on', async () => {
  // A second automation that is off, to show that a failure stays with the one that was pressed.
  const other = { ...automation, id: 'b', name: 'Letter' }
  // Both renders keep the same two positions, so the second one updates the cards instead of
  // building new ones.
  const shown = (enabled: boolean) => (
    <>
      <SetupItemCard item={{ ...automation, enabled }} />
      <SetupItemCard item={other} />
    </>
  )
  const { user, called, rerender } = renderScreen(shown(false), {
    setAutomationEnabled: () => {
      throw new Error('Lost')
    },
  })
  await user.click(screen.getAllByRole('button', { name: 'Turn on' })[0]!)
  // Exactly one alert: the other card has a mutation of its own and stays quiet.
  expect(await screen.findAllByRole('alert')).toHaveLength(1)
  expect(called('setAutomationEnabled')[0]!.input).toMatchObject({ id: 'a', enabled: true })
  // The stub has failed, so the item is turned on by the new props. The failed control is replaced
  // by the chip, and its alert leaves with it.
  rerender(shown(true))
  expect(screen.queryByRole('alert')).toBeNull()
})

it('releases once, however often it is pressed', async () => {
  const { user, onRelease } = card({}, [], true)
  // The card is busy from the start, as during a release under way, so neither of the two clicks
  // may get through.
  await user.dblClick(screen.getByRole('button', { name: 'Mark released' }))
  expect(onRelease).not.toHaveBeenCalled()
})

it('offers no release before there is something to release', () => {
  card({ releasable: false })
  // "Open document" is a link, so without the release no button is left at all.
  expect(screen.queryByRole('button')).toBeNull()
  expect(screen.queryByText(WARNING)).toBeNull()
})

it('tells why a release was refused', async () => {
  const { result } = renderAccessor(useInitiativeCloseout, {
    markInitiativeReleased: () => {
      throw refusal('CONFLICT', 'This initiative is not waiting for its release.')
    },
  })
  // The failure arrives in two ways: the promise rejects at once for the caller, while `error`
  // follows with a later render and is therefore polled.
  await expect(result.current.release('m1')).rejects.toThrow()
  await expect.poll(() => result.current.error).toBe('This initiative is not waiting for its release.')
})

/**
 * The id serves as the title too, so rows and blockers can be read by name. `fields` comes last
 * and can override the mission as well.
 */
const task = (id: string, fields: object): WorkItem => ({
  id,
  document: { ...emptyWorkDocument('task', id), missionId: 'm1', ...fields },
  locked: false,
  sourceDiscussionId: null,
  createdAt: '',
  updatedAt: '',
})

// The last three records are each left out for another reason: archived, a goal, or of another
// mission.
it('lists the tasks of this initiative alone, with what holds them up', async () => {
  renderScreen(<InitiativeWork missionId="m1" />, {
    listWorkItems: [
      task('Map', { status: 'done' }),
      task('Touch', { status: 'in_progress', dependencyIds: ['Map', 'gone'] }),
      task('Message', { dependencyIds: ['Touch', 'Map'] }),
      task('Archived', { archived: true }),
      task('Goal', { goal: { state: 'planned', nextStep: '' } }),
      task('Elsewhere', { missionId: 'm2' }),
    ],
  })
  const rows = await screen.findAllByRole('listitem')
  // The text runs together without spaces: title, blockers, status. Touch waits for Map, which is
  // done, and for 'gone', which has no record, so it shows no blocker. Message names Touch alone,
  // since Map is done.
  expect(rows.map(row => row.textContent)).toEqual([
    'MapDone',
    'TouchIn progress',
    'MessageBlocked by TouchBacklog',
  ])
  // Three tasks are left after the filter, and of those Map is done.
  expect(screen.getByText('1 of 3 tasks completed')).toBeVisible()
})

it('starts one Build from exactly the brief that was reviewed, however often it is tried', async () => {
  const starts: unknown[] = []
  const { user, address } = renderScreen(
    <WorkspaceSetupPanel conversationId="d1" setupWork={1} closed={false} />,
    {
      getWorkspaceSetup: {
        conversationId: 'd1',
        intakeId: 'i1',
        completedAt: null,
        briefs: [
          {
            artifactId: 'b1',
            versionId: 'v1',
            title: 'Bookings',
            brief: 'Read them.\n',
            capability: 'sales',
          },
        ],
        builds: [{ id: 'x', title: 'Earlier', status: 'Resolved', route: '/settings/integrations?open=x' }],
      },
      getNativeRuntimes: READY_RUNTIMES,
      getWorkspace: { workingDirectories: ['/code'] } as never,
      // Records the input before it answers, so the refused first attempt is kept for the
      // comparison too.
      startWorkspaceSetupBuild: input => {
        starts.push(input)
        if (starts.length === 1) throw refusal('CONFLICT', 'Not now.')
        return { sessionId: 'new' }
      },
    },
  )
  expect(await screen.findByRole('link', { name: 'connect it in Sources' })).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Start setup Build' }))
  const form = screen.getByRole('form')
  const start = await within(form).findByRole('button', { name: /^Start/ })
  // The button is disabled at first, and a click before it is enabled would do nothing.
  await expect.poll(() => start.hasAttribute('disabled')).toBe(false)
  await user.click(start)
  expect(await within(form).findByText('Not now.')).toBeVisible()
  // The same button again: after the refusal the form is still there, with nothing to fill in
  // anew.
  await user.click(start)
  // The stub's session id is 'new', so this is the room of the started Build, with the
  // conversation to return to.
  await expect.poll(address).toBe('/build/new?setupReturn=d1')
  expect(starts[0]).toMatchObject({ missionId: 'd1', briefVersionId: 'v1', workingDirectory: '/code' })
  // The second attempt sends the same input as the first, so a refusal changes nothing about what
  // is started.
  expect(starts[1]).toEqual(starts[0])
})

// A route that already has a query gets the return joined with '&', one without gets it with '?'.
it.each([
  ['/settings/integrations?open=x', '/settings/integrations?open=x&setupReturn=d'],
  ['/settings/integrations', '/settings/integrations?setupReturn=d'],
])('keeps the way back on %s', (route, address) => expect(connectRoute(route, 'd')).toBe(address))

it('shows a status that it doesn’t know as it comes', () => {
  expect(['Resolved', 'Resting'].map(setupBuildStatus)).toEqual(['Finished', 'Resting'])
})

const ad = { adId: 'a1', name: 'Spring', platform: 'linkedin', status: 'active', currency: 'EUR' }

// The first row has no spending. Since `getByText` matches the whole text, it also proves that no
// "spent" is appended.
it.each([
  [null, '€5.00 a day'],
  [1234, '€5.00 a day · €12.34 spent'],
])('tells what an ad costs, with %s cents spent', async (spendCents, words) => {
  renderScreen(<InitiativeAds missionId="m1" />, {
    listInitiativeAds: [{ ...ad, dailyBudgetCents: 500, spendCents }] as InitiativeAd[],
  })
  expect(await screen.findByText('Spring · LinkedIn')).toBeVisible()
  expect(screen.getByText(words)).toBeVisible()
})

it('says nothing of ads where there are none', async () => {
  const { called, container } = renderScreen(<InitiativeAds missionId="m1" />, { listInitiativeAds: [] })
  // The container is empty before the read begins as well, so the test first waits for the call.
  await expect.poll(() => called('listInitiativeAds')).toHaveLength(1)
  expect(container).toBeEmptyDOMElement()
})

it('shows what watches this initiative, with the latest finding', async () => {
  // `id` is the name here, and the one empty measure is there to be counted.
  const observe = (name: string, missionId: string, latestCheck: object | null = null) =>
    ({
      id: name,
      config: { name, observation: { missionId, status: 'active', measures: [{}] } },
      latestCheck,
    }) as never
  renderScreen(<InitiativeObservations missionId="m1" />, {
    listObservations: {
      observations: [
        observe('Bookings', 'm1', { overall: 'needs_attention', headline: '', nextAction: 'Ask Kiel.' }),
        observe('Elsewhere', 'm2'),
      ],
    } as never,
  })
  // Taking the rest apart shows that the observation of 'm2' is not listed.
  const [row, ...others] = await screen.findAllByRole('listitem')
  expect(others).toEqual([])
  // The headline is empty, so the next action stands in its place after the finding.
  expect(row).toHaveTextContent('Bookingsactive · 1 measuresneeds attention · Ask Kiel.')
  expect(screen.getByRole('link', { name: 'New observation' })).toHaveAttribute(
    'href',
    '/observe/new?missionId=m1',
  )
})
