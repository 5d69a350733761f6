// The terminal of a program from a snap, such as VS Code on Ubuntu, names that program's own folders to whatever starts
// there. A company that began in them seems gone elsewhere, and goes for good when the snap is removed.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, statSync } from 'node:fs'
import path from 'node:path'

/** Both halves of a company: the variable that may say where, where else, the folder there, and what no other has. */
const HALVES = [
  ['XDG_DATA_HOME', '.local/share', 'quorvane-server', 'server-key'],
  ['XDG_CONFIG_HOME', '.config', 'Quorvane', 'desktop-device-id'],
] as const

/** With a snap's libraries no other program opens a window, a browser neither. */
const LIBRARIES = /^(?:GDK|GIO|GSETTINGS|GTK)_|^LOCPATH$/

/** Brings such a company home. Where another lies there already, each stays where its founder finds it today. */
export async function leaveSnap(
  env: NodeJS.ProcessEnv,
  home: string,
  isInUse: (folder: string) => Promise<boolean>,
) {
  const snaps = path.join(home, 'snap')
  const isOfSnap = (place = '') => place.startsWith('/snap/') || place.startsWith(`${snaps}/`)
  for (const [name, value] of Object.entries(env))
    if (LIBRARIES.test(name) && isOfSnap(value)) delete env[name]
  if (env.QUORVANE_DATA) return

  const names = existsSync(snaps) ? readdirSync(snaps) : []
  const halves = HALVES.filter(([variable]) => !env[variable] || isOfSnap(env[variable])).map(
    ([variable, usual, folder, sign]) => {
      const current = names.map(name => path.join(snaps, name, 'current', usual))
      const given = env[variable]
      const places = given ? [given] : current
      const begun = places.map(place => path.join(place, folder)).find(existsSync)
      return { variable, begun, own: path.join(home, usual, folder), sign }
    },
  )
  for (const { variable, begun } of halves)
    if (begun && (await isInUse(begun))) {
      env[variable] = path.dirname(begun)
      return
    }
  for (const { variable, begun, own, sign } of halves)
    if (!begun || bringHome(begun, own, sign)) delete env[variable]
}

/** Snaps copy their folders for each new version, and may be set back to an older one. */
function isFormerCopy(begun: string, own: string, sign: string) {
  const signOf = (folder: string) => readFileSync(path.join(folder, sign), 'utf8')
  return signOf(begun) === signOf(own) && statSync(begun).mtimeMs <= statSync(own).mtimeMs
}

/** Whether all is at home now. */
function bringHome(begun: string, own: string, sign: string) {
  try {
    if (existsSync(own)) return isFormerCopy(begun, own, sign)
    mkdirSync(path.dirname(own), { recursive: true })
    renameSync(begun, own)
  } catch {
    // It goes on where it lies.
    return false
  }
  console.log(`What lay with a snap, in ${begun}, now lies in ${own}.`)
  return true
}
