import { useQueryClient } from '@tanstack/react-query'
import { Fragment, type ReactNode, useLayoutEffect, useState } from 'react'
import { authClient } from '../lib/auth-client.ts'
import { readStored, writeStored } from '../lib/stored.ts'
import { Brand, GatePage } from './GatePage.tsx'
import { SignIn } from './SignIn.tsx'
import { Unreachable } from './Unreachable.tsx'

const LAST_ACCOUNT = 'qv-last-account'

/** The address names records of whoever was here before; the same founder comes back to where they were. */
function startAtHome(account: string) {
  const last = readStored(LAST_ACCOUNT, 'session')
  writeStored(LAST_ACCOUNT, account, 'session')
  if (last !== null && last !== account) window.location.replace('#/')
}

/** Shows the signed-in application, and never one account what was read for another. */
export function AuthGate({ children }: { children: ReactNode }) {
  const { data, isPending, error } = authClient.useSession()
  const queryClient = useQueryClient()
  const account = data?.user.id ?? null
  // Whose answers the cache holds; undefined until the gate has emptied it once.
  const [owner, setOwner] = useState<string | null>()

  useLayoutEffect(() => {
    if (owner === account) return
    queryClient.clear()
    if (account !== null) startAtHome(account)
    setOwner(account)
  }, [owner, account, queryClient])

  if (isPending)
    return (
      <GatePage>
        <Brand note=" · Connecting…" />
      </GatePage>
    )
  if (account === null) return error ? <Unreachable reason={error.message} /> : <SignIn />
  if (owner !== account) return null
  return <Fragment key={account}>{children}</Fragment>
}
