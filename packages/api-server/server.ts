// The machine-local API server: node server.js [--sample]
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { terminalMailer } from './auth/terminal-mailer.ts'
import { createApiServer } from './create-api-server.ts'
import { dataFolder } from './own-server/key.ts'
import { attendSample } from './sample/attend-sample.ts'
import { createSample } from './sample/create-sample.ts'
import { sampleClock } from './sample/sample-clock.ts'
import { SAMPLE_FOUNDER } from './sample/sample-founder.ts'
import { serveWithoutRecords } from './without-records.ts'

const { env } = process

const renderer = env.QUORVANE_RENDERER || fileURLToPath(new URL('../renderer', import.meta.url))
const sender = env.QUORVANE_MAIL_FROM ?? 'Quorvane <quorvane@localhost>'
// The mail library takes its time to load, and most machines send none.
const mail = env.QUORVANE_SMTP_URL ? await import('./auth/mailers.ts') : null
const mailer = mail?.smtpMailer(env.QUORVANE_SMTP_URL!, sender) ?? terminalMailer
const mailBrief = mail?.smtpBriefMailer(env.QUORVANE_SMTP_URL!, sender)

const REASONS: Record<string, string> = {
  SQLITE_NOTADB: 'The file is damaged.',
  SQLITE_CORRUPT: 'The file is damaged.',
  SQLITE_CANTOPEN: 'The file can’t be read.',
}

const port = Number(env.QUORVANE_PORT || 3200)
const clock = sampleClock()
const server = openServer()
if (server.services)
  await (process.argv.includes('--sample')
    ? createSample(server.services, clock)
    : attendSample(server.services))

const address = await server.listen().catch((cause: NodeJS.ErrnoException) => {
  if (cause.code !== 'EADDRINUSE') throw cause
  console.error(`Port ${port} is taken by another program. Set QUORVANE_PORT to another one.`)
  process.exit(1)
})
console.log(`Quorvane’s API server is ready at ${address}`)
process.send?.('ready')
if (mailer === terminalMailer) console.log('Sign-in codes appear here.')
if (process.argv.includes('--sample')) console.log(`To see the sample company, sign in as ${SAMPLE_FOUNDER}.`)

function openServer() {
  const folder = dataFolder()
  const place = { folder, port, renderer: existsSync(join(renderer, 'index.html')) ? renderer : null }
  try {
    return createApiServer({
      ...place,
      mailer,
      mailBrief,
      minimumClientVersion: env.QUORVANE_MINIMUM_CLIENT || undefined,
      zernioAddress: env.QUORVANE_ZERNIO_URL || undefined,
      now: clock.now,
    })
  } catch (cause) {
    const { code, message } = cause as NodeJS.ErrnoException
    const isTaken = code === 'SQLITE_BUSY'
    const reason = isTaken ? 'Another Quorvane server is using them.' : (REASONS[code ?? ''] ?? message)
    const why = `The records in ${folder} can’t be opened: ${reason}`
    console.error(why)
    if (isTaken) process.exit(1)
    const file = join(folder, 'records.sqlite')
    return serveWithoutRecords(
      place,
      `${why}\nNothing was changed: ${existsSync(file) ? 'they lie in' : 'they belong in'} ${file}. Put a whole copy there, or move the folder away to begin anew, then start Quorvane again.`,
    )
  }
}

let stopping = false
function stop() {
  if (stopping) return
  stopping = true
  server.close().then(
    () => process.exit(0),
    cause => {
      console.error(cause)
      process.exit(1)
    },
  )
}
process.on('SIGTERM', stop)
process.on('SIGINT', stop)
// Started by a launcher that is gone, perhaps since before this line: nobody would ever stop this server.
process.on('disconnect', stop)
if (process.connected === false) stop()
