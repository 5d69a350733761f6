import type { CodePlace } from '@shared/session.ts'
import { useSyncExternalStore } from 'react'
import { createBrowserAuth } from './browser-auth.ts'
import { desktopBridge } from './desktop.ts'
import { ipcErrorMessage, unwrapIpcError } from './errors.ts'
import { fetchOwn } from './own-server.ts'
import { API_URL } from './server-address.ts'
import { createSessionReader } from './session.ts'

const browserAuth = createBrowserAuth(API_URL, fetchOwn)
const auth = () => desktopBridge()?.auth ?? browserAuth
const session = createSessionReader(auth)

const NOT_SENT = 'The code could not be sent.'
const NOT_SIGNED_IN = 'Sign-in could not be completed. Check the code and try again.'

export const authClient = {
  useSession: () => useSyncExternalStore(session.subscribe, session.get),
  /** Asks who is signed in once more. */
  readSession: session.read,
  emailOtp: {
    async sendVerificationOtp({ email }: { email: string; type: 'sign-in' }): Promise<CodePlace> {
      return auth()
        .sendOtp(email)
        .catch(cause => {
          throw unwrapIpcError(cause, NOT_SENT)
        })
    },
  },
  signIn: {
    async emailOtp({ email, otp }: { email: string; otp: string }) {
      return auth()
        .verifyOtp(email, otp)
        .then(
          () => ({ error: null }),
          (cause: unknown) => ({ error: { message: ipcErrorMessage(cause, NOT_SIGNED_IN) } }),
        )
    },
  },
  signOut: () => auth().signOut(),
}
