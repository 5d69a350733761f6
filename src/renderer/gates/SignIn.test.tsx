import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { stubDesktop } from '../testing/desktop-stub.ts'
import { SignIn } from './SignIn.tsx'

const refused = (sentence: string) =>
  new Error(`Error invoking remote method 'auth:verifyOtp': Error: ${sentence}`)

async function askForCode(verifyOtp = vi.fn(), place?: 'terminal') {
  const sendOtp = vi.fn(async (_email: string) => place)
  stubDesktop({ auth: { sendOtp, verifyOtp } })
  const user = userEvent.setup()
  render(<SignIn />)
  await user.type(screen.getByLabelText('Email'), ' ada@example.com {Enter}')
  expect(sendOtp).toHaveBeenCalledExactlyOnceWith('ada@example.com')
  return { user, sendOtp, verifyOtp, code: await screen.findByLabelText('Code sent to ada@example.com') }
}

it('sends nothing to an e-mail of spaces', async () => {
  const sendOtp = vi.fn()
  stubDesktop({ auth: { sendOtp } })
  render(<SignIn />)
  expect(screen.getByLabelText('Email')).toHaveFocus()
  await userEvent.type(screen.getByLabelText('Email'), '   {Enter}')
  expect(screen.getByRole('button', { name: 'Send code' })).toBeDisabled()
  expect(sendOtp).not.toHaveBeenCalled()
})

it('verifies six digits at once, and once', async () => {
  const { user, code, verifyOtp } = await askForCode(vi.fn(() => new Promise(() => {})))
  await user.type(code, '12 34 567')
  expect(code).toHaveValue('123456')
  await user.type(code, '{Backspace}9')
  expect(verifyOtp).toHaveBeenCalledExactlyOnceWith('ada@example.com', '123456')
})

it('shows why a code was refused and takes another', async () => {
  const verifyOtp = vi
    .fn()
    .mockRejectedValueOnce(refused('That code is wrong.'))
    .mockReturnValue(new Promise(() => {}))
  const { user, code } = await askForCode(verifyOtp)
  await user.type(code, '111111')
  expect(await screen.findByRole('alert')).toHaveTextContent('That code is wrong.')
  expect(code).toHaveValue('')
  await user.type(code, '222222')
  await waitFor(() => expect(verifyOtp).toHaveBeenLastCalledWith('ada@example.com', '222222'))
})

it('sends another code when the first one never came', async () => {
  const { user, sendOtp } = await askForCode()
  await user.click(screen.getByRole('button', { name: 'Send a new code' }))
  expect(sendOtp.mock.calls).toEqual([['ada@example.com'], ['ada@example.com']])
  expect(await screen.findByLabelText('Code sent to ada@example.com')).toBeVisible()
})

it('keeps the e-mail when the founder goes back for another one', async () => {
  const { user } = await askForCode()
  await user.click(screen.getByRole('button', { name: '← Different email' }))
  expect(screen.getByLabelText('Email')).toHaveDisplayValue(/ada@example.com/)
})

it.each(['terminal', undefined] as const)('says where the code is: %s', async place => {
  const { user, code } = await askForCode(vi.fn().mockRejectedValue(refused('That code is wrong.')), place)
  if (place) expect(code).toHaveAccessibleDescription(/in the terminal/)
  else expect(code).not.toHaveAccessibleDescription()
  await user.type(code, '111111')
  const refusal = place ? /^That code is wrong\. .* in the terminal/ : 'That code is wrong.'
  await waitFor(() => expect(code).toHaveAccessibleDescription(refusal))
})
