import type { WorkspaceRecord } from '@quorvane/api-server'
import { QueryClientProvider } from '@tanstack/react-query'
import { render, renderHook } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createTRPCClient } from '@trpc/client'
import type { ReactNode } from 'react'
import { MemoryRouter, Route, Routes, useLocation } from 'react-router'
import { createQueryClient, TRPCProvider } from '../lib/api.ts'
import { gateLink } from '../lib/links.ts'
import { useWorkspace, WorkspaceProvider } from '../lib/workspace.tsx'
import { type Answers, createApiStub } from './api-stub.ts'

export const WORKSPACE: WorkspaceRecord = {
  id: 'workspace-1',
  slug: 'northwind',
  name: 'Northwind',
  logoUrl: null,
  setupCompletedAt: '2026-01-01T00:00:00.000Z',
}

interface Place {
  /** Address that the screen opens at. */
  route?: string
  /** Pattern of its route, for screens that read parameters. */
  path?: string
}

function stage(answers: Answers, { route = '/', path = '*' }: Place) {
  const api = createApiStub({ listWorkspaces: [WORKSPACE], ...answers })
  const queryClient = createQueryClient()
  queryClient.setDefaultOptions({ queries: { ...queryClient.getDefaultOptions().queries, retry: false } })
  const client = createTRPCClient({ links: [gateLink, api.link] })
  let address = route
  function Address() {
    const { pathname, search } = useLocation()
    address = pathname + search
    return null
  }
  const Around = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>
      <TRPCProvider trpcClient={client} queryClient={queryClient}>
        <WorkspaceProvider>
          <MemoryRouter initialEntries={[route]}>
            <Address />
            <Routes>
              <Route path={path} element={children} />
              <Route path="*" element={null} />
            </Routes>
          </MemoryRouter>
        </WorkspaceProvider>
      </TRPCProvider>
    </QueryClientProvider>
  )
  return { ...api, queryClient, address: () => address, Around }
}

/**
 * Shows a screen with the real router, cache and components; only the network is a table of answers. A
 * procedure without an answer fails by its name.
 */
export function renderScreen(screen: ReactNode, answers: Answers = {}, place: Place = {}) {
  const { Around, ...rest } = stage(answers, place)
  return { ...rest, user: userEvent.setup(), ...render(screen, { wrapper: Around }) }
}

/** For parts that stand inside a screen, which is shown once its workspace is known. */
export const InWorkspace = ({ children }: { children: ReactNode }) => useWorkspace() && children

/** The same for an accessor alone. */
export function renderAccessor<Value>(use: () => Value, answers: Answers = {}, place: Place = {}) {
  const { Around, ...rest } = stage(answers, place)
  return { ...rest, ...renderHook(use, { wrapper: Around }) }
}
