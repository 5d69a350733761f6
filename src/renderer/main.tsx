import './fonts.css'
import './tokens.css'
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { AuthGate } from './gates/AuthGate.tsx'
import { SessionGate } from './gates/SessionGate.tsx'
import { apiClient, queryClient, TRPCProvider } from './lib/api.ts'
import { useArrived } from './lib/arrived.ts'
import { startColorMode } from './lib/color-mode.ts'
import { holdSecondPresses } from './lib/double-click.ts'
import { loadPart } from './lib/load-part.ts'
import { holdMovedPresses } from './lib/moved-buttons.ts'
import { keyTypedAddresses } from './lib/typed-addresses.ts'
import { WorkspaceProvider } from './lib/workspace.tsx'

startColorMode()
holdSecondPresses()
holdMovedPresses()
keyTypedAddresses()

// The sign-in needs none of it. It is on its way meanwhile, so that a founder who is signed in waits no longer.
const loadApp = () => import('./App.tsx').then(({ App }) => App)
const early = loadApp().catch(() => null)
const loadOnce = async () => (await early) ?? loadPart(loadApp)

function SignedIn() {
  const App = useArrived(loadOnce)
  return App && <App />
}

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={queryClient}>
    <TRPCProvider trpcClient={apiClient} queryClient={queryClient}>
      <SessionGate>
        <AuthGate>
          <WorkspaceProvider>
            <SignedIn />
          </WorkspaceProvider>
        </AuthGate>
      </SessionGate>
    </TRPCProvider>
  </QueryClientProvider>,
)
