// Generated from the router, so a procedure is covered from the day it exists: whatever an account sends with
// another's ids, or with ids of another of its own workspaces, it neither reads nor changes that record.

import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { z } from 'zod'
import { accountFor } from './auth/sessions.ts'
import { appRouter } from './router.ts'
import { type Filled, fillWorkspace } from './testing/fill-workspace.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'
import { createCaller } from './trpc.ts'

type Procedure = { _def: { type: string; inputs: z.ZodType[] } }
const procedures = Object.entries(appRouter._def.procedures as unknown as Record<string, Procedure>)

let server: TestServer
let victim: Filled
let attacker: Filled

beforeAll(async () => {
  server = await startTestServer({ runnerGraceMs: 60_000 })
  victim = await fillWorkspace(server, 'victim@example.com', 'VICTIM-SECRET')
  attacker = await fillWorkspace(server, 'attacker@example.com', 'own text')
})
afterAll(() => server.close())
