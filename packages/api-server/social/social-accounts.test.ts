// The company's accounts as the founder connects and chooses them.
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { checkConnections } from '../integrations/keep-checked.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'

let at: FounderAtWork
let ahead = 0
let zernio: ZernioStandIn
beforeAll(async () => {
  zernio = await startZernio()
  at = await founderAtWork({
    zernioAddress: zernio.address,
    now: () => new Date(Date.now() + ahead),
  })
})
afterAll(() => Promise.all([at.close(), zernio.close()]))

async function connected() {
  const { id: workspaceId, slug: workspaceSlug } = await at.founder.createWorkspace({
    name: 'Harbour',
    timezone: 'UTC',
  })
  const { connectionId } = await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  const own = { workspaceSlug, connectionId }
  return { own, workspaceId, state: () => at.founder.listSocialAccounts({ workspaceSlug }) }
}

it('keeps the founder’s choice while accounts come and go, and refuses one made on an old one', async () => {
  const { own, state } = await connected()
  const first = await state()
  expect(first.selectedIds).toEqual(['li', 'x', 'ig'])
  const choose = (expectedRevision: number | null, accountIds: string[]) =>
    at.founder.setSocialAccounts({ ...own, expectedRevision: expectedRevision!, accountIds })
  await choose(first.revision, ['li'])
  await expect(choose(first.revision, ['x'])).rejects.toThrow('changed since you opened it')
  await expect(choose((await state()).revision, ['somebody’s'])).rejects.toThrow('not found')

  const { url } = await at.founder.startSocialConnect({ ...own, platform: 'tiktok' })
  await fetch(url)
  await at.founder.refreshSocialAccounts(own)
  expect(await state()).toMatchObject({ selectedIds: ['li', 'tiktok-4'] })
  zernio.accounts.accounts.pop()
  await at.founder.refreshSocialAccounts(own)
  expect(await state()).toMatchObject({ selectedIds: ['li'] })
})

it('keeps switched-off accounts off while the networks are disconnected', async () => {
  const { own, workspaceId, state } = await connected()
  const growth = async () => (await at.founder.listSurfaceCounts(own)).growth
  expect(await growth(), 'customers write there before anything is posted').toBeGreaterThan(0)
  const { revision } = await state()
  await at.founder.setSocialAccounts({ ...own, expectedRevision: revision!, accountIds: ['li'] })
  await at.founder.removeZernioConnection({ workspaceId })
  expect(await state()).toMatchObject({ connected: false, accounts: [] })
  expect(await growth()).toBe(0)
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  expect(await state()).toMatchObject({ connected: true, selectedIds: ['li'] })
})

it('connects beside a TikTok account that its network refuses, and tells how the others are', async () => {
  const { accounts } = zernio.accounts
  accounts.push({ id: 'tt', platform: 'tiktok', username: '@havn', isActive: true, canPost: true })
  zernio.faults.push({ on: 'GET /v1/accounts/tt/tiktok', does: 403 })
  const { state } = await connected()
  zernio.faults.length = 0
  accounts.pop()
  expect((await state()).accounts.map(({ id, publishing }) => [id, publishing])).toEqual([
    ['li', 'available'],
    ['x', 'available'],
    ['ig', 'available'],
    ['tt', 'unavailable'],
  ])
})

it('keeps the profile and the founder’s choice when a list comes empty for once', async () => {
  const { own, workspaceId, state } = await connected()
  const { revision, profileId } = await state()
  await at.founder.setSocialAccounts({ ...own, expectedRevision: revision!, accountIds: ['li'] })
  const { profiles, accounts } = zernio.accounts
  const check = () => at.founder.checkZernioConnection({ workspaceId })
  zernio.accounts.profiles = []
  expect(await check()).toMatchObject({ state: 'failed' })
  expect([zernio.accounts.profiles, (await state()).profileId]).toEqual([[], profileId])
  zernio.accounts.profiles = profiles
  const listed = accounts.splice(0)
  await check()
  accounts.push(...listed)
  expect(await check()).toMatchObject({ state: 'ready' })
  expect(await state()).toMatchObject({ profileId, accounts: [{}, {}, {}], selectedIds: ['li'] })
})

