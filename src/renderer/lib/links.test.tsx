import { QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import { createTRPCClient } from '@trpc/client'
import { expect, it, vi } from 'vitest'
import { useMissionBoard } from '../data/mission-board.data.ts'
import { usePlanUsage, useSurfaceCounts } from '../data/usage.data.ts'
import { useCommandCenterStatus } from '../shell/command-center.data.ts'
import { actionRecord, missionSummary } from '../testing/records.ts'
import { WORKSPACE } from '../testing/render-screen.tsx'
import { createQueryClient, TRPCProvider } from './api.ts'
import { eventStreams, gateLink, mediaLink, transportLink } from './links.ts'
import { WorkspaceProvider } from './workspace.tsx'

const ANSWERS: Record<string, unknown> = {
  listWorkspaces: [{ ...WORKSPACE, logoUrl: 'https://api.example.com/workspaces/w1/logo' }],
  listMissionBoard: [missionSummary()],
  listDecisionQueue: [actionRecord()],
  getPlanUsage: { claude: null, codex: null },
  listSurfaceCounts: { video: 0, assets: 0, growth: 0, sales: 2 },
}

function Board() {
  const { missions } = useMissionBoard()
  const { pendingApprovals } = useCommandCenterStatus()
  const { sales } = useSurfaceCounts()
  usePlanUsage()
  return (
    <p>
      {missions.length} missions, {pendingApprovals} decisions, {sales} sales
    </p>
  )
}

it('opens the board with one batched request once the workspace is known', async () => {
  const requests: string[] = []
  vi.stubGlobal('fetch', async (address: string, { credentials }: RequestInit) => {
    const { origin, pathname } = new URL(address)
    requests.push(`${credentials} ${origin}${pathname}`)
    const names = pathname.split('/').at(-1)!.split(',')
    return Response.json(names.map(name => ({ result: { data: ANSWERS[name] } })))
  })
  const queryClient = createQueryClient()
  const apiBase = 'https://app.example'
  const trpcClient = createTRPCClient({
    links: [
      gateLink,
      mediaLink({ apiOrigin: 'https://api.example.com', apiBase }),
      transportLink(apiBase, eventStreams(apiBase)),
    ],
  })
  render(
    <QueryClientProvider client={queryClient}>
      <TRPCProvider trpcClient={trpcClient} queryClient={queryClient}>
        <WorkspaceProvider>
          <Board />
        </WorkspaceProvider>
      </TRPCProvider>
    </QueryClientProvider>,
  )
  await screen.findByText('1 missions, 1 decisions, 2 sales')
  expect(requests).toEqual([
    expect.stringMatching(
      /^include https:\/\/app.example\/trpc\/(getPlanUsage,listWorkspaces|listWorkspaces,getPlanUsage)$/,
    ),
    'include https://app.example/trpc/listMissionBoard,listDecisionQueue,listSurfaceCounts',
  ])
  expect(JSON.stringify(queryClient.getQueriesData({}))).toContain(`${apiBase}/workspaces/w1/logo`)
})
