import './fonts.css'
import './tokens.css'
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { App } from './App.tsx'
import { AuthGate } from './gates/AuthGate.tsx'
import { SessionGate } from './gates/SessionGate.tsx'
import { apiClient, queryClient, TRPCProvider } from './lib/api.ts'
import { startColorMode } from './lib/color-mode.ts'
import { WorkspaceProvider } from './lib/workspace.tsx'

startColorMode()

createRoot(document.getElementById('root')!).render(
  <QueryClientProvider client={queryClient}>
    <TRPCProvider trpcClient={apiClient} queryClient={queryClient}>
      <SessionGate>
        <AuthGate>
          <WorkspaceProvider>
            <App />
          </WorkspaceProvider>
        </AuthGate>
      </SessionGate>
    </TRPCProvider>
  </QueryClientProvider>,
)