it('notices by itself that a network signed an account out', async () => {
  const { own, state } = await connected()
  zernio.accounts.accounts[0]!.isActive = false
  await checkConnections(at.services)
  expect((await state()).accounts[0]?.status).toBe('active')
  ahead = 2 * 60 * 60 * 1000
  await checkConnections(at.services)
  expect((await state()).accounts[0]?.status).toBe('disconnected')
  expect(await at.founder.listTroubles(own)).toMatchObject([
    { title: expect.stringContaining('signed'), route: '/settings/integrations?open=zernio' },
  ])
  zernio.accounts.accounts[0]!.isActive = true
})

it('lets the founder choose among several profiles, and makes one where there is none', async () => {
  zernio.accounts.profiles.push({ _id: 'other', name: 'Another company' })
  const { own, state } = await connected()
  expect(await state()).toMatchObject({ connected: true, profileId: null, accounts: [] })
  await expect(at.founder.refreshSocialAccounts(own)).rejects.toThrow('Choose a Zernio profile')
  await expect(at.founder.setSocialProfile({ ...own, profileId: 'nobody’s' })).rejects.toThrow('not found')
  await at.founder.setSocialProfile({ ...own, profileId: 'other' })
  expect(await state()).toMatchObject({ profileId: 'other', accounts: [{}, {}, {}] })

  zernio.accounts.profiles = []
  const fresh = await connected()
  expect(zernio.accounts.profiles).toMatchObject([{ name: 'Harbour' }])
  expect((await fresh.state()).profileId).toBe('profile-1')
})

it('gives a second company none of the accounts that the first one uses', async () => {
  zernio.accounts.profiles = [{ _id: 'first', name: 'Harbour' }]
  const { accounts } = zernio.accounts
  await connected()
  for (const account of accounts) account.profileId = 'first'
  const second = await connected()
  expect(await second.state()).toMatchObject({ connected: true, accounts: [], selectedIds: [] })
  zernio.faults.push({ on: 'POST /v1/profiles', does: 403 })
  const third = await connected()
  expect(await third.state()).toMatchObject({ connected: true, profileId: null, accounts: [] })
  zernio.faults.length = 0
  for (const account of accounts) delete account.profileId
})

it.each([
  ['before a check ends', 'the check', 'choosing'],
  ['while a check goes by', 'choosing', 'the check'],
])('keeps the profile that the founder chooses %s', async (_, first, second) => {
  zernio.accounts.profiles = ['harbour', 'other'].map(_id => ({ _id, name: _id }))
  const { own, workspaceId, state } = await connected()
  await at.founder.setSocialProfile({ ...own, profileId: 'harbour' })
  const acts: Record<string, () => Promise<unknown>> = {
    choosing: () => at.founder.setSocialProfile({ ...own, profileId: 'other' }),
    'the check': () => at.founder.checkZernioConnection({ workspaceId }),
  }
  const { hear } = zernio.ears
  zernio.ears.hear = async asked => {
    if (asked !== 'GET /v1/accounts') return
    zernio.ears.hear = hear
    await acts[second]!()
  }
  await acts[first]!()
  expect(await state()).toMatchObject({ profileId: 'other' })
  zernio.accounts.profiles.pop()
})

it('keeps the key out of records, logs and errors', async () => {
  const log = vi.spyOn(console, 'error')
  const { own, workspaceId } = await connected()
  zernio.faults.push({ on: 'GET', does: 400, body: { error: `The key ${zernio.key} is not allowed here.` } })
  await at.founder.checkZernioConnection({ workspaceId })
  const told = await at.founder.refreshSocialAccounts(own).catch((cause: Error) => cause.message)
  expect(told).toContain('not allowed here')
  const { folder } = at.services.store
  const files = await Promise.all(
    (await readdir(folder, { recursive: true, withFileTypes: true }))
      .filter(entry => entry.isFile())
      .map(entry => readFile(join(entry.parentPath, entry.name), 'latin1')),
  )
  const said = JSON.stringify([
    told,
    log.mock.calls,
    await at.founder.listConnectedIntegrations({ workspaceId }),
  ])
  for (const text of [...files, said]) expect(text.includes(zernio.key)).toBe(false)
  log.mockRestore()
})
