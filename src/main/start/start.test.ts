import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ADA, BEN } from '../testing/fake-api.ts'
import { fakePlatform } from '../testing/fake-platform.ts'
import { startApplication, temporaryFolder } from '../testing/start-application.ts'
import { acquireInstanceLock } from './instance-lock.ts'
import { chooseApiOrigin, chooseSmokeDirectory, chooseUserData, requireApiOrigin } from './launch-settings.ts'
import { installQuitDrain } from './quit-drain.ts'

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

describe('before anything exists', () => {
  test.each([
    ['http://127.0.0.1:3200', true, 'http://127.0.0.1:3200'],
    ['https://api.example?x=1#y', false, 'https://api.example'],
    ['http://api.example', false, null],
    ['https://api.example/v1', true, null],
    ['https://ada:pw@api.example', true, null],
    ['ftp://api.example', true, null],
  ])('the API address %s (development: %s) gives %s', (address, isDev, origin) => {
    const choose = () => requireApiOrigin(new URL(address), isDev)
    if (origin) expect(choose()).toBe(origin)
    else expect(choose).toThrow('Invalid Quorvane API origin.')
  })

  test('only a development build listens to its environment', () => {
    expect(chooseApiOrigin(true, 'https://other.example')).toBe('https://other.example')
    expect(chooseApiOrigin(false, 'https://other.example')).not.toBe('https://other.example')
    expect(() => chooseApiOrigin(true, 'nonsense')).toThrow()
  })

  test.each([
    ['/private/tmp/quorvane-smoke-1', true],
    ['/private/tmp/quorvane-smoke-1/../quorvane-smoke-2', true],
    ['/private/tmp/quorvane-smoke-1/../../../home', false],
    ['/private/tmp/other', false],
    ['private/tmp/quorvane-smoke-1', false],
  ])('a smoke test in %s: %s', (folder, allowed) => {
    const choose = () => chooseSmokeDirectory(folder)
    if (allowed) expect(choose()).toMatch(/^\/private\/tmp\/quorvane-smoke-\d$/)
    else expect(choose).toThrow('Smoke tests require an isolated temporary directory.')
  })

  test('data of earlier installations is found', () => {
    const paths = { appData: temporaryFolder(), userData: '/default' }
    expect(chooseUserData(paths, '')).toBe('/default')
    mkdirSync(path.join(paths.appData, '@quorvane/desktop'), { recursive: true })
    expect(chooseUserData(paths, '')).toBe(path.join(paths.appData, '@quorvane/desktop'))
    expect(chooseUserData(paths, '/smoke')).toBe('/smoke')
  })

  test('a relaunch waits for the process before it, for eight seconds at most', async () => {
    let clock = 0
    const sleep = async (ms: number) => {
      clock += ms
    }
    const options = { waitMs: 8000, now: () => clock, sleep }
    expect(await acquireInstanceLock(() => clock >= 5000, options)).toBe(true)
    expect(clock).toBe(5000)
    expect(await acquireInstanceLock(() => false, options)).toBe(false)
    expect(clock).toBe(13_000)
  })
})

