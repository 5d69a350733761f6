import { useQueryClient } from '@tanstack/react-query'
import { Fragment, type ReactNode, useLayoutEffect, useState } from 'react'
import { authClient } from '../lib/auth-client.ts'
import { Brand, GatePage } from './GatePage.tsx'
import { SignIn } from './SignIn.tsx'

/** Shows the signed-in application, and never one account what was read for another. */
export function AuthGate({ children }: { children: ReactNode }) {
  const { data, isPending } = authClient.useSession()
  const queryClient = useQueryClient()
  const account = data?.user.id ?? null
  // Whose answers the cache holds; undefined until the gate has emptied it once.
  const [owner, setOwner] = useState<string | null>()

  useLayoutEffect(() => {
    if (owner === account) return
    queryClient.clear()
    setOwner(account)
  }, [owner, account, queryClient])

  if (isPending)
    return (
      <GatePage>
        <Brand note=" · Connecting…" />
      </GatePage>
    )
  if (account === null) return <SignIn />
  if (owner !== account) return null
  return <Fragment key={account}>{children}</Fragment>
}
