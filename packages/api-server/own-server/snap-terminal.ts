// The terminal of a program from a snap, such as VS Code on Ubuntu, names that program's own folders to whatever starts
// there. A company that began in them seems gone elsewhere, and goes for good when the snap is removed.
import { existsSync, mkdirSync, readdirSync, renameSync, statSync } from 'node:fs'
import path from 'node:path'
import Database from 'better-sqlite3'
import { keyFile, readKey } from './key.ts'

const USUAL = '.local/share'
const FOLDER = 'quorvane-server'

/** With a snap's libraries no other program opens a window, a browser neither. */
const LIBRARIES = /^(?:GDK|GIO|GSETTINGS|GTK)_|^LOCPATH$/

/** Brings such a company home. Where another lies there already, each stays where its founder finds it today. */
export function leaveSnap(env: NodeJS.ProcessEnv, home: string) {
  const snaps = path.join(home, 'snap')
  const isOfSnap = (place = '') => place.startsWith('/snap/') || place.startsWith(`${snaps}/`)
  for (const [name, value] of Object.entries(env))
    if (LIBRARIES.test(name) && isOfSnap(value)) delete env[name]
  const given = env.XDG_DATA_HOME
  if (env.QUORVANE_DATA || (given && !isOfSnap(given))) return

  const names = existsSync(snaps) ? readdirSync(snaps) : []
  const places = given ? [given] : names.map(name => path.join(snaps, name, 'current', USUAL))
  const begun = places.map(place => path.join(place, FOLDER)).find(existsSync)
  const own = path.join(home, USUAL, FOLDER)
  if (begun && !existsSync(own) && !isOpen(begun)) bringHome(begun, own)
  // Another start may have brought it home meanwhile.
  const stays = begun && existsSync(begun) && (!existsSync(own) || (given && !isFormerCopy(begun, own)))
  if (stays) env.XDG_DATA_HOME = path.dirname(begun)
  else delete env.XDG_DATA_HOME
}

/** Its server, on whatever port, would go on writing where the company lay. */
function isOpen(folder: string) {
  try {
    const records = new Database(path.join(folder, 'records.sqlite'), { readonly: true, timeout: 0 })
    try {
      records.exec('SELECT * FROM sqlite_schema')
    } finally {
      records.close()
    }
    return false
  } catch (cause) {
    return (cause as { code?: string }).code === 'SQLITE_BUSY'
  }
}

function bringHome(begun: string, own: string) {
  try {
    mkdirSync(path.dirname(own), { recursive: true })
    renameSync(begun, own)
    console.log(`What lay with a snap, in ${begun}, now lies in ${own}.`)
  } catch {
    // Perhaps on another disk: it goes on where it lies.
  }
}

/** Snaps copy their folders for each new version, and may be set back to an older one. */
function isFormerCopy(begun: string, own: string) {
  const key = readKey(keyFile(begun))
  return key !== null && key === readKey(keyFile(own)) && statSync(begun).mtimeMs <= statSync(own).mtimeMs
}