describe('starting', () => {
  test('registers the schemes, gets ready, and opens one window on the page', async () => {
    const { log, windows } = await startApplication()
    expect(log).toEqual([
      'schemes quorvane-studio,quorvane-app',
      'ready',
      'menu',
      'window',
      'load quorvane-app://app/index.html',
    ])
    expect(windows[0]!.options).toMatchObject({
      width: 1440,
      minHeight: 720,
      background: '#f3f1ec',
      arguments: ['--quorvane-api-origin=http://127.0.0.1:3200'],
    })
    windows[0]!.events.readyToShow.emit()
    expect(log.at(-1)).toBe('show unfocused')
  })

  test('a sign-in survives the next start, and the runner waits for the page to ask', async () => {
    const first = await startApplication()
    await first.signIn(ADA)
    const token = first.api.calls.at(-1)!.request.headers.get('authorization')
    const second = await startApplication({ userData: first.userData })
    expect(second.runner.runners).toEqual([])
    second.api.instead.set('/api/auth/get-session', () =>
      Response.json({ user: { id: ADA.id, email: ADA.email } }),
    )
    second.api.instead.set('/trpc/listWorkspaces', () => Response.json({ result: { data: ADA.workspaces } }))
    expect(await second.invoke('auth:getSession')).toMatchObject({ user: { email: ADA.email } })
    expect(second.api.calls[0]!.request.headers.get('authorization')).toBe(token)
    await vi.waitFor(() => expect(second.runner.runners).toHaveLength(1), 60_000)
  })

  test('a damaged sign-in file starts signed out', async () => {
    const userData = temporaryFolder()
    writeFileSync(path.join(userData, 'desktop-auth.bin'), 'damaged')
    const { invoke, log } = await startApplication({ userData })
    expect(log).toContain('window')
    expect(await invoke('auth:getSession')).toBeNull()
    expect(console.warn).toHaveBeenCalledWith('[desktop] Saved sign-in is unavailable; sign in again.')
  })

  test.each([[''], ['not an id!']])(
    'the damaged device identity %j is kept aside, and a new one made',
    async content => {
      const userData = temporaryFolder()
      writeFileSync(path.join(userData, 'desktop-device-id'), content)
      const { log } = await startApplication({ userData })
      expect(log).toContain('window')
      expect(readFileSync(path.join(userData, 'desktop-device-id'), 'utf8')).toMatch(/^[0-9a-f-]{36}$/)
      const aside = readdirSync(userData).find(name => name.startsWith('desktop-device-id.damaged-'))!
      expect(readFileSync(path.join(userData, aside), 'utf8')).toBe(content)
    },
  )

  test('keeps its device id and nothing else of a fresh start', async () => {
    const { userData } = await startApplication()
    expect(readFileSync(path.join(userData, 'desktop-device-id'), 'utf8')).toBe(
      'b7e6ee3c-3e51-4c3c-9d0e-6f1f7f0f4a11',
    )
    expect(readdirSync(userData).sort()).toEqual(['desktop-device-id', 'logs'])
  })

  test.each([
    ['a window that cannot open fails the start', false, 'exit 1'],
    ['a start that the founder calls off does not fail', true, 'quit'],
  ])('%s', async (_name, quits, end) => {
    const { log } = await startApplication({
      async loadPage({ app }) {
        if (quits) app.quit()
        throw new Error('The browser is closed.')
      },
    })
    await vi.waitFor(() => expect(log.at(-1)).toBe(end), 60_000)
  })

  test('a second launch quits, and the first shows its window once for all its attempts', async () => {
    let clock = 0
    const { events, windows, log } = await startApplication({ now: () => clock })
    windows[0]!.state.minimized = true
    log.length = 0
    for (let tries = 0; tries < 4; tries++) {
      events.secondInstance.emit()
      clock += 250
    }
    expect(log).toEqual(['restore', 'show', 'focus'])
    windows[0]!.close()
    clock += 5000
    events.secondInstance.emit()
    expect(log).toHaveLength(3)
  })
})

describe('the window', () => {
  test('leads nowhere but to the page itself', async () => {
    const { windows, log } = await startApplication()
    const { events } = windows[0]!
    const goes = (url: string) => {
      const cancel = vi.fn()
      events.mainFrame.emit({ url, initiator: null, cancel })
      return !cancel.mock.calls.length
    }
    expect(goes('quorvane-app://app/index.html#/settings')).toBe(true)
    expect(goes('quorvane-app://app/api/media/x')).toBe(false)
    expect(goes('https://example.com/')).toBe(false)

    log.length = 0
    const addresses = [
      'file:///etc/passwd',
      'https://ada:pw@example.com/',
      'nonsense',
      'https://example.com/',
      'mailto:a@b.c',
    ]
    for (const url of addresses) events.newWindow.emit(url)
    expect(log).toEqual(['open https://example.com/', 'open mailto:a@b.c'])
  })

  test('loads its page again when it is gone, and follows the theme', async () => {
    const { windows, log, send } = await startApplication()
    const [window] = windows
    window!.events.pageGone.emit()
    expect(log.filter(line => line.startsWith('load'))).toHaveLength(2)
    send('app:setTheme', 'blue')
    expect(window!.state.background).toBe('#f3f1ec')
    send('app:setTheme', 'dark')
    expect([window!.state.background, window!.state.overlay]).toEqual(['#1a1816', '#b3aa9f'])
  })
})

