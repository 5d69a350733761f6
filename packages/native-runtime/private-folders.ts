// Quorvane's own data holds keys to the founder's accounts. No agent reads it, whatever folder it works in.
import { readdir, realpath } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { isBelow } from './is-below.ts'

export const realPlace = (place: string) => realpath(place).catch(() => path.resolve(place))

/** Why agents may not work in a folder; none when they may. `own` lies in the data and is made for them. */
export async function privateFolderNotice(folder: string, privateFolders: readonly string[], own?: string) {
  const [place, home, ownPlace, ...closed] = await Promise.all(
    [folder, os.homedir(), own ?? '', ...privateFolders].map(realPlace),
  )
  if (own && isBelow(ownPlace!, place!)) return null
  if (isBelow(place!, home!))
    return `${folder} holds everything of yours, Quorvane’s own data and keys included. Choose the folder of one project.`
  const touches = closed.some(data => isBelow(place!, data) || isBelow(data, place!))
  return touches
    ? `${folder} holds Quorvane’s own data, with keys to your accounts. Choose the folder of a project.`
    : null
}

/** What stays closed to a turn: all of the data but the part in which the agent's own folders lie. */
export async function closedPlaces(privateFolders: readonly string[], open: readonly string[]) {
  const opened = await Promise.all(open.map(realPlace))
  const places = privateFolders.map(async folder => {
    const data = await realPlace(folder)
    const entries = await readdir(data).catch(() => [])
    if (!opened.some(place => isBelow(data, place))) return entries.length ? [data] : []
    const within = entries.map(name => path.join(data, name))
    return within.filter(entry => !opened.some(place => isBelow(entry, place)))
  })
  return (await Promise.all(places)).flat()
}
