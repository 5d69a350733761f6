import { screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { WorkspaceSetup } from './WorkspaceSetup.tsx'

const READY = {
  availability: 'online' as const,
  executionDevice: { kind: 'desktop' as const, name: 'Mac' },
  default: { engine: 'claude' as const, model: 'claude-opus-5-5' },
  probes: null,
  claude: true,
  codex: false,
  deepseek: false,
}
const ALONE = {
  ...READY,
  availability: 'offline' as const,
  executionDevice: null,
  default: null,
  claude: false,
}

test('starts the conversation that sets the workspace up', async () => {
  const { address, user } = renderScreen(<WorkspaceSetup />, {
    getNativeRuntimes: READY,
    getWorkspaceSetup: () => null,
    startWorkspaceSetup: { sessionId: 'intake-1' },
    listMissionBoard: [],
  })
  await screen.findByText(/^Setup runs on/)
  await user.click(screen.getByRole('button', { name: 'Start the conversation' }))
  await waitFor(() => expect(address()).toBe('/initiatives/intake-1'))
})

test('a founder without agent tools sets it up by hand, and loses no word to a refusal', async () => {
  let refused = true
  const { address, called, user } = renderScreen(<WorkspaceSetup />, {
    getNativeRuntimes: ALONE,
    getWorkspaceSetup: () => null,
    finishWorkspaceSetup: () => {
      if (refused) throw refusal('CONFLICT', 'Not now.')
      return undefined as never
    },
  })
  expect(screen.getByRole('button', { name: 'Start the conversation' })).toBeDisabled()
  await user.type(screen.getByLabelText(/^What does the company offer/), 'Tea for offices')
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('Not now.')
  refused = false
  await user.click(screen.getByRole('button', { name: 'Finish setup' }))
  await waitFor(() => expect(address()).toBe('/initiatives/new'))
  expect(called('finishWorkspaceSetup').at(-1)?.input).toEqual({
    workspaceSlug: 'northwind',
    profile: '## What it offers, and to whom\n\nTea for offices',
  })
})