describe('a change of account', () => {
  test('one account never sees the folders of another', async () => {
    const { signIn, invoke } = await startApplication()
    const codebases = (slug: string) => invoke('company:codebases', slug).catch(error => error.message)
    await signIn(ADA)
    expect(await codebases('northwind')).toEqual([])
    expect(await codebases('bens-bakery')).toContain('unavailable to the signed-in account')
    await signIn(BEN)
    expect(await codebases('northwind')).toContain('unavailable to the signed-in account')
  })

  test('the catalog is read once in thirty seconds, and again after a change through the window', async () => {
    let clock = 1_000_000
    const { signIn, invoke, api, request } = await startApplication({ now: () => clock })
    await signIn(ADA)
    const reads = () => api.called('/trpc/listWorkspaces')
    await Promise.all(Array.from({ length: 10 }, () => invoke('device:settings')))
    expect(reads()).toBe(1)
    clock += 29_000
    await invoke('device:settings')
    expect(reads()).toBe(1)
    await request('/api/trpc/createWorkspace', 'POST')
    await invoke('device:settings')
    expect(reads()).toBe(2)
    clock += 30_000
    await invoke('device:settings')
    expect(reads()).toBe(3)
  })

  test('a catalog that changed while it was read is read again', async () => {
    const { signIn, invoke, api, request } = await startApplication()
    await signIn(ADA)
    await invoke('device:settings')
    await request('/api/trpc/createWorkspace', 'POST')
    const before = api.called('/trpc/listWorkspaces')
    api.instead.set('/trpc/listWorkspaces', async () => {
      if (api.called('/trpc/listWorkspaces') === before + 1)
        await request('/api/trpc/createWorkspace', 'POST')
      return Response.json({ result: { data: ADA.workspaces } })
    })
    for (let calls = 0; calls < 3; calls++) await invoke('device:settings')
    expect(api.called('/trpc/listWorkspaces') - before).toBe(2)
  })

  test('an account that signs in while the former one is still being verified is not refused', async () => {
    const { signIn, invoke, api } = await startApplication()
    let answer = (_: Response) => {}
    api.instead.set('/trpc/listWorkspaces', () => {
      api.instead.clear()
      return new Promise(done => {
        answer = done
      })
    })
    await signIn(ADA)
    await vi.waitFor(() => expect(api.instead.size).toBe(0), 60_000)
    await signIn(BEN)
    const settings = invoke('device:settings')
    answer(Response.json({ result: { data: ADA.workspaces } }))
    expect(await settings).toEqual({ keepAwake: true })
    await expect(invoke('company:codebases', 'northwind')).rejects.toThrow('unavailable')
  })

  test('updating works for a version whose workspaces the server refuses to list', async () => {
    const { signIn, invoke, api } = await startApplication()
    api.instead.set('/trpc/listWorkspaces', () => new Response(null, { status: 412 }))
    await signIn(ADA)
    expect(await invoke('updates:status')).toMatchObject({ version: '1.2.3' })
    await expect(invoke('device:settings')).rejects.toThrow('Could not verify workspace access.')
  })
})

describe('keeping awake', () => {
  test('one blocker while work runs and the founder wants it', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const { signIn, invoke, runner, blockers, userData } = await startApplication()
    await signIn(ADA)
    await vi.waitFor(() => expect(runner.runners).toHaveLength(1), 60_000)
    vi.advanceTimersByTime(2000)
    expect(blockers.size).toBe(0)
    runner.runners[0]!.busy = true
    vi.advanceTimersByTime(10_000)
    expect(blockers.size).toBe(1)
    expect(await invoke('device:setKeepAwake', false)).toEqual({ keepAwake: false })
    expect(blockers.size).toBe(0)
    expect(readFileSync(path.join(userData, 'desktop-settings.json'), 'utf8')).toBe('{"keepAwake":false}')
    expect(await invoke('device:setKeepAwake', 'no')).toEqual({ keepAwake: true })
    expect(blockers.size).toBe(1)
  })
})

describe('the runner', () => {
  test('works in the folders of the account alone', async () => {
    const { api, signIn, runner, userData } = await startApplication()
    await signIn(ADA)
    await vi.waitFor(() => expect(runner.runners).toHaveLength(1), 60_000)
    const { onOperation, turnNotice, capabilities } = runner.runners[0]!.options
    const root = await onOperation('read', {}, { workspaceId: 'ws_north' })
    expect(root).toMatch(/accounts\/[0-9a-f]{24}\/user_ada\/workspaces\/ws_north$/)
    expect(String(root).startsWith(userData)).toBe(true)
    expect(existsSync(String(root))).toBe(false)
    for (const workspaceId of ['ws_ben', '..', '']) {
      await expect(onOperation('read', {}, { workspaceId })).rejects.toThrow(
        'This workspace is unavailable to the signed-in account.',
      )
    }
    expect(runner.operations).toEqual(['read ws_north'])
    const made = [...ADA.workspaces, { id: 'ws_new', slug: 'made-elsewhere', name: 'New' }]
    api.instead.set('/trpc/listWorkspaces', () => Response.json({ result: { data: made } }))
    expect(await onOperation('read', {}, { workspaceId: 'ws_new' })).toMatch(/ws_new$/)
    expect(await turnNotice({ workspaceId: 'ws_north', request: { workingDirectory: 'x' } })).toBe(
      `${root} x`,
    )
    expect(capabilities).toEqual(['studio', 'video'])
  })
})

