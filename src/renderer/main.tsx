import './fonts.css'
import './tokens.css'
import { QueryClientProvider } from '@tanstack/react-query'
import { lazy, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { AuthGate } from './gates/AuthGate.tsx'
import { SessionGate } from './gates/SessionGate.tsx'
import { apiClient, queryClient, TRPCProvider } from './lib/api.ts'
import { startColorMode } from './lib/color-mode.ts'
import { holdSecondPresses } from './lib/double-click.ts'
import { keyTypedAddresses } from './lib/typed-addresses.ts'
import { WorkspaceProvider } from './lib/workspace.tsx'

startColorMode()
holdSecondPresses()
keyTypedAddresses()

// The sign-in needs none of it. It is on its way meanwhile, so that a founder who is signed in waits no longer.
const loadApp = () => import('./App.tsx').then(({ App }) => ({ default: App }))
const early = loadApp().catch(() => null)
const App = lazy(async () => (await early) ?? loadApp())

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={queryClient}>
    <TRPCProvider trpcClient={apiClient} queryClient={queryClient}>
      <SessionGate>
        <AuthGate>
          <WorkspaceProvider>
            <Suspense fallback={null}>
              <App />
            </Suspense>
          </WorkspaceProvider>
        </AuthGate>
      </SessionGate>
    </TRPCProvider>
  </QueryClientProvider>,
)
