// The machine-local API server: node server.js [--sample]
import { existsSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PREPARING_RECORDS } from '@quorvane/operating-contracts'
import { terminalMailer } from './auth/terminal-mailer.ts'
import { type ApiServer, createApiServer } from './create-api-server.ts'
import { dataFolder } from './own-server/key.ts'
import { movePatiently } from './patient-moves.ts'
import { attendSample } from './sample/attend-sample.ts'
import { createSample } from './sample/create-sample.ts'
import { sampleClock } from './sample/sample-clock.ts'
import { SAMPLE_FOUNDER } from './sample/sample-founder.ts'
import { migrateAside, migratesLong } from './store/migrate-aside.ts'
import { explainUnopened } from './store/unopened-records.ts'
import { serveWithoutRecords } from './without-records.ts'

movePatiently()
const { env } = process

const renderer = env.QUORVANE_RENDERER || fileURLToPath(new URL('../renderer', import.meta.url))
const sender = env.QUORVANE_MAIL_FROM ?? 'Quorvane <quorvane@localhost>'
// The mail library takes its time to load, and most machines send none.
const mail = env.QUORVANE_SMTP_URL ? await import('./auth/mailers.ts') : null
const mailer = mail?.smtpMailer(env.QUORVANE_SMTP_URL!, sender) ?? terminalMailer
const mailBrief = mail?.smtpBriefMailer(env.QUORVANE_SMTP_URL!, sender)

const folder = dataFolder()
const port = Number(env.QUORVANE_PORT || 3200)
const place = {
  folder,
  port,
  renderer: existsSync(join(renderer, 'index.html')) ? renderer : null,
  server: createServer(),
}
const isSample = process.argv.includes('--sample')

/** None while the records can't be opened. */
let opened: ApiServer | null = null
let stopping = false
// Started by a launcher that is gone, perhaps since before this line: nobody would ever stop this server.
process.on('disconnect', stop)
if (process.connected === false) stop()

const address = await serve()
console.log(`Quorvane’s API server is ready at ${address}`)
process.send?.('ready', () => {})
if (mailer === terminalMailer) console.log('Sign-in codes appear here.')
if (isSample) console.log(`To see the sample company, sign in as ${SAMPLE_FOUNDER}.`)

/** With the records or, while they can't be opened, with the reason. */
async function serve(): Promise<string> {
  try {
    if (migratesLong(folder)) {
      const address = await serveWithoutRecords(place, PREPARING_RECORDS)
      console.log(`Preparing the records for this version: ${address} opens as soon as that is done.`)
      process.send?.('ready', () => {})
      await migrateAside(folder)
    }
    return await serveRecords()
  } catch (cause) {
    endIfPortIsTaken(cause)
    await opened?.close()
    opened = null
    // A folder that can't even be read has no place for the key by which the application knows its server.
    return serveWithoutRecords(place, explain(cause)).catch(cause => {
      endIfPortIsTaken(cause)
      process.exit(1)
    })
  }
}

async function serveRecords() {
  const clock = sampleClock()
  opened = createApiServer({
    ...place,
    mailer,
    mailBrief,
    agentsFor: env.QUORVANE_AGENTS_FOR?.trim().toLowerCase() || undefined,
    minimumClientVersion: env.QUORVANE_MINIMUM_CLIENT || undefined,
    zernioAddress: env.QUORVANE_ZERNIO_URL || undefined,
    now: clock.now,
  })
  await (isSample ? createSample(opened.services, clock) : attendSample(opened.services))
  return opened.listen()
}

/** Windows keeps some ports for virtual machines, and says that we may not have them. */
function endIfPortIsTaken(cause: unknown) {
  const { code, syscall } = cause as NodeJS.ErrnoException
  if (code !== 'EADDRINUSE' && !(code === 'EACCES' && syscall === 'listen')) return
  console.error(`Port ${port} is taken by another program. Set QUORVANE_PORT to another one.`)
  process.exit(1)
}

function explain(cause: unknown): string {
  const { isInUse, reason, help } = explainUnopened(cause)
  const why = `The records in ${folder} can’t be opened: ${reason}`
  console.error(`${why} ${help}`)
  // That server serves this window as well, or its founder has to quit it first.
  if (isInUse) process.exit(1)
  const file = join(folder, 'records.sqlite')
  return `${why}\nNothing was changed: they ${existsSync(file) ? 'lie' : 'belong'} in ${file}. ${help}`
}

function stop() {
  if (stopping) return
  stopping = true
  Promise.resolve(opened?.close()).then(
    () => process.exit(0),
    cause => {
      console.error(cause)
      process.exit(1)
    },
  )
}
// A terminal or the end of a session sends these to all that runs there. Agents still have their last word then, and a
// launcher waits for it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
  process.on(signal, () => process.connected || stop())
