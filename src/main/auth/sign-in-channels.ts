import { z } from 'zod'
import type { DesktopGate } from '../security/gate.ts'
import type { ApplicationWindow } from '../window/application-window.ts'
import type { DesktopAuthService } from './sign-in.ts'

const code = z.string().catch('')
const email = code.transform(value => value.trim())

export function registerDesktopAuthIpc(
  gate: DesktopGate,
  auth: DesktopAuthService,
  window: ApplicationWindow,
) {
  gate.handleDesktopIpc('auth:getSession', [], () => auth.refresh())
  gate.handleDesktopIpc('auth:sendOtp', [email], address => auth.sendOtp(address))
  gate.handleDesktopIpc('auth:verifyOtp', [email, code], (address, otp) => auth.verifyOtp(address, otp))
  gate.handleDesktopIpc('auth:signOut', [], () => auth.signOut())
  auth.subscribe(session => window.push('auth:onChanged', session))
}
