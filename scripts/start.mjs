// `npm start`: everything a founder needs on one machine, from a bare clone to the open window.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import os from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isBuilt } from './build.mjs'
import { keepParts } from './locks.mjs'
import { prepare, root } from './prepare.mjs'

const runScript = name => {
  const { status } = spawnSync(process.execPath, [path.join(root, 'scripts', name)], { stdio: 'inherit' })
  if (status !== 0) process.exit(1)
}

// New packages, too, would come under one that is open.
if (!isBuilt()) runScript('may-build.mjs')
prepare()
if (!isBuilt()) {
  console.log('Building…')
  // In a process of its own: this one stays as long as the window, and need not carry the build tools along.
  runScript('build.mjs')
}
await keepParts()

const { dataFolder, keyFile, leaveSnap, provesItself } = await import('../dist/api-server/own-server.js')
const port = process.env.QUORVANE_PORT || '3200'
const address = process.env.QUORVANE_API_URL || `http://127.0.0.1:${port}`
leaveSnap(process.env, os.homedir())
const serverKey = keyFile(dataFolder())

/** The line to the child tells it when this process is gone, even if it was killed: then it ends as well. */
const run = (program, environment) =>
  spawn(process.execPath, [path.join(root, 'dist', program), ...process.argv.slice(2)], {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, ...environment },
  })

/** Another program on the port is not taken for our server: it would be handed the founder's session. */
const answers = () => provesItself(serverKey, Number(port))

/** How long another launcher's server, which has the records open, may take until it answers. */
const PATIENCE_MS = 10_000
const RESTART_MS = 500

/** It ends in its own time once the line to us is broken. On Windows a signal would end it half-way. */
const letGo = child => child?.connected && child.disconnect()

let server
let stopping = false
const stopServer = () => {
  stopping = true
  letGo(server)
}

/** A server that crashes or is killed while the founder works comes back by itself: its records are on disk. */
async function startServer() {
  server = run('api-server/server.js', { QUORVANE_PORT: port })
  const isOurs = await new Promise(resolve => {
    server.once('message', () => resolve(true)).once('exit', () => resolve(false))
  })
  if (isOurs) {
    if (server.exitCode !== null || server.signalCode !== null) return comeBack(server.exitCode)
    server.once('exit', comeBack)
    return
  }
  // Two launchers at once: the server of the faster one serves both.
  for (const until = Date.now() + PATIENCE_MS; !stopping && Date.now() < until; await wait(50))
    if (await answers()) return void standBy()
  if (stopping) return
  console.error('The local API server did not start.')
  process.exit(1)
}

/** Another launcher's server ends with that launcher's window, which may be closing already. */
async function standBy() {
  while (!stopping && (await answers())) await wait(RESTART_MS)
  if (!stopping) await startServer()
}

async function comeBack(code) {
  if (code === 0 || stopping) return
  await wait(RESTART_MS)
  if (!stopping) await startServer()
}

// One that answers already is used: that of a first start, or one run by hand.
const isOwnServer = !process.env.QUORVANE_API_URL
const serverAnswers = isOwnServer && ((await answers()) ? void standBy() : startServer())

let application
/** Until it ends. `isReady`: it had started by then. */
async function runApplication(environment) {
  const started = run('main/main.js', {
    QUORVANE_API_URL: address,
    ...(isOwnServer && { QUORVANE_SERVER_KEY: serverKey }),
    ...environment,
  })
  application = started
  let isReady = false
  started.once('message', () => {
    isReady = true
  })
  const ended = once(started, 'exit')
  // The window opens meanwhile, and its page waits for this word.
  await serverAnswers
  started.send('The API server answers.', () => {})
  const [code] = await ended
  application = undefined
  return { code, isReady }
}

async function openWindow() {
  const { code, isReady } = await runApplication()
  if (code && !isReady && !stopping) return serveBrowsers('Quorvane’s window can’t open.')
  process.exitCode = code ?? 1
  stopServer()
}

/** Founders sign in in a browser, and the application works unseen: agents run as they do with a window. */
async function serveBrowsers(reason) {
  await serverAnswers
  console.log(`${reason} Open ${address} in a browser.`)
  while (isOwnServer && !stopping) {
    const { isReady } = await runApplication({ QUORVANE_WITHOUT_WINDOW: '1' })
    if (stopping) return stopServer()
    if (!isReady)
      return console.error('Agents can’t work on this machine; the reason stands above. All else goes on.')
    await wait(RESTART_MS)
  }
}

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => {
    stopping = true
    // What agents say last still reaches the server.
    if (application) letGo(application)
    else stopServer()
  })

const { DISPLAY, QUORVANE_HEADLESS, WAYLAND_DISPLAY } = process.env
const mayHaveDisplay = process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY || QUORVANE_HEADLESS
await (mayHaveDisplay ? openWindow() : serveBrowsers('There is no display here.'))
