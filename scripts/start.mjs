// `npm start`: everything a founder needs on one machine, from a bare clone to the open window.
import { spawn } from 'node:child_process'
import path from 'node:path'
import { prepare, root } from './prepare.mjs'

prepare()
const { buildApplication } = await import('./build.mjs')
await buildApplication()

const port = process.env.QUORVANE_PORT ?? '3200'
const address = process.env.QUORVANE_API_URL ?? `http://127.0.0.1:${port}`
const passedOn = process.argv.slice(2)

const answers = () =>
  fetch(address, { signal: AbortSignal.timeout(1000) }).then(
    () => true,
    () => false,
  )

/** The machine-local API server, unless one answers already (a second start, or one run by hand). */
async function startServer() {
  if (process.env.QUORVANE_API_URL || (await answers())) return undefined
  const server = spawn(process.execPath, [path.join(root, 'dist/api-server/server.js'), ...passedOn], {
    stdio: 'inherit',
    env: { ...process.env, QUORVANE_PORT: port },
  })
  for (let tries = 0; !(await answers()); tries++) {
    if (server.exitCode !== null || tries > 400) {
      console.error('The local API server did not start.')
      process.exit(1)
    }
    await new Promise(done => setTimeout(done, 25))
  }
  return server
}

const server = await startServer()
const stopServer = () => server?.kill('SIGTERM')

const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
if (!hasDisplay && !process.env.QUORVANE_HEADLESS) {
  console.log(`There is no display here. Open ${address} in a browser.`)
  if (server) {
    for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, stopServer)
    server.on('exit', code => process.exit(code ?? 0))
  }
} else {
  const application = spawn(process.execPath, [path.join(root, 'dist/main/main.js'), ...passedOn], {
    stdio: 'inherit',
    env: { ...process.env, QUORVANE_API_URL: address },
  })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => application.kill(signal))
  application.on('exit', code => {
    stopServer()
    process.exitCode = code ?? 1
  })
}
