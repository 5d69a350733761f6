import type { OperatingDocument } from '@quorvane/api-server'
import { screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { stubDesktop } from '../../testing/desktop-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { SettingsAgentPosture } from './SettingsAgentPosture.tsx'

const skill = {
  slug: 'write-for-customers',
  kind: 'skill',
  title: 'Write',
  archived: false,
} as OperatingDocument
const AUTOMATIONS = { automations: [] } as never

test('each choice is saved with those before it, and one that was refused goes back', async () => {
  let posture = { stage: 'growth', kept: 'by a later version' } as Record<string, unknown>
  let refuses = false
  const { called, user } = renderScreen(<SettingsAgentPosture />, {
    listAutomations: AUTOMATIONS,
    listOperatingDocuments: () => ({ documents: [skill], posture }),
    saveOperatingDocument: ({ content }) => {
      if (refuses) throw refusal('BAD_REQUEST', 'Not now.')
      posture = JSON.parse(content)
      return null
    },
  })
  expect(await screen.findByRole('combobox', { name: 'Stage of the company' })).toHaveTextContent('Growing')
  await user.click(screen.getByRole('combobox', { name: 'Risk' }))
  await user.click(screen.getByRole('option', { name: 'Bold' }))
  await user.click(screen.getByRole('switch', { name: 'Write' }))
  await waitFor(() => expect(called('saveOperatingDocument')).toHaveLength(2))
  expect(posture).toEqual({
    stage: 'growth',
    riskTolerance: 'bold',
    skillsOff: ['write-for-customers'],
    kept: 'by a later version',
  })
  refuses = true
  await user.click(screen.getByRole('switch', { name: 'Write' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('Not now.')
  await waitFor(() => expect(screen.getByRole('switch', { name: 'Write' })).not.toBeChecked())
})

test('a model key is proved, kept and never shown again', async () => {
  const save = vi.fn(async (_account: string, key: string | null) => {
    if (key === 'sk-wrong') throw new Error('DeepSeek rejected this API key. Check it and try again.')
    return { configured: key !== null }
  })
  stubDesktop({ deepseek: { status: async () => ({ configured: false }), save } })
  const { user } = renderScreen(<SettingsAgentPosture />, {
    listAutomations: AUTOMATIONS,
    listOperatingDocuments: { documents: [skill], posture: null },
  })
  const field = await screen.findByLabelText('DeepSeek API key')
  await user.type(field, 'sk-wrong{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent('DeepSeek rejected this API key.')
  await user.clear(field)
  await user.type(field, 'sk-right{Enter}')
  await user.click(await screen.findByRole('button', { name: 'Remove key' }))
  expect(await screen.findByLabelText('DeepSeek API key')).toHaveValue('')
  expect(save.mock.calls.at(-1)).toEqual(['account-1', null])
})