test('a renewed sign-in waits for what this device is at', async () => {
  const { api, invoke, signIn, runner } = await startApplication()
  await signIn(ADA)
  await vi.waitFor(() => expect(runner.runners).toHaveLength(1), 60_000)
  const [first] = runner.runners
  const renewed = api.signedIn(ADA)
  api.instead.set('/api/auth/get-session', () =>
    Response.json({ user: { id: ADA.id, email: ADA.email } }, { headers: { 'set-auth-token': renewed } }),
  )
  const comeBack = async () => {
    expect(await invoke('auth:getSession')).toMatchObject({ user: { email: ADA.email } })
    return api.calls.at(-1)!.request.headers.get('authorization')
  }
  first!.busy = true
  await comeBack()
  // The server drops the old token once it sees the new one.
  expect(await comeBack()).toBe(`Bearer ${first!.options.sessionToken}`)
  expect(runner.running()).toEqual([first])
  first!.busy = false
  await comeBack()
  await vi.waitFor(() => expect(runner.running()[0]?.options.sessionToken).toBe(renewed), 60_000)
})

test('a runner that is still stopping never works in the folders of the next account', async () => {
  const { signIn, runner } = await startApplication({
    accounts: [ADA, { ...BEN, workspaces: ADA.workspaces }],
  })
  await signIn(ADA)
  await vi.waitFor(() => expect(runner.runners).toHaveLength(1), 60_000)
  await signIn(BEN)
  const { onOperation } = runner.runners[0]!.options
  await expect(onOperation('write', {}, { workspaceId: 'ws_north' })).rejects.toThrow('The account changed.')
  expect(runner.operations).toEqual([])
})

test('without a window it works for whoever the server names, and keeps nothing of them', async () => {
  const userData = temporaryFolder()
  writeFileSync(path.join(userData, 'desktop-auth.bin'), 'the window’s own sign-in')
  const { api, events, log, runner } = await startApplication({ userData, hasWindow: false })
  expect(log).not.toContain('window')
  const following = '/api/auth/application-session'
  const lines: { tell(token: string | null): void; cut(): void; held: string | null }[] = []
  api.instead.set(following, ({ headers }) => {
    const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
    const writer = writable.getWriter()
    lines.push({
      tell: token => void writer.write(Buffer.from(`data: ${JSON.stringify(token)}\n\n`)),
      cut: () => void writer.close(),
      held: headers.get('authorization'),
    })
    return new Response(readable)
  })
  const works = (...accounts: string[]) =>
    vi.waitFor(
      () => expect(runner.running().map(one => one.options.agents?.accountId)).toEqual(accounts),
      60_000,
    )
  await vi.waitFor(() => expect(lines).toHaveLength(1), 60_000)
  const token = api.signedIn(ADA)
  lines[0]!.tell(token)
  await works(ADA.id)

  lines[0]!.cut()
  await vi.waitFor(() => expect(lines).toHaveLength(2), 60_000)
  expect([lines[1]!.held, runner.runners.length]).toEqual([`Bearer ${token}`, 1])
  lines[1]!.tell(api.signedIn(BEN))
  await works(BEN.id)
  // Whoever starts it again with a window gets that, unless an agent is at work.
  runner.running()[0]!.busy = true
  events.secondInstance.emit()
  lines[1]!.tell(null)
  await works()
  expect(log).not.toContain('quit held')
  events.secondInstance.emit()
  expect(log).toContain('quit held')
  expect(readFileSync(path.join(userData, 'desktop-auth.bin'), 'utf8')).toBe('the window’s own sign-in')
})

describe('quitting', () => {
  test('waits for running work, but never longer than five seconds from the first request', async () => {
    vi.useFakeTimers()
    const { platform, log } = fakePlatform({ userData: '/nowhere' })
    let stops = 0
    installQuitDrain(platform.app, () => {
      stops++
      return [new Promise(() => {}), Promise.reject(new Error('a failed stop'))]
    })
    platform.app.quit()
    await vi.advanceTimersByTimeAsync(3000)
    platform.app.quit()
    await vi.advanceTimersByTimeAsync(1999)
    expect(log).toEqual(['quit held', 'quit held'])
    await vi.advanceTimersByTimeAsync(1)
    expect(log.at(-1)).toBe('quit')
    expect(stops).toBe(2)
  })

  test('stops the runner and starts no other', async () => {
    const { platform, log, signIn, runner, events } = await startApplication()
    await signIn(ADA)
    await vi.waitFor(() => expect(runner.runners).toHaveLength(1), 60_000)
    platform.app.quit()
    await vi.waitFor(() => expect(log.at(-1)).toBe('quit'), 60_000)
    events.resume.emit()
    await signIn(BEN)
    expect([runner.running(), runner.runners.length]).toEqual([[], 1])
  })
})
