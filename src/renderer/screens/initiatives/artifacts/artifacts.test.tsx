/*
 * Runs the artifact screen against stubbed answers, and the heading helper and the diff on their
 * own. Most cases go through open, which mounts the screen at a route and lets a case replace
 * single answers; handoff builds on it for Studio content. The address is checked as well as the
 * page, since the chosen version lives in the query string.
 */
import { render, screen, within } from '@testing-library/react'
import { expect, it } from 'vitest'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { ArtifactView } from './ArtifactView.tsx'
import { stripDuplicateHeading } from './artifact.model.ts'
import { DiffView } from './DiffView.tsx'

/**
 * The heading repeats the title in capitals, so the first test can prove that the comparison
 * ignores case.
 */
const artifact = {
  id: 'a1',
  title: 'Letter',
  type: 'document',
  content: '# LETTER\n\nAhoy!',
  updatedAt: '2026-01-02T10:00:00Z',
}
const version = {
  id: 'v1',
  createdAt: '2026-01-01T10:00:00Z',
  source: 'agent_run' as const,
  reason: 'Shorter.',
  shortHash: 'abcd1234',
}

/**
 * Answers given by a case are spread last and so replace the defaults of the same name.
 */
const open = (answers = {}, route = '/artifacts/a1') =>
  renderScreen(
    <ArtifactView />,
    {
      getArtifact: artifact,
      listCompanyLibrary: [],
      listArtifactVersions: [version],
      getArtifactVersion: { ...version, previousContent: 'one', newContent: 'two\nthree' },
      ...answers,
    },
    { route, path: '/artifacts/:artifactId' },
  )

// Going from "one" to "two\nthree" adds two lines and removes one, hence +2 and −1.
it('shows the document under its title, and what one save changed', async () => {
  const { user, address } = open()
  expect(await screen.findByText('Ahoy!')).toBeVisible()
  expect(screen.getAllByRole('heading', { name: /letter/i })).toHaveLength(1)
  await user.click(screen.getByRole('button', { name: /Versions/ }))
  await user.click(within(screen.getByRole('dialog')).getByRole('button', { name: /Shorter/ }))
  expect(address()).toBe('/artifacts/a1?v=v1')
  expect(await screen.findByText('+2')).toBeVisible()
  expect(screen.getByText('−1')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'View latest →' }))
  expect(address()).toBe('/artifacts/a1')
  // The same choice by keyboard: Enter opens the menu, one ArrowDown moves from Latest to the only
  // version, and Enter picks it.
  screen.getByRole('button', { name: /Versions/ }).focus()
  await user.keyboard('{Enter}{ArrowDown}{Enter}')
  expect(address()).toBe('/artifacts/a1?v=v1')
  await user.click(screen.getByRole('button', { name: 'View latest →' }))
  expect(screen.getByText('Ahoy!')).toBeVisible()
})

it.each([
  ['business_measurement', '/insights?snapshot=a1'],
  ['video_project', '/video/a1'],
])('opens a %s on its own screen', async (type, to) => {
  const { address } = open({ getArtifact: { ...artifact, type } })
  await expect.poll(address).toBe(to)
})

it.each([
  [true, 1],
  [false, 0],
])('leads to the editor of a document where it can be edited: %s', async (editable, links) => {
  open({ listCompanyLibrary: [{ id: 'a1', editable }] })
  await screen.findByText('Ahoy!')
  await expect.poll(() => screen.queryAllByRole('link', { name: 'Edit in Library' })).toHaveLength(links)
})

it('says when there is no such document', async () => {
  open({ getArtifact: null })
  expect(await screen.findByRole('heading', { name: 'Artifact not found' })).toBeVisible()
})

const handoff = (content: unknown) =>
  open({ getArtifact: { ...artifact, type: 'studio_design_handoff', content: JSON.stringify(content) } })

// All three are valid JSON, yet none is a plain object. The outer brackets hold the arguments, so
// the first case is an empty array.
it.each([[[]], [null], ['text']])('shows nothing of a hand-off that is %j', async content => {
  handoff(content)
  expect(await screen.findByText(/malformed/)).toBeVisible()
})

it('reads each field of a hand-off for itself, and shows dark pictures where there are any', async () => {
  const webp = (screenId: string, dataBase64: string) => ({ screenId, mimeType: 'image/webp', dataBase64 })
  // Odd entries sit among good ones on purpose: the PNG is dropped, which leaves two figures; "b"
  // has no name and becomes "Screen"; the object given as projectId shows as a dash.
  const { user } = handoff({
    checkpoint: 4,
    projectId: { odd: true },
    screens: [{ id: 'a', name: 'Board' }, null, { id: 'b' }],
    screenshots: [webp('a', 'AA'), webp('b', 'BB'), { ...webp('a', 'PP'), mimeType: 'image/png' }],
    screenshotsDark: [webp('a', 'DD')],
  })
  const [board, unnamed] = await screen.findAllByRole('figure')
  await user.click(screen.getByRole('button', { name: 'Dark' }))
  // The last two characters of a data URL are the payload here, so "b", which has no dark picture,
  // still ends in BB.
  const sources = [board!, unnamed!].map(one => one.querySelector('img')?.getAttribute('src')?.slice(-2))
  expect(sources).toEqual(['DD', 'BB'])
  expect(unnamed).toHaveTextContent('Screen')
  expect(screen.getByText('Project').nextSibling).toHaveTextContent('—')
  expect(screen.getByText('Checkpoint').nextSibling).toHaveTextContent('4')
})

// Kept as they are: a fourth-level heading, one after a blank line, another title, and a # whose
// words stand on the next line.
it.each([
  ['## letter  \n\nx', 'x'],
  ['#### Letter\n\nx', '#### Letter\n\nx'],
  ['\n# Letter\n\nx', '\n# Letter\n\nx'],
  ['# Other\n\nx', '# Other\n\nx'],
  ['#\nLetter\n\nx', '#\nLetter\n\nx'],
])('strips a heading only where it repeats the title: %j', (content, shown) => {
  expect(stripDuplicateHeading('Letter', content)).toBe(shown)
})

// Rendered as Markdown, a lone fence, an HTML comment and a link definition would show no text of
// their own.
it.each(['```js', '<!-- Ask nobody. -->', '[berths]: https://example.com'])(
  'shows a changed line that a page would leave out: %s',
  line => {
    render(<DiffView before="" after={line} />)
    expect(screen.getByText(line)).toBeVisible()
  },
)
