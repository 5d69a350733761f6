// Data is kept apart for each API server. The machine's own server is one, whatever port it listens on: its data lies
// where it always lay for the usual port. Earlier versions kept it apart for each port, and that is brought home here.
import { hash } from 'node:crypto'
import {
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
} from 'node:fs'
import path from 'node:path'
import { DEVELOPMENT_API_ORIGIN } from '@shared/addresses.ts'

export interface KeptFor {
  /** The server's address, which stands for it in all that is kept. */
  origin: string
  /** Other addresses under which earlier versions kept data of the same server. */
  earlier(): string[]
}

const everyPort = () => Array.from({ length: 65_535 }, (_, index) => `http://127.0.0.1:${index + 1}`)

export const keptFor = (apiOrigin: string, isOwnServer: boolean): KeptFor =>
  isOwnServer
    ? { origin: DEVELOPMENT_API_ORIGIN, earlier: everyPort }
    : { origin: apiOrigin, earlier: () => [] }

const folderName = (origin: string) => hash('sha256', origin).slice(0, 24)

export const accountFolder = (userData: string, origin: string, accountId: string) =>
  path.join(userData, 'accounts', folderName(origin), accountId)

/** Each account has its own key for a model. */
export const modelKeyIdentity = (origin: string, accountId: string) => JSON.stringify([origin, accountId])

const keyName = (origin: string, accountId: string) =>
  `${hash('sha256', modelKeyIdentity(origin, accountId))}.bin`

export const modelKeyFile = (userData: string, origin: string, accountId: string) =>
  path.join(userData, 'model-keys', keyName(origin, accountId))

/** To be called once the server itself has named the account, and before anything of it is open. */
export function bringHome(userData: string, { origin, earlier }: KeptFor, accountId: string) {
  const elsewhere = (found: string[], nameOf: (origin: string) => string) => {
    const others = found.filter(name => name !== nameOf(origin))
    const ours = new Set(others.length ? earlier().map(nameOf) : [])
    return others.filter(name => ours.has(name))
  }
  const accounts = path.join(userData, 'accounts')
  const withAccount = namesIn(accounts).filter(name => existsSync(path.join(accounts, name, accountId)))
  for (const name of elsewhere(withAccount, folderName))
    mergeInto(accountFolder(userData, origin, accountId), path.join(accounts, name, accountId))

  const keys = path.join(userData, 'model-keys')
  for (const name of elsewhere(namesIn(keys), one => keyName(one, accountId)))
    replaceOlder(modelKeyFile(userData, origin, accountId), path.join(keys, name))
}

const namesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder) : [])
const changedAt = (place: string) => lstatSync(place, { throwIfNoEntry: false })?.mtimeMs ?? 0

/** A secret that was replaced stays nowhere. */
function replaceOlder(home: string, from: string) {
  if (changedAt(from) > changedAt(home)) renameSync(from, home)
  else rmSync(from)
}

/** Of a file that is in both, the newer takes the place, and the older is kept beside it. */
function mergeInto(home: string, from: string) {
  const [there, moved] = [home, from].map(place => lstatSync(place, { throwIfNoEntry: false }))
  if (!there) {
    mkdirSync(path.dirname(home), { recursive: true, mode: 0o700 })
    return renameSync(from, home)
  }
  if (there.isDirectory() && moved!.isDirectory()) {
    for (const name of readdirSync(from)) mergeInto(path.join(home, name), path.join(from, name))
    return rmdirSync(from)
  }
  if (there.isFile() && moved!.isFile() && readFileSync(home).equals(readFileSync(from))) return rmSync(from)
  const isNewer = changedAt(from) > changedAt(home)
  const older = isNewer ? home : from
  renameSync(older, `${home}.older-${Math.round(changedAt(older))}`)
  if (isNewer) renameSync(from, home)
}
